import { useCallback, useEffect, useRef, useState } from 'react';
import i18n from '../i18n/i18n';
import { hapticImpact } from '../ui/haptics';
import { toast } from '../ui/toast';
import { contactKey, contactTarget } from './inviteContacts';
import { getRecentInvitees, hideRecentInvitee, type PersonHit } from './sharesApi';

/** The people whom the user has invited before. */
export function useRecentContacts() {
  const [contacts, setContacts] = useState<readonly PersonHit[]>([]);
  /** The keys of contacts that are being removed. Until that is done, no fetch may bring them back. */
  const leaving = useRef(new Set<string>());
  const loads = useRef(0);

  const load = useCallback(async () => {
    const own = ++loads.current;
    // Without an answer the contacts stay as they were.
    const people = await getRecentInvitees().catch(() => null);
    if (own !== loads.current || !Array.isArray(people)) return;
    setContacts(people.filter((person) => contactTarget(person) && !leaving.current.has(contactKey(person))));
  }, []);
  useEffect(() => void load(), [load]);

  const remove = async (person: PersonHit) => {
    const target = contactTarget(person);
    if (!target) return;
    hapticImpact('light');
    const key = contactKey(person);
    leaving.current.add(key);
    setContacts((shown) => shown.filter((other) => contactKey(other) !== key));
    try {
      await hideRecentInvitee(target);
      leaving.current.delete(key);
    } catch {
      leaving.current.delete(key);
      toast.error(i18n.t('sharing.invite.removeContactFailed'));
      void load();
    }
  };

  return { contacts, load, remove };
}
