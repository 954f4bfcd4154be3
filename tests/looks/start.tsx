import { NavigationContainer } from '@react-navigation/native';
import { configureStore } from '@reduxjs/toolkit';
import { AppRegistry, StyleSheet } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { Provider } from 'react-redux';
import { AppToastProvider } from '../../src/app/AppToastProvider';
import { initI18n } from '../../src/i18n/i18n';
import { type Device, provideDevice } from '../../src/platform/device';
import { provideStore } from '../../src/store/access';
import type { TolvoStore } from '../../src/store/state';
import { SHEET_HOST } from '../../src/ui/BottomSheet';
import { PortalHost } from '../../src/ui/portal';
import { toast } from '../../src/ui/toast';
import { LooksPage } from './LooksPage';

const query = new URLSearchParams(location.search);
const none = () => ({ remove() {} });

provideDevice({
  platform: 'web',
  accessibility: {
    reducesMotion: () => matchMedia('(prefers-reduced-motion: reduce)').matches,
    onReduceMotionChange: none,
    announce: (text: string) => console.info('announced:', text),
  },
  back: { onPress: none, overlayChanged() {} },
  // Moved by hand, from the browser's console: keyboard.onStart({ height: 300 }), keyboard.onEnd({ height: 300 }).
  keyboard: {
    follow(keyboard: object) {
      Object.assign(globalThis, { keyboard });
      return none();
    },
  },
  locale: { languageTags: () => ['en-GB'], uses24HourClock: () => true, timeZone: () => 'Europe/Vilnius' },
} as unknown as Device);

type Look = { themeMode: string; hapticsEnabled: boolean };
const first: { settings: Look } = { settings: { themeMode: query.get('theme') ?? 'system', hapticsEnabled: true } };
const store = configureStore({
  reducer: (state = first, action: { type: string; payload?: string }) =>
    action.type === 'theme' ? { settings: { ...state.settings, themeMode: action.payload! } } : state,
}) as unknown as TolvoStore;
provideStore(store, store);
initI18n(query.get('language') ?? 'en');
Object.assign(globalThis, { toast });

function Looks() {
  return (
    <SafeAreaProvider>
      <Provider store={store}>
        <GestureHandlerRootView style={StyleSheet.absoluteFill}>
          <AppToastProvider>
            {/* Sheets ask whether their screen is in front. */}
            <NavigationContainer documentTitle={{ enabled: false }}>
              <LooksPage />
            </NavigationContainer>
            <PortalHost name={SHEET_HOST} />
          </AppToastProvider>
        </GestureHandlerRootView>
      </Provider>
    </SafeAreaProvider>
  );
}

AppRegistry.registerComponent('looks', () => Looks);
AppRegistry.runApplication('looks', { rootTag: document.getElementById('app') as never });
