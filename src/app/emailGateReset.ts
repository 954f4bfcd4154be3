import type { NavigationState, PartialState } from '@react-navigation/native';

export const VERIFY_EMAIL_ROUTE = 'VerifyEmail';

interface Route {
  name: string;
  key?: string;
  params?: object;
}

interface RootState {
  routes?: Route[];
  index?: number;
}

/**
 * The navigation state to reset to, or null for no change. While an email address is unconfirmed, only the verification
 * screen is open, with Home below it.
 */
export function emailGateReset(
  state: RootState | NavigationState | PartialState<NavigationState> | undefined,
  gated: boolean,
): { index: number; routes: Route[] } | null {
  const routes = state?.routes as Route[] | undefined;
  if (!routes?.length) return null;

  const verification = routes.find(({ name }) => name === VERIFY_EMAIL_ROUTE);
  if (gated) {
    if (routes[state?.index ?? routes.length - 1]?.name === VERIFY_EMAIL_ROUTE) return null;
    const home = routes.find(({ name }) => name === 'Home') ?? { name: 'Home' };
    return { index: 1, routes: [home, verification ?? { name: VERIFY_EMAIL_ROUTE }] };
  }
  if (!verification) return null;
  const rest = routes.filter(({ name }) => name !== VERIFY_EMAIL_ROUTE);
  const kept = rest.length ? rest : [{ name: 'Home' }];
  return { index: kept.length - 1, routes: kept };
}
