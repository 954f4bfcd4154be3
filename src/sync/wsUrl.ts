import { baseUrl } from './apiClient';

/** The live channel's address. It holds the access token, so it is never logged. */
export function buildWsUrl(token: string, clientId: string): string {
  const query = new URLSearchParams({ token, clientId });
  return `${baseUrl().replace(/^http/, 'ws')}/ws?${query}`;
}
