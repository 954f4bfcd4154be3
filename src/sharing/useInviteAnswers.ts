import { useRef, useState } from 'react';
import { acceptShare, declineShare } from './inviteAnswers';
import type { ShareInvite } from './records';

/** Answers invitations, one at a time. */
export function useInviteAnswers() {
  /** The `memberId` of the invitation being answered. */
  const [busyId, setBusyId] = useState<string | null>(null);
  const isBusy = useRef(false);

  const answerBy = (answer: (invite: ShareInvite) => Promise<void>) => async (invite: ShareInvite) => {
    if (isBusy.current) return;
    isBusy.current = true;
    setBusyId(invite.memberId);
    try {
      await answer(invite);
    } finally {
      isBusy.current = false;
      setBusyId(null);
    }
  };
  return { busyId, accept: answerBy(acceptShare), decline: answerBy(declineShare) };
}
