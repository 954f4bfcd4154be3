export interface FilePut {
  url: string;
  fileUri: string;
  contentType: string;
  signal?: AbortSignal;
}

/**
 * Sends the bytes of an app file, with its content type as the only header, and resolves to the HTTP status. An abort
 * rejects with an "AbortError"; a dead connection with "Network request failed" or "Network request timed out".
 */
export type PutFile = (put: FilePut) => Promise<number>;
