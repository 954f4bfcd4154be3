import { type ComponentType, lazy, Suspense, useEffect } from 'react';
import { DeleteAccountPage } from '../account/DeleteAccountPage';
import { DeviceLinkEntryScreen } from '../account/DeviceLinkEntryScreen';
import { DeviceLinkManualEntryScreen } from '../account/DeviceLinkManualEntryScreen';
import { DeviceLinkScreen } from '../account/DeviceLinkScreen';
import { FeedbackPage } from '../account/FeedbackPage';
import { LoginScreen } from '../account/LoginScreen';
import { CurrentPasswordPage, NewPasswordPage } from '../account/PasswordPages';
import { ProfileScreen } from '../account/ProfileScreen';
import { RegisterScreen } from '../account/RegisterScreen';
import { VerifyEmailScreen } from '../account/VerifyEmailScreen';
import { NotificationsScreen } from '../notifications/NotificationsScreen';
import { OnboardingScreen } from '../onboarding/OnboardingScreen';
import { device } from '../platform/device';
import { DateFormatSettings, DefaultListSettings, LanguageSettings, ThemeSettings } from '../settings/appearancePages';
import { ComposerSlotsSettings, DesktopAppSettings, NewTaskPositionSettings } from '../settings/behaviourPages';
import { DebugSettings } from '../settings/DebugSettings';
import { EditListSettings } from '../settings/EditListSettings';
import { EditSchedulePresetsSettings } from '../settings/EditSchedulePresetsSettings';
import { DailyReminderSettings, FirstDayOfTheWeekSettings, NotifyBeforeSettings } from '../settings/reminderPages';
import { Settings } from '../settings/Settings';
import { StatsSettings } from '../settings/StatsSettings';
import { ManageShareSettings } from '../sharing/ManageShareSettings';
import { SharedByMeSettings } from '../sharing/SharedByMeSettings';
import { SharedWithMeSettings } from '../sharing/SharedWithMeSettings';
import { ShareInvitesSettings } from '../sharing/ShareInvitesSettings';
import { HomeWithLightbox } from './HomeWithLightbox';
import type { RootRoutes, SettingsRoutes } from './routes';

// The component that each route shows.

/** Code splitting: loads the code of a large, seldom opened screen only when it is first shown. */
function loadedLater(load: () => Promise<{ default: ComponentType }>): ComponentType {
  let isLost = false;
  const create = ({ isAgain = false } = {}) =>
    lazy(() =>
      load().catch(async (error) => {
        isLost = true;
        // A new release replaces the files of the old one. Only restarting the app loads the new ones.
        if (isAgain) await device().startNewestVersion?.();
        throw error;
      }),
    );
  let Screen = create();
  return () => {
    useEffect(
      () => () => {
        // React remembers the failure of a lazy component for good, so the next visit needs a new one.
        if (isLost) Screen = create({ isAgain: true });
        isLost = false;
      },
      [],
    );
    return (
      <Suspense fallback={null}>
        <Screen />
      </Suspense>
    );
  };
}
const NoteEditor = loadedLater(async () => {
  // Loads the note's screen and the editor together. An editor that was loaded later would hide the open screen again,
  // while the user is already typing the title.
  const [screen] = await Promise.all([import('../notes/NoteEditorScreen'), device().loadNoteEditor?.()]);
  return screen;
});
const CameraCapture = loadedLater(() => import('../attachments/CameraCaptureScreen'));

type Screens<Routes> = Record<keyof Routes, ComponentType<any>>;

export const rootScreens: Omit<Screens<RootRoutes>, 'Settings'> = {
  Home: HomeWithLightbox,
  VerifyEmail: VerifyEmailScreen,
  Onboarding: OnboardingScreen,
  EditListsSettings: EditListSettings,
  EditSchedulePresetsSettings,
  Login: LoginScreen,
  Register: RegisterScreen,
  DeviceLink: DeviceLinkScreen,
  DeviceLinkEntry: DeviceLinkEntryScreen,
  DeviceLinkManualEntry: DeviceLinkManualEntryScreen,
  CameraCapture,
  NoteEditor,
  ManageShare: ManageShareSettings,
  ShareInvites: ShareInvitesSettings,
  Notifications: NotificationsScreen,
  SharedWithMe: SharedWithMeSettings,
  SharedByMe: SharedByMeSettings,
  Stats: StatsSettings,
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
  DebugSettings,
};
