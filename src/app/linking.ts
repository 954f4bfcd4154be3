import { getActionFromState, getStateFromPath, type LinkingOptions } from '@react-navigation/native';
import { device } from '../platform/device';
import type { RootRoutes } from './routes';

/** The deep links of the "tolvo" scheme that open a screen. The home screen handles links to today itself. */
export const linking: LinkingOptions<RootRoutes> = {
  prefixes: ['tolvo://'],
  config: {
    initialRouteName: 'Home',
    screens: {
      DeviceLink: { path: 'device-link', parse: {} },
      Home: 'task/:taskId',
      ShareInvites: 'invites',
      Notifications: 'notifications',
    },
  },
  getInitialURL: () => device().links.initial(),
  subscribe: (listener) => {
    const subscription = device().links.onLink(listener);
    return () => subscription.remove();
  },
  getStateFromPath: (path, options) => {
    // A link whose path names no screen changes nothing.
    if (!/^\/?(device-link|task\/[^/?]+|invites|notifications)\/?(\?|$)/.test(path)) return undefined;
    const state = getStateFromPath(path, options);
    for (const route of state?.routes ?? []) {
      const { code, ...params } = (route.params ?? {}) as { code?: string };
      if (route.name === 'DeviceLink') Object.assign(route, { params: code ? { ...params, linkCode: code } : params });
    }
    return state;
  },
  // Goes back to a screen that is already open below. By default, a second one would open on top.
  getActionFromState: (state, options) => {
    const action = getActionFromState(state, options);
    return action?.type === 'NAVIGATE' ? { ...action, payload: { ...action.payload, pop: true } } : action;
  },
};
