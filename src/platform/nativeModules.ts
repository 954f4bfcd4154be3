import type { AppFiles } from './files';
import type { Reminders } from './reminders';
import type { Subscription } from './subscription';

/**
 * The app's own native utility module. Structured answers are JSON text, and unreadable text counts as no result.
 * Before callers use an optional method, they check that it exists.
 */
export interface NativeTolvoUtils extends AppFiles, Reminders {
  /** Copies the clipboard's media into `dir`: JSON [{path, mimeType, originalName, sizeBytes}]. */
  readClipboardMedia(dir: string): Promise<string>;
  /**
   * Writes the poster frame of a video as a JPEG whose longest edge is `edge` pixels. Resolves to JSON {width, height,
   * durationMs}. If that takes too long, it fails with the code "NO_ANSWER", although the video may be fine.
   */
  videoPoster?(video: string, poster: string, edge: number): Promise<string>;

  /** The callback gets JSON {id, title, body, data}. */
  onNotificationArrived?(callback: (json: string) => void): Subscription;
  setNotificationArrivalsHandled(on: boolean): Promise<void>;
  /** The link of the notification that opened the app, handed out once. */
  takePendingNotificationLink?(): string | null;
  registerForRemotePush(): Promise<void>;
  /** Null or empty text if this device gets no push messages. */
  getDevicePushToken(): Promise<string | null>;
  /** Called when the system has handed out a new push token. */
  onPushTokenRefreshed?(callback: () => void): Subscription;

  reloadWidgets(): Promise<void>;
  setWidgetSessionExpired(expired: boolean): Promise<void>;
  refreshAppBadge(): Promise<void>;
  releaseRemoteSyncWakes?(beforeMs: number): Promise<void>;
  setupTaskCarrier(): Promise<void>;
  /** Epoch milliseconds at which the process started. */
  processStartMs?(): number;
}

export interface NativeTolvoEventEmitter {
  /** Called when the local day has changed. */
  onDayChanged(callback: () => void): Subscription;
  /** Called when the service has changes for this device. */
  onRemoteSyncSignal(callback: () => void): Subscription;
  /** Call this after adding the `onDayChanged` listener. If the day has already changed, the listener is called now. */
  setListenersSetup(): void;
  /** The version of the note editor's contract. */
  getNoteEditorContract(): number;
}
