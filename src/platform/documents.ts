/** The error code of `show` when nothing on the device opens files of that type. */
export const NO_APP_FOR_TYPE = 'NO_APP_FOR_TYPE';

/** Opens one of the app's files in another app or browser tab. */
export interface DocumentViewer {
  /**
   * `uri` is a percent-encoded "file://" address. If `mimeType` is null, the file's name tells the type; with "*\/*",
   * any app may open the file. Resolves once an app has taken the file.
   */
  show(document: { uri: string; mimeType: string | null; title: string }): Promise<void>;
}
