/** The answer of the photo picker: cancelled, an error, or the photo. */
export interface PhotoAnswer {
  didCancel?: boolean;
  errorCode?: string;
  errorMessage?: string;
  /** Copies of the picked photos, which the app may move or delete. `uri` is a "file://" address. */
  assets?: Array<{ uri?: string; fileSize?: number; fileName?: string; type?: string }>;
}

export interface PickedDocument {
  uri?: string;
  name?: string | null;
  type?: string | null;
  size?: number | null;
  error?: string | null;
}

export type LocalCopy = { status: 'success'; localUri: string } | { status: 'error'; copyError: string };

export interface Pickers {
  /** Lets the user pick one picture, in full quality. */
  pickPhoto(): Promise<PhotoAnswer>;
  /** Throws an error with the code "OPERATION_CANCELED" when the user picks nothing. */
  pickDocuments(options: { multiple: boolean }): Promise<PickedDocument[]>;
  /** Copies picked documents into the app's caches folder. The answers are in the order of `files`. */
  keepLocalCopies(files: Array<{ uri: string; fileName: string }>): Promise<LocalCopy[]>;
}
