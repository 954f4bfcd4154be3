import type { Camera } from './camera';
import type { TolvoComposerField } from './composerField';
import type { DocumentViewer } from './documents';
import type { GlassView } from './glassView';
import type { Keyboard, TolvoKeyboardDrag } from './keyboard';
import type { ListSurfaces } from './listSurface';
import type { NativeTolvoEventEmitter, NativeTolvoUtils } from './nativeModules';
import type { NativeYearView } from './nativeYearView';
import type { NoteEditorView } from './noteEditorView';
import type { Pickers } from './pickers';
import type { PictureEditor } from './pictures';
import type { NativeTolvoAlarms } from './reminders';
import type { SqliteBinding } from './sqlite';
import type {
  Accessibility,
  Alerts,
  AppleSignIn,
  BackButton,
  DeviceInfo,
  ErrorReports,
  GoogleSignIn,
  HapticPresets,
  Keychain,
  LaunchScreen,
  Lifecycle,
  Links,
  Locale,
  NativeTolvoHaptics,
  Network,
  Sounds,
} from './system';
import type { NativeTelemetry } from './telemetry';
import type { RevealTheme } from './themeReveal';
import type { PutFile } from './transfers';
import type { VideoView } from './videoView';
import type { Wheel } from './wheel';

/** Everything that the app asks of the device it runs on. */
export interface Device {
  /** The kind of device: "web" in a browser, and on a phone the name of its system, such as "android". */
  platform: string;
  sqlite: SqliteBinding;
  utils: NativeTolvoUtils;
  telemetry: NativeTelemetry;
  events: NativeTolvoEventEmitter | null;
  alarms: NativeTolvoAlarms | null;
  haptics: NativeTolvoHaptics | null;
  hapticPresets?: HapticPresets;
  lifecycle: Lifecycle;
  keychain: Keychain;
  info: DeviceInfo;
  locale: Locale;
  alerts: Alerts;
  links: Links;
  network: Network;
  back: BackButton;
  accessibility: Accessibility;
  errors: ErrorReports;
  sounds: Sounds;
  pictures: PictureEditor;
  pickers: Pickers;
  camera?: Camera;
  putFile: PutFile;
  documents: DocumentViewer;
  launchScreen: LaunchScreen;
  keyboard?: Keyboard;
  keyboardDrag?: TolvoKeyboardDrag;
  composerField?: TolvoComposerField;
  listSurfaces?: ListSurfaces;
  noteEditor?: NoteEditorView;
  /** Loads the note editor, on devices where the app starts without it. `noteEditor` is set once this resolves. */
  loadNoteEditor?(): Promise<unknown>;
  /**
   * Restarts the app in its newest version, on the same screen. Only for an app that a server delivers; does nothing
   * while offline.
   */
  startNewestVersion?(): Promise<void>;
  wheel?: Wheel;
  yearView?: NativeYearView;
  videoView?: VideoView;
  glassView?: GlassView;
  revealTheme?: RevealTheme;
  google?: GoogleSignIn;
  apple?: AppleSignIn;
  /** The client id that the account provider has given to the service, for signing in; empty when unset. */
  googleWebClientId?: string;
  /**
   * Returns the address from which views load an app file, given its plain path. Without this function, the address is
   * "file://" and the path. With `small`, a picture may come scaled down.
   */
  fileAddress?(path: string, options?: { small?: boolean }): string;
  /** The base URL of the service, ending in "/api/v1". */
  serviceUrl: string;
}

let provided: Device | null = null;

/** Sets the device on which the app runs. Call it before the app's entry runs; tests provide a device of their own. */
export function provideDevice(device: Device): void {
  provided = device;
}

export function device(): Device {
  if (!provided) throw new Error('No device was provided');
  return provided;
}
