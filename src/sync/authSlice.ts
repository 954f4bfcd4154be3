import { createSlice, isAnyOf, type PayloadAction } from '@reduxjs/toolkit';
import {
  abandonSignIn,
  appleSignIn,
  confirmAvatar,
  deleteAccountAndWipe,
  fetchAccount,
  googleSignIn,
  initializeAuth,
  loginUser,
  logoutUser,
  registerUser,
  removeAvatar,
  setAccountPassword,
  updateProfile,
} from './account';

export interface AuthUser {
  id: string;
  email: string;
  displayName?: string | null;
  username?: string | null;
  /** A path on the service, beginning with a slash, or a full address. */
  avatarUrl?: string | null;
  hasPassword?: boolean;
  /** A flag is on only when its value is exactly true. */
  flags?: Record<string, unknown>;
  emailVerified?: boolean;
  emailVerificationRequired?: boolean;
  storageUsedBytes?: number;
  storageQuotaBytes?: number;
  storagePlan?: string;
}

export interface AuthState {
  user: AuthUser | null;
  isAuthenticated: boolean;
  /** A sign-in or registration is running. */
  isLoading: boolean;
  isInitialized: boolean;
  /** The message of the last failed sign-in or registration. */
  error: string | null;
}

const initialState: AuthState = {
  user: null,
  isAuthenticated: false,
  isLoading: false,
  isInitialized: false,
  error: null,
};

function signedOut(state: AuthState): void {
  state.user = null;
  state.isAuthenticated = false;
  state.error = null;
}

type Rejected = { error: { message?: string } };

/** Shows the message of a failed sign-in, unless the user cancelled it. */
const signInFailed =
  (fallback: string, ...cancelMarks: string[]) =>
  (state: AuthState, { error }: Rejected) => {
    state.isLoading = false;
    const message = error?.message ?? '';
    if (!cancelMarks.some((mark) => message.includes(mark))) state.error = message || fallback;
  };

export const authSlice = createSlice({
  name: 'auth',
  initialState,
  reducers: {
    clearError(state) {
      state.error = null;
    },
    forceSignOut: signedOut,
  },
  extraReducers: (builder) => {
    builder
      .addCase(initializeAuth.fulfilled, (state, { payload }) => {
        state.isInitialized = true;
        state.isAuthenticated = payload.isAuthenticated;
        state.user = payload.user;
      })
      .addCase(initializeAuth.rejected, (state) => {
        state.isInitialized = true;
      })
      .addCase(loginUser.rejected, signInFailed('Login failed'))
      .addCase(registerUser.rejected, signInFailed('Registration failed'))
      .addCase(appleSignIn.rejected, signInFailed('Apple sign-in failed', 'cancel', '1001'))
      .addCase(googleSignIn.rejected, signInFailed('Google sign-in failed', 'cancel', 'SIGN_IN_CANCELLED'))
      .addCase(setAccountPassword.fulfilled, (state, { payload }) => {
        if (state.user) state.user.hasPassword = payload;
      })
      .addMatcher(
        isAnyOf(loginUser.pending, registerUser.pending, appleSignIn.pending, googleSignIn.pending),
        (state) => {
          state.isLoading = true;
        },
      )
      .addMatcher(
        isAnyOf(loginUser.fulfilled, registerUser.fulfilled, appleSignIn.fulfilled, googleSignIn.fulfilled),
        (state, { payload }: PayloadAction<AuthUser>) => {
          state.isLoading = false;
          state.isAuthenticated = true;
          state.user = payload;
        },
      )
      .addMatcher(
        isAnyOf(fetchAccount.fulfilled, updateProfile.fulfilled, confirmAvatar.fulfilled, removeAvatar.fulfilled),
        (state, { payload }: PayloadAction<AuthUser>) => {
          // An answer may arrive after its user has signed out.
          if (state.isAuthenticated) state.user = payload;
        },
      )
      .addMatcher(isAnyOf(logoutUser.fulfilled, abandonSignIn.fulfilled, deleteAccountAndWipe.fulfilled), signedOut);
  },
});

export const { clearError, forceSignOut } = authSlice.actions;

export default authSlice.reducer;
