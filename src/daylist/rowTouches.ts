import { Easing, type SharedValue, withDelay, withSequence, withTiming } from 'react-native-reanimated';
import type { Surface, SurfaceHandlers, SurfaceTouch, TouchedPart } from '../platform/listSurface';
import { CHECKBOX_SIZE, ROW_HEIGHT } from '../ui/uiConstants';
import { createRowDrag, type PageInsets } from './rowDrag';
import { DRAG_HANDLE_STRIP_WIDTH, isCheckboxHit } from './rowHitTest';
import {
  DRAG_HOLD_MS,
  LONG_PRESS_MS,
  PRESS_TINT_IN_MS,
  PRESS_TINT_OUT_MS,
  TAP_MAX_MS,
  TAP_MAX_TRAVEL,
  TOGGLE_PRESS_MS,
} from './rowMetrics';
import { rowPartFromId } from './rowParts';
import type { DrawnRow, RowStage } from './rowStage';
import { linkTargetFromId } from './textLinks';

/** What the list tells the page. Events with a `seq` are answered by a model that names it. */
export interface RowEvents {
  onRowTap(event: { id: string; region: 'label' | 'link' | 'surface'; linkIndex: number }): void;
  onRowLongPress(event: { id: string }): void;
  onToggleComplete(event: { id: string; completed: boolean; seq: number }): void;
  onAttachmentPress(event: { id: string; x: number; y: number; width: number; height: number }): void;
  onDragStart(event: { id: string }): void;
  onReorder(event: { order: string[]; movedId: string; seq: number }): void;
}

export interface TouchSettings extends RowEvents, PageInsets {
  dragEnabled: boolean;
  /** Where a tap completes a task: only on its checkbox, or wherever nothing else answers. */
  tapCompletes: 'checkbox' | 'surface';
  editingId: string;
}

/** How a press shows: a tint that covers the row, or the dimmed toggle row. */
export interface PressFeedback {
  pressTintSV: SharedValue<number>;
  pressedTopSV: SharedValue<number>;
  togglePressSV: SharedValue<number>;
}

interface Press {
  id: string;
  start: SurfaceTouch;
  parts: TouchedPart[];
  /** As the row stood when it was touched: it may be on its way. */
  isOnCheckbox: boolean;
  /** A hold has already answered it. */
  isSpent: boolean;
}

const tintIn = { duration: PRESS_TINT_IN_MS, easing: Easing.in(Easing.quad) };
const tintOut = { duration: PRESS_TINT_OUT_MS, easing: Easing.out(Easing.quad) };
const togglePress = { duration: TOGGLE_PRESS_MS };

/** Shows a press for as long as it may still become a tap. */
const shownWhileTap = (comes: { duration: number }, goes: { duration: number }) =>
  withSequence(withTiming(1, comes), withDelay(TAP_MAX_MS - comes.duration, withTiming(0, goes)));

const isFar = (touch: SurfaceTouch, { start }: Press) =>
  Math.abs(touch.windowX - start.windowX) > TAP_MAX_TRAVEL || Math.abs(touch.windowY - start.windowY) > TAP_MAX_TRAVEL;

/** The innermost part of the row that answers by itself. */
function touchedPart(
  rowId: string,
  parts: TouchedPart[],
): { region: 'label' | 'link' | 'surface'; linkIndex: number; chip?: TouchedPart } {
  for (const part of parts) {
    const link = linkTargetFromId(part.id);
    if (link?.rowId === rowId) return { region: 'link', linkIndex: link.index };
    const kind = rowPartFromId(part.id)?.part;
    if (kind === 'label') return { region: 'label', linkIndex: -1 };
    if (kind === 'chip') return { region: 'surface', linkIndex: -1, chip: part };
  }
  return { region: 'surface', linkIndex: -1 };
}

const rowAround = (parts: TouchedPart[]) =>
  parts.map(({ id }) => rowPartFromId(id)).find((known) => known?.part === 'row')?.rowId;

export interface RowTouches extends SurfaceHandlers {
  /** Drops the touch in progress and what it had begun, without an event. */
  cancel(): void;
}

/** Fingers on the list: taps, or a hold or drag of one that is alone. */
export function createRowTouches(
  stage: RowStage,
  feedback: PressFeedback,
  surface: () => Surface | null,
  settings: () => TouchSettings,
): RowTouches {
  const drag = createRowDrag(stage, surface, settings);
  /** By finger: two thumbs may tap two rows at a time. */
  const presses = new Map<number, Press>();
  let isDragging = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function showPress({ row, motion }: DrawnRow): void {
    if (row.k === 'toggle') feedback.togglePressSV.set(shownWhileTap(togglePress, togglePress));
    else if (row.k !== 'bookmark') {
      feedback.pressedTopSV.set(motion.y.get());
      feedback.pressTintSV.set(shownWhileTap(tintIn, tintOut));
    }
  }

  /** Of one finger, or of all. */
  function letGo(finger?: number): void {
    clearTimeout(timer);
    if (!presses.size) return;
    if (finger === undefined) presses.clear();
    else presses.delete(finger);
    feedback.pressTintSV.set(withTiming(0, tintOut));
    feedback.togglePressSV.set(withTiming(0, togglePress));
  }

  /** One event for each tap: a completion is no row tap as well. */
  function handleRowTap(id: string, parts: TouchedPart[], isOnCheckbox: boolean): void {
    const drawn = stage.find(id);
    if (!drawn || drawn.isLeaving) return;
    const { row, completed } = drawn;
    const { tapCompletes, editingId, ...events } = settings();
    const { chip, region, linkIndex } = touchedPart(id, parts);
    if (chip) {
      const { x, y, width, height } = chip;
      events.onAttachmentPress({ id, x, y, width, height });
    } else if (
      region === 'surface' &&
      row.k === 'task' &&
      id !== editingId &&
      (isOnCheckbox || tapCompletes === 'surface')
    ) {
      const seq = stage.ask(row, !completed);
      events.onToggleComplete({ id, completed: !completed, seq });
    } else {
      events.onRowTap({ id, region, linkIndex });
    }
  }

  function beginDrag({ id, start }: Press): void {
    if (!drag.begin(id, start)) return;
    letGo();
    isDragging = true;
    surface()?.holdTouch();
    settings().onDragStart({ id });
  }

  function endDrag(): void {
    isDragging = false;
    const drop = drag.end();
    if (drop) settings().onReorder(drop);
  }

  function handleRowLongPress(press: Press): void {
    press.isSpent = true;
    surface()?.holdTouch();
    settings().onRowLongPress({ id: press.id });
  }

  const touches: RowTouches = {
    onScroll: drag.remeasure,
    onDown(touch, parts) {
      const isAlone = !presses.size;
      if (isAlone) touches.cancel();
      else clearTimeout(timer);
      const touched = stage.rowAt(touch.y);
      if (!touched || [...presses.values()].some(({ id }) => id === touched.drawn.row.id)) return;
      const { drawn, top, hasMoved } = touched;
      const { row } = drawn;
      const isOnCheckbox = isCheckboxHit(touch.x, touch.y - top, ROW_HEIGHT, CHECKBOX_SIZE);
      // What lies under the finger by now is another row's.
      const press: Press = { id: row.id, start: touch, parts: hasMoved ? [] : parts, isOnCheckbox, isSpent: false };
      presses.set(touch.finger, press);
      showPress(drawn);
      if (!isAlone) return;

      const { dragEnabled, editingId } = settings();
      const isOnStrip = touch.x >= touch.width - DRAG_HANDLE_STRIP_WIDTH;
      if (dragEnabled && isOnStrip && row.dr && row.id !== editingId)
        timer = setTimeout(beginDrag, DRAG_HOLD_MS, press);
      else if (row.k !== 'toggle') timer = setTimeout(handleRowLongPress, LONG_PRESS_MS, press);
    },
    onMove(touch) {
      const press = presses.get(touch.finger);
      if (isDragging) drag.move(touch);
      // Two that move scroll or pinch, and neither taps.
      else if (press && isFar(touch, press)) letGo();
    },
    onUp(touch) {
      if (isDragging) {
        endDrag();
        return;
      }
      const tapped = presses.get(touch.finger);
      letGo(touch.finger);
      if (!tapped || tapped.isSpent || isFar(touch, tapped) || touch.time - tapped.start.time > TAP_MAX_MS) return;
      handleRowTap(tapped.id, tapped.parts, tapped.isOnCheckbox);
    },
    // The device has taken the finger away: a dragged row stays where it had been brought.
    onCancel() {
      if (isDragging) endDrag();
      letGo();
    },
    onActivate(parts) {
      const id = rowAround(parts);
      if (id) handleRowTap(id, parts.slice(0, 1), rowPartFromId(parts[0]?.id ?? '')?.part === 'check');
    },
    onActivateHeld(parts) {
      const drawn = stage.find(rowAround(parts) ?? '');
      if (drawn && !drawn.isLeaving && drawn.row.k !== 'toggle') settings().onRowLongPress({ id: drawn.row.id });
    },
    cancel() {
      if (isDragging) drag.abandon();
      isDragging = false;
      letGo();
    },
  };
  return touches;
}
