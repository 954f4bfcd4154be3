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
  /** "android" on a phone; a page says "web". */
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
  /** Loads the note editor where it is not there from the start; `noteEditor` is set once this resolves. */
  loadNoteEditor?(): Promise<unknown>;
  /** For an app whose code is fetched: restarts it in its newest version, on the same screen. Does nothing offline. */
  startNewestVersion?(): Promise<void>;
  wheel?: Wheel;
  yearView?: NativeYearView;
  videoView?: VideoView;
  glassView?: GlassView;
  revealTheme?: RevealTheme;
  google?: GoogleSignIn;
  apple?: AppleSignIn;
  /** The service's client id at the account provider, for signing in; empty when unset. */
  googleWebClientId?: string;
  /**
   * The address from which views load an app file, given its plain path; "file://" and the path when left out. With
   * `small`, a picture may come scaled down.
   */
  fileAddress?(path: string, options?: { small?: boolean }): string;
  /** The base URL of the service, ending in "/api/v1". */
  serviceUrl: string;
}

let provided: Device | null = null;

/** Called by the host before the app's entry runs; tests provide their own. */
export function provideDevice(device: Device): void {
  provided = device;
}

export function device(): Device {
  if (!provided) throw new Error('No device was provided');
  return provided;
}
