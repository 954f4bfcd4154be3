import { type Ref, useImperativeHandle, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react';
import { StyleSheet, View } from 'react-native';
import { type SharedValue, useAnimatedReaction } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { monotonicNow } from '../lib/clock';
import { device } from '../platform/device';
import type { Surface } from '../platform/listSurface';
import { ROW_HEIGHT } from '../ui/uiConstants';
import type { DayListModel } from './dayListModel';
import { type PressFeedback, usePressFeedback } from './pressFeedback';
import { PressTint, RowFlash } from './RowFlash';
import { RowsFrame } from './RowPlace';
import { arrivalScrollShift, syncArrivalAt } from './rowArrivals';
import { RowStage } from './rowStage';
import { createRowTouches, type RowEvents, type TouchSettings } from './rowTouches';
import { isInWindow, type RowRange } from './rowWindow';
import { StagedCell } from './StagedCell';
import { makeScrollHold } from './scrollHold';
import { extraStyle } from './styleExtras';
import { type RowSettingInputs, useRowSetting } from './useRowSetting';
import { useRowWindow } from './useRowWindow';

export interface DayListCommands {
  /** Drops the touch in progress. */
  cancelTouches(): void;
  flashRow(id: string, pulses: number): void;
}

/** What a list takes beside its rows. */
export interface RowListSettings extends RowSettingInputs, RowEvents {
  ref?: Ref<DayListCommands>;
  /** The row being edited when it is on this page, else empty. */
  editingId: SharedValue<string>;
  tapCompletes: 'checkbox' | 'surface';
  reduceMotion: boolean;
  /** What the chrome covers of the page. */
  topInset: number;
  bottomInset: number;
  /** Set to how far what the page draws below the list is from its place. */
  below: SharedValue<number>;
  onVisibleRange(range: RowRange): void;
  onModelApplied(report: { v: number; ms: number; pool: number; configured: number }): void;
}

interface RowListProps extends RowListSettings {
  model: DayListModel;
}

/** One row flashes at a time. */
interface Flash {
  startedAt: number;
  id: string;
  pulses: number;
}

/** The row being edited, drawn anew only where it changes. */
function useEditingId(editingId: SharedValue<string>): string {
  const [id, setId] = useState('');
  useAnimatedReaction(
    () => editingId.get(),
    (current, previous) => {
      if (current !== previous) scheduleOnRN(setId, current);
    },
  );
  return id;
}

/** Joins stage, touches and scrolling; what they need of the last render they read when they need it. */
function createList(feedback: PressFeedback, settings: () => TouchSettings) {
  const stage = new RowStage();
  const hold = makeScrollHold();
  let surface: Surface | null = null;
  const touches = createRowTouches(stage, feedback, () => surface, settings);
  stage.keepInView = (before, after) => {
    const scroll = surface?.scroll();
    if (!scroll) return 0;
    const covered = settings().topInset - scroll.top;
    const distance = arrivalScrollShift({
      ...{ before, after, rowHeight: ROW_HEIGHT, changed: syncArrivalAt()?.ids },
      ...{ offset: scroll.offset + covered, maxOffset: scroll.range + covered },
    });
    hold.shiftBy(distance);
    return distance;
  };
  return {
    stage,
    touches,
    scroll: () => surface?.scroll() ?? null,
    rowCount: () => stage.read().rows.filter(({ isLeaving }) => !isLeaving).length,
    /** Once the list has grown: the page cannot be scrolled to rows that it does not reach yet. */
    reveal: (offset: number) => {
      requestAnimationFrame(() => requestAnimationFrame(() => surface?.scrollTo(offset, true)));
    },
    attach(view: View, onScroll: () => void): () => void {
      const followScroll = () => {
        touches.onScroll();
        onScroll();
      };
      surface = device().listSurfaces?.attach(view, { ...touches, onScroll: followScroll }) ?? null;
      hold.setAnchorY = (next) => surface?.scrollTo(next(surface.scroll()?.offset ?? 0), false);
      return () => {
        touches.cancel();
        stage.close();
        surface?.remove();
        surface = null;
        hold.setAnchorY = null;
      };
    },
  };
}

/** All rows of a day in one view, which places them, moves them and handles its own touches. */
export function RowList(props: RowListProps) {
  const { ref, model, palette, active, reduceMotion } = props;
  const view = useRef<View>(null);
  const editingId = useEditingId(props.editingId);
  const feedback = usePressFeedback();
  const latest = useRef({ ...props, editingId });
  // The first model is there with the first drawing: a page that is swiped in needs no second one.
  const [{ list, ...first }] = useState(() => {
    const created = createList(feedback, () => latest.current);
    created.stage.isActive = false;
    created.stage.below = props.below;
    return { list: created, model, configured: created.stage.take(model) };
  });
  const firstModel = useRef<{ model: DayListModel; configured: number } | null>(first);
  const { stage, touches } = list;
  const { rows, ruledId, liftedId } = useSyncExternalStore(stage.subscribe, stage.read, stage.read);
  const setting = useRowSetting(
    props,
    feedback.togglePressSV,
    rows.some(({ row }) => row.nw),
  );
  const [flash, setFlash] = useState<Flash | null>(null);
  const [drawnRange, followScroll] = useRowWindow(list, active, (range) => latest.current.onVisibleRange(range));

  useLayoutEffect(() => {
    latest.current = { ...props, editingId };
  });

  useLayoutEffect(() => (view.current ? list.attach(view.current, followScroll) : undefined), [list, followScroll]);

  useLayoutEffect(() => {
    stage.isActive = active;
    stage.reduceMotion = reduceMotion;
    stage.drawnRange = drawnRange;
  }, [stage, active, reduceMotion, drawnRange]);

  useLayoutEffect(() => {
    const startedAt = monotonicNow();
    const taken = firstModel.current;
    firstModel.current = null;
    const configured = taken?.model === model ? taken.configured : stage.take(model);
    if (model.reveal !== undefined) list.reveal(model.reveal);
    latest.current.onModelApplied({
      v: model.v,
      ms: monotonicNow() - startedAt,
      pool: stage.read().rows.length,
      configured,
    });
  }, [model, stage, list]);

  useImperativeHandle(
    ref,
    () => ({
      cancelTouches: touches.cancel,
      flashRow(id, pulses) {
        if (stage.find(id)) setFlash({ id, pulses, startedAt: monotonicNow() });
      },
    }),
    [stage, touches],
  );

  const flashing = flash && stage.find(flash.id);
  const isClosing = rows.some(({ isLeaving }) => isLeaving);
  return (
    <RowsFrame height={stage.height}>
      <View ref={view} role="list" style={[styles.list, isClosing && styles.closing]}>
        {rows
          .filter((drawn) => isInWindow(drawn, drawnRange))
          .map(({ row, completed, motion, isLeaving }) => (
            <StagedCell
              key={row.id}
              row={row}
              completed={completed}
              motion={motion}
              setting={setting}
              editing={row.id === editingId}
              isLifted={row.id === liftedId}
              isLeaving={isLeaving}
              isRuled={row.id === ruledId}
            />
          ))}
        <PressTint tint={feedback.pressTintSV} y={feedback.pressedTopSV} color={palette.pressTintColor} />
        {flash && flashing && (
          <RowFlash
            key={flash.startedAt}
            motion={flashing.motion}
            pulses={flash.pulses}
            color={palette.flashColor}
            onEnd={() => setFlash((current) => (current === flash ? null : current))}
          />
        )}
      </View>
    </RowsFrame>
  );
}

const styles = StyleSheet.create({
  /** Rows on their way change nothing outside: the page is not laid out for them. */
  list: { flex: 1, userSelect: 'none', ...extraStyle({ contain: 'layout size' }) },
  /** Rows that leave below the closing list would hold the page's scroll offset, and let it jump when they are gone. */
  closing: extraStyle({ overflow: 'clip' }),
});
