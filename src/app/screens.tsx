import { type ComponentType, lazy, Suspense } from 'react';
import { DeleteAccountPage } from '../account/DeleteAccountPage';
import { FeedbackPage } from '../account/FeedbackPage';
import { LoginScreen } from '../account/LoginScreen';
import { CurrentPasswordPage, NewPasswordPage } from '../account/PasswordPages';
import { ProfileScreen } from '../account/ProfileScreen';
import { RegisterScreen } from '../account/RegisterScreen';
import { VerifyEmailScreen } from '../account/VerifyEmailScreen';
import { OnboardingScreen } from '../onboarding/OnboardingScreen';
import { DateFormatSettings, DefaultListSettings, LanguageSettings, ThemeSettings } from '../settings/appearancePages';
import { ComposerSlotsSettings, DesktopAppSettings, NewTaskPositionSettings } from '../settings/behaviourPages';
import { EditListSettings } from '../settings/EditListSettings';
import { EditSchedulePresetsSettings } from '../settings/EditSchedulePresetsSettings';
import { DailyReminderSettings, FirstDayOfTheWeekSettings, NotifyBeforeSettings } from '../settings/reminderPages';
import { Settings } from '../settings/Settings';
import { HomeRoute } from './HomeRoute';
import { PlaceholderScreen } from './PlaceholderScreen';
import type { RootRoutes, SettingsRoutes } from './routes';

// Which component stands on which route.

/** For what is large, and what few starts of the app lead to. */
function loadedLater(load: () => Promise<{ default: ComponentType }>): ComponentType {
  const Screen = lazy(load);
  return () => (
    <Suspense fallback={null}>
      <Screen />
    </Suspense>
  );
}
const NoteEditor = loadedLater(() => import('../notes/NoteEditorScreen'));
const CameraCapture = loadedLater(() => import('../attachments/CameraCaptureScreen'));

type Screens<Routes> = Record<keyof Routes, ComponentType<any>>;

export const rootScreens: Omit<Screens<RootRoutes>, 'Settings'> = {
  Home: HomeRoute,
  VerifyEmail: VerifyEmailScreen,
  Onboarding: OnboardingScreen,
  EditListsSettings: EditListSettings,
  EditSchedulePresetsSettings,
  Login: LoginScreen,
  Register: RegisterScreen,
  DeviceLink: PlaceholderScreen,
  DeviceLinkEntry: PlaceholderScreen,
  DeviceLinkManualEntry: PlaceholderScreen,
  CameraCapture,
  NoteEditor,
  ManageShare: PlaceholderScreen,
  ShareInvites: PlaceholderScreen,
  Notifications: PlaceholderScreen,
  SharedWithMe: PlaceholderScreen,
  SharedByMe: PlaceholderScreen,
  Stats: PlaceholderScreen,
};

export const settingsScreens: Screens<SettingsRoutes> = {
  MainSettings: Settings,
  ThemeSettings,
  LanguageSettings,
  FirstDayOfTheWeekSettings,
  NotifyBeforeSettings,
  DateFormatSettings,
  DefaultListSettings,
  DailyReminderSettings,
  CurrentPasswordSettings: CurrentPasswordPage,
  NewPasswordSettings: NewPasswordPage,
  EditProfileSettings: ProfileScreen,
  NewTaskPositionSettings,
  ComposerSlotsSettings,
  DesktopAppSettings,
  DeleteAccountSettings: DeleteAccountPage,
  FeedbackSettings: FeedbackPage,
  DebugSettings: PlaceholderScreen,
};
