import { useSelector } from 'react-redux';
import type { RootState } from '../store/state';

export const FLAG_DEBUG_MENU = 'debug_menu';

/** Whether a feature is on for the signed-in user: only the exact value true counts. */
export function useFlag(key: string): boolean {
  return useSelector((state: RootState) => state.auth.user?.flags?.[key] === true);
}
