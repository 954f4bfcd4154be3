/** What fetches pictures from the service. Until it is joined on, only pictures with a full address can be shown. */
export interface MediaSources {
  /** An address that can be drawn, or null. */
  resolveAvatarUri(avatarUrl: string): Promise<string | null>;
  /** `remoteId` is the service's id of the attachment. */
  resolveRemoteThumbUrl(taskId: string, id: string, remoteId: string): Promise<string | null>;
}

export const mediaSources: MediaSources = {
  // A path is a picture on the service, which gives it only to who is signed in.
  resolveAvatarUri: async (avatarUrl) => (avatarUrl && !avatarUrl.startsWith('/') ? avatarUrl : null),
  resolveRemoteThumbUrl: async () => null,
};

export function joinMediaSources(sources: Partial<MediaSources>): void {
  Object.assign(mediaSources, sources);
}
