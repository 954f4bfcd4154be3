import { createSlice } from '@reduxjs/toolkit';

export interface AuthUser {
  id: string;
  email: string;
  displayName?: string | null;
  username?: string | null;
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

export const authSlice = createSlice({
  name: 'auth',
  initialState,
  reducers: {
    clearError(state) {
      state.error = null;
    },
    forceSignOut(state) {
      state.user = null;
      state.isAuthenticated = false;
      state.error = null;
    },
  },
});

export const { clearError, forceSignOut } = authSlice.actions;

export default authSlice.reducer;
