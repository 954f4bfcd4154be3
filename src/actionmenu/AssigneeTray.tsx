import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type Animated from 'react-native-reanimated';
import type { AnimatedRef, SharedValue } from 'react-native-reanimated';
import { applyAssigneeSet } from '../composer/mentions';
import { normalizeAssigneeIds, removeAssigneeId } from '../db/assignees';
import type { RosterMember } from '../sharing/listRoster';
import { displayLabel, displaySecondary } from '../sharing/people';
import { useUserResolver } from '../sharing/userResolver';
import { getState, getStore } from '../store/access';
import { sessionItem } from '../store/editedRow';
import { hapticImpact } from '../ui/haptics';
import { SCREEN_WIDTH } from '../ui/uiConstants';
import { useReduceMotion } from '../ui/useReduceMotion';
import { useStableHandlers } from '../ui/useStableHandlers';
import type { ChipSetting } from './StripChip';
import { TrayChip } from './TrayChip';
import { traySettleLeft } from './trayChips';

/** Unassigns a person from the task being written or edited. `onRemoved` gets the number of people left. */
function unassign(userId: string, onRemoved: (left: number) => void): void {
  const task = sessionItem(getState());
  const dispatch = getStore()?.dispatch;
  if (!task.id || !dispatch) return;
  const ids = normalizeAssigneeIds(task.assigneeUserIds);
  const next = removeAssigneeId(ids, userId);
  if (next.length === ids.length) return;
  hapticImpact('light');
  onRemoved(next.length);
  applyAssigneeSet(dispatch, task, next, getState().app.selectedDate);
}

interface AssigneeTrayProps {
  assigneeIds: readonly string[];
  roster: readonly RosterMember[];
  selfId: string | undefined;
  chip: ChipSetting;
  openSV: SharedValue<string | null>;
  stripShownSV: SharedValue<number>;
  scrollRef: AnimatedRef<Animated.ScrollView>;
  scrollX: SharedValue<number>;
}

/** The people assigned to the task being written or edited. At most one of them is opened to show the name. */
export function AssigneeTray({
  assigneeIds,
  roster,
  selfId,
  chip,
  openSV,
  stripShownSV,
  scrollRef,
  scrollX,
}: AssigneeTrayProps) {
  const { t } = useTranslation();
  const userOf = useUserResolver();
  const reduceMotion = useReduceMotion();
  const fullWidths = useRef(new Map<string, number>());

  const handlers = useStableHandlers({
    onFull(id: string, width: number) {
      fullWidths.current.set(id, width);
    },
    onRemove(id: string) {
      // After the last person is removed, the strip fades out with that person's cell still open.
      unassign(id, (left) => {
        if (left && openSV.get() === id) openSV.set(null);
      });
    },
    onToggle(id: string) {
      const next = openSV.get() === id ? null : id;
      hapticImpact('light');
      openSV.set(next);
      const x = traySettleLeft({
        index: next === null ? -1 : assigneeIds.indexOf(next),
        count: assigneeIds.length,
        full: (next !== null && fullWidths.current.get(next)) || 0,
        scrollX: scrollX.get(),
        viewport: SCREEN_WIDTH,
      });
      if (x !== null) scrollRef.current?.scrollTo({ x, y: 0, animated: !reduceMotion });
    },
  });

  return assigneeIds.map((id, index) => {
    const member = roster.find(({ userId }) => userId.toLowerCase() === id);
    const person = member ?? userOf(id);
    const isSelf = id === selfId || !!person?.isSelf;
    const name = isSelf ? t('assign.me') : displayLabel(person) || t('assign.unknownPerson');
    const details = [displaySecondary(person), !isSelf && member?.isOwner && t('assign.ownerTag')];
    const detail = details.filter(Boolean).join(' · ');
    return (
      <TrayChip
        {...chip}
        {...handlers}
        key={id}
        id={id}
        index={index}
        person={person}
        name={name}
        detail={detail}
        a11yLabel={[t('assign.assignedToA11y', { name }), detail].filter(Boolean).join(', ')}
        removeLabel={t('assign.removeA11y', { name })}
        openSV={openSV}
        stripShownSV={stripShownSV}
        scrollRef={scrollRef}
        scrollX={scrollX}
        viewport={SCREEN_WIDTH}
        reduceMotion={reduceMotion}
      />
    );
  });
}
