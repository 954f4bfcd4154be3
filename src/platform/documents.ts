/** Rejections carry this code when nothing on the device opens files of that type. */
export const NO_APP_FOR_TYPE = 'NO_APP_FOR_TYPE';

/** Shows a file outside the app. */
export interface DocumentViewer {
  /**
   * `uri` is a "file://" address, percent-encoded. Without a type the file's name tells it; with "*\/*" any app may
   * open the file. Resolves once an app has taken it.
   */
  show(document: { uri: string; mimeType: string | null; title: string }): Promise<void>;
}
