import { useRef, useState } from 'react';
import { useTolvoStore } from '../store/useTolvoStore';
import { hapticImpact } from '../ui/haptics';
import type { OwnedShare, ReorderPolicy, ShareMember } from './records';
import { shareFailureText } from './shareFailure';
import { canReorderFor, reorderOverrideFor, reorderPolicyOf, showsReorderControls } from './shareReorderRules';
import { updateMember, updateShare } from './sharesApi';
import { ownedShareMemberUpdated, ownedShareUpdated } from './sharingSlice';
import { refetchChangedSharing } from './sharingState';

interface Pending {
  policy: ReorderPolicy | null;
  /** Exceptions to the reorder policy by member id, chosen here and not yet confirmed by the service. */
  overrides: ReadonlyMap<string, boolean | null>;
}

const NOTHING: Pending = { policy: null, overrides: new Map() };

/**
 * Lets the owner change who may reorder a list. The updates are optimistic: each choice shows at once, and its request
 * waits for the earlier ones. After the last request, choices that the service did not accept are rolled back.
 */
export function useReorderWrites(share: OwnedShare | undefined, setMessage: (text: string) => void) {
  const { dispatch } = useTolvoStore();
  const [pending, setPending] = useState(NOTHING);
  const lastWrite = useRef(Promise.resolve());
  const queued = useRef(0);
  const policy = pending.policy ?? reorderPolicyOf(share);

  const queue = (write: () => Promise<void>) => {
    queued.current++;
    const written = lastWrite.current.then(write).catch((error) => setMessage(shareFailureText('change', error)));
    lastWrite.current = written;
    void written.then(async () => {
      queued.current--;
      if (queued.current) return;
      await refetchChangedSharing();
      if (!queued.current) setPending(NOTHING);
    });
  };

  const pickPolicy = (picked: ReorderPolicy) => {
    hapticImpact('light');
    if (!share || picked === policy) return;
    setMessage('');
    setPending((before) => ({ ...before, policy: picked }));
    queue(async () => {
      dispatch(ownedShareUpdated(await updateShare(share.id, { reorderPolicy: picked })));
    });
  };

  const setCanReorder = ({ id }: ShareMember, value: boolean) => {
    hapticImpact('light');
    if (!share || !policy) return;
    setMessage('');
    const canReorder = reorderOverrideFor(value, policy);
    setPending((before) => ({ ...before, overrides: new Map(before.overrides).set(id, canReorder) }));
    queue(async () => {
      const member = await updateMember(share.id, id, { canReorder });
      dispatch(ownedShareMemberUpdated({ shareId: share.id, member }));
    });
  };

  /** Whether a member may reorder the list; null for a member who gets no switch for that. */
  const canReorder = (member: ShareMember): boolean | null => {
    if (!showsReorderControls(share) || member.role !== 'editor') return null;
    const override = pending.overrides.get(member.id);
    return canReorderFor(override === undefined ? member : { ...member, canReorder: override }, policy);
  };

  return { policy, pickPolicy, canReorder, setCanReorder };
}
