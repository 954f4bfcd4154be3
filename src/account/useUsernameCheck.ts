import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isSameUsernameIdentity, usernameErrorKey, validateUsername } from '../lib/usernames';
import { checkUsername } from '../sync/accountApi';

const TYPING_PAUSE_MS = 400;

export interface UsernameState {
  status: 'idle' | 'checking' | 'available' | 'unavailable';
  error: string;
}

const IDLE: UsernameState = { status: 'idle', error: '' };

/** Checks with a debounce whether the typed username is free. The returned setter is for errors from a refused save. */
export function useUsernameCheck(typed: string, own: string | null | undefined) {
  const { t } = useTranslation();
  const [state, setState] = useState(IDLE);

  useEffect(() => {
    const name = typed.trim();
    if (!name || isSameUsernameIdentity(name, own)) {
      setState(IDLE);
      return;
    }
    const refuse = (code: string | undefined) => setState({ status: 'unavailable', error: t(usernameErrorKey(code)) });
    const rules = validateUsername(name);
    if (!rules.ok) {
      refuse(rules.code);
      return;
    }

    setState({ status: 'checking', error: '' });
    let isNewest = true;
    const timer = setTimeout(async () => {
      // Without an answer, the save itself will show whether the name is free.
      const answer = await checkUsername(name).catch(() => null);
      if (!isNewest) return;
      if (answer?.available === true) setState({ status: 'available', error: '' });
      else if (answer) refuse(answer.reason);
      else setState(IDLE);
    }, TYPING_PAUSE_MS);
    return () => {
      isNewest = false;
      clearTimeout(timer);
    };
  }, [typed, own, t]);

  return [state, setState] as const;
}
