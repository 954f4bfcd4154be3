import { isRecord } from '../lib/keyed';
import { api } from './apiClient';
import { getSessionHints } from './authManager';
import type { AuthUser } from './authSlice';
import { complete } from './completeAnswer';

// The service's sign-in, account and device endpoints. Errors of the API client are passed on unchanged.

export interface AuthResponse {
  accessToken: string;
  refreshToken: string;
  user: AuthUser;
  emailVerificationRequired?: boolean;
}

export interface UsernameCheck {
  available: boolean;
  reason?: string;
}

export interface DeviceRegistration {
  token: string;
  platform: 'android';
  bundleId: string;
  clientId?: string;
  name: string;
}

async function signIn(path: string, body: Record<string, unknown>): Promise<AuthResponse> {
  const { data } = await api.post<AuthResponse>(path, { ...body, ...(await getSessionHints()) }, { skipAuth: true });
  return complete(data, ({ accessToken, refreshToken, user }) => !!accessToken && !!refreshToken && isRecord(user));
}

export const login = (email: string, password: string) => signIn('/auth/login', { email, password });

export function register(email: string, password: string, username: string, displayName = ''): Promise<AuthResponse> {
  const name = displayName.trim();
  return signIn('/auth/register', {
    email,
    password,
    username: username.trim(),
    ...(name && { displayName: name }),
  });
}

export const oauthGoogle = (idToken: string) => signIn('/auth/oauth/google', { idToken });
export const oauthApple = (idToken: string, nonce: string) => signIn('/auth/oauth/apple', { idToken, nonce });

export async function logout(refreshToken: string): Promise<void> {
  await api.post('/auth/logout', { refreshToken }, { skipAuth: true });
}

export async function resendVerificationEmail(): Promise<{ sent: boolean }> {
  return (await api.post('/auth/verify-email/resend', {})).data;
}

export async function getAccount(): Promise<AuthUser> {
  return complete((await api.get<AuthUser>('/account')).data, ({ id }) => !!id);
}

/** Null clears a field; a field that is left out stays as it is. */
export async function updateAccount(changes: {
  displayName?: string | null;
  username?: string | null;
}): Promise<AuthUser> {
  const { displayName, username } = changes;
  return complete((await api.patch<AuthUser>('/account', { displayName, username })).data, ({ id }) => !!id);
}

export async function checkUsername(username: string): Promise<UsernameCheck> {
  return (await api.post<UsernameCheck>('/account/check-username', { username })).data;
}

export async function setPassword(newPassword: string, currentPassword?: string): Promise<{ hasPassword: boolean }> {
  const body = { newPassword, ...(currentPassword && { currentPassword }) };
  return (await api.post('/account/password', body)).data;
}

export async function deleteAccount(currentPassword?: string): Promise<void> {
  await api.delete('/account', { body: { confirmation: 'DELETE', ...(currentPassword && { currentPassword }) } });
}

export async function exportAccount(): Promise<unknown> {
  return (await api.get('/account/export')).data;
}

export async function requestAvatarUploadUrl(mimeType: string, sizeBytes: number): Promise<{ uploadUrl: string }> {
  return (await api.post('/account/avatar/upload-url', { mimeType, sizeBytes })).data;
}

export async function confirmAvatarUpload(): Promise<void> {
  await api.post('/account/avatar/confirm');
}

export async function deleteAvatar(): Promise<void> {
  await api.delete('/account/avatar');
}

export async function registerDevice(registration: DeviceRegistration): Promise<{ id: string }> {
  return (await api.post('/devices', registration)).data;
}

export async function unregisterDevice(id: string): Promise<void> {
  await api.delete(`/devices/${id}`);
}
