import { api } from '../sync/apiClient';
import { complete } from '../sync/completeAnswer';

/** A sign-in that waits for approval. `requesterInfo` is what the other device says of itself, and may be false. */
export interface DeviceLinkDetails {
  linkCode: string;
  requesterInfo?: { userAgent?: unknown; ipHint?: unknown } | null;
}

export async function getLinkDetails(linkCode: string): Promise<DeviceLinkDetails> {
  const { data } = await api.get<DeviceLinkDetails>(`/auth/device-link/${encodeURIComponent(linkCode)}`);
  return complete(data, (details) => typeof details.linkCode === 'string' && !!details.linkCode);
}

export async function approveLink(linkCode: string, deny = false): Promise<void> {
  await api.post('/auth/device-link/approve', { linkCode, deny });
}
