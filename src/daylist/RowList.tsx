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
  /** Cancels the touch in progress. */
  cancelTouches(): void;
  flashRow(id: string, pulses: number): void;
}

/** The props of a list, apart from its rows. */
export interface RowListSettings extends RowSettingInputs, RowEvents {
  ref?: Ref<DayListCommands>;
  /** The id of the row being edited; empty when that row is not on this page. */
  editingId: SharedValue<string>;
  tapCompletes: 'checkbox' | 'surface';
  reduceMotion: boolean;
  /** How much of the page's top and bottom is covered by other controls. */
  topInset: number;
  bottomInset: number;
  /** While the list grows, it stores here how far the content below it still has to slide. */
  below: SharedValue<number>;
  onVisibleRange(range: RowRange): void;
  onModelApplied(report: { v: number; ms: number; pool: number; configured: number }): void;
}

interface RowListProps extends RowListSettings {
  model: DayListModel;
}

/** The flash that is now shown. Only one row flashes at a time, so a new flash replaces it. */
interface Flash {
  startedAt: number;
  id: string;
  pulses: number;
}

/** Returns the id of the row being edited. The component re-renders only when that id changes. */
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

/**
 * Creates the parts of a list that live outside React: the row stage, touch handling and scrolling. They call
 * `settings` for the current props whenever they need them.
 */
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
    /** Scrolls to rows that were just revealed. Waits for the list to grow, as no page scrolls beyond its end. */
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
  // Applies the first model while rendering, so that a page which is swiped in need not render twice.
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
  /** CSS containment: moving rows cause no layout outside the list. */
  list: { flex: 1, userSelect: 'none', ...extraStyle({ contain: 'layout size' }) },
  /**
   * Clips rows that animate out below the end of the shrinking list. They would otherwise keep the page long until they
   * are removed, and then it would jump.
   */
  closing: extraStyle({ overflow: 'clip' }),
});
