import type { Surface, SurfaceHandlers, SurfaceTouch, TouchedPart } from '../platform/listSurface';
import { DRAG_HANDLE_STRIP_WIDTH } from './rowHitTest';
import { DRAG_HOLD_MS, LONG_PRESS_MS, TAP_MAX_MS, TAP_MAX_TRAVEL } from './rowMetrics';

/** A finger on a row, as the row stood when it was touched: it may be on its way. */
export interface Press<Row> {
  row: Row;
  start: SurfaceTouch;
  parts: TouchedPart[];
}

export interface FingerAnswers<Row extends { id: string }> {
  surface(): Surface | null;
  rowAt(touch: SurfaceTouch): Row | null;
  /** For as long as the press may still become a tap. */
  showPress(row: Row): void;
  hidePress(): void;
  /** Asked in the strip along the edge, where a hold can lift the row. */
  grab(press: Press<Row>): boolean;
  /** False when the row cannot be lifted now. */
  lift(press: Press<Row>): boolean;
  dragTo(touch: SurfaceTouch): void;
  drop(): void;
  /** Takes a drag back. */
  abandonDrag(): void;
  canBeHeld(row: Row): boolean;
  tap(press: Press<Row>): void;
  hold(press: Press<Row>): void;
}

export interface ListFingers extends Pick<SurfaceHandlers, 'onDown' | 'onMove' | 'onUp' | 'onCancel'> {
  /** Drops the touch in progress and what it had begun, without an event. */
  cancel(): void;
}

const isFar = (touch: SurfaceTouch, start: SurfaceTouch) =>
  Math.abs(touch.windowX - start.windowX) > TAP_MAX_TRAVEL || Math.abs(touch.windowY - start.windowY) > TAP_MAX_TRAVEL;

/** Fingers on a list of rows: taps, or a hold or drag of one that is alone. */
export function createListFingers<Row extends { id: string }>(answers: FingerAnswers<Row>): ListFingers {
  /** By finger: two thumbs may tap two rows at a time. */
  const presses = new Map<number, Press<Row>>();
  /** A hold has already answered this one. */
  let spent: Press<Row> | null = null;
  let isGrabbed = false;
  let isDragging = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function endHold(): void {
    clearTimeout(timer);
    isGrabbed = false;
  }

  /** Of one finger, or of all. */
  function letGo(finger?: number): void {
    endHold();
    if (!presses.size) return;
    if (finger === undefined) presses.clear();
    else presses.delete(finger);
    answers.hidePress();
  }

  function beginDrag(press: Press<Row>): void {
    isDragging = answers.lift(press);
    if (!isDragging) return;
    answers.surface()?.holdTouch();
    letGo();
  }

  function hold(press: Press<Row>): void {
    spent = press;
    answers.surface()?.holdTouch();
    answers.hold(press);
  }

  function drop(): void {
    isDragging = false;
    answers.drop();
  }

  const fingers: ListFingers = {
    onDown(touch, parts) {
      const isAlone = !presses.size;
      if (isAlone) fingers.cancel();
      else endHold();
      const row = answers.rowAt(touch);
      if (!row || [...presses.values()].some((press) => press.row.id === row.id)) return;
      const press: Press<Row> = { row, start: touch, parts };
      presses.set(touch.finger, press);
      answers.showPress(row);
      if (!isAlone) return;

      isGrabbed = touch.x >= touch.width - DRAG_HANDLE_STRIP_WIDTH && answers.grab(press);
      if (isGrabbed) timer = setTimeout(beginDrag, DRAG_HOLD_MS, press);
      else if (answers.canBeHeld(row)) timer = setTimeout(hold, LONG_PRESS_MS, press);
    },
    onMove(touch) {
      const press = presses.get(touch.finger);
      if (press && isFar(touch, press.start)) {
        // A busy page hears late of a finger, and then of all that it has done since.
        if (isGrabbed && touch.time - press.start.time >= DRAG_HOLD_MS) beginDrag(press);
        // Two that move scroll or pinch, and neither taps.
        if (!isDragging) letGo();
      }
      if (isDragging) answers.dragTo(touch);
    },
    onUp(touch) {
      if (isDragging) {
        drop();
        return;
      }
      const press = presses.get(touch.finger);
      letGo(touch.finger);
      if (!press || press === spent || isFar(touch, press.start) || touch.time - press.start.time > TAP_MAX_MS) return;
      answers.tap(press);
    },
    // The device has taken the finger away: a dragged row stays where it had been brought.
    onCancel() {
      if (isDragging) drop();
      letGo();
    },
    cancel() {
      if (isDragging) answers.abandonDrag();
      isDragging = false;
      letGo();
    },
  };
  return fingers;
}
