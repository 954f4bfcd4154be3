import type { ComponentType, Ref } from 'react';
import type { Subscription } from './subscription';

/** Follows the keyboard's motion, frame by frame. Heights are in points above the bottom edge. */
export interface KeyboardMotionHandlers {
  /** `height` is where the keyboard will rest; `target` is the tag of the text field that it serves, 0 for none. */
  onStart?(event: { height: number; duration: number; target: number }): void;
  onMove?(event: { height: number }): void;
  /** Called while a finger drags the keyboard. */
  onInteractive?(event: { height: number }): void;
  onEnd?(event: { height: number }): void;
}

export interface KeyboardEvents {
  onWillShow?(event: { height: number; target: number }): void;
  onDidShow?(event: { height: number }): void;
  onDidHide?(): void;
}

/** Tells the keyboard about the text fields, each given by its view. */
export interface KeyboardInputs {
  register(field: object): void;
  unregister(field: object): void;
  focused(field: object): void;
  blurred(field: object): void;
}

export interface KeyboardDragCommands {
  begin(): void;
  /** `pulled` is how far the finger has pulled the keyboard below its open position, in points; never negative. */
  moveTo(pulled: number): void;
  /** With `commit` the keyboard closes, otherwise it returns to its open position. */
  release(commit: boolean, velocity: number): void;
}

export interface Keyboard {
  follow(handlers: KeyboardMotionHandlers): Subscription;
  listen(events: KeyboardEvents): Subscription;
  /** Closes the keyboard; its text field loses the focus. */
  dismiss(): void;
  /**
   * Opens the keyboard before its text field has the focus. Call it while a touch is handled: some devices open a
   * keyboard at no other time.
   */
  call?(): void;
  /** The tag by which events name a text field, given its view; 0 for none. */
  tagOf(field: unknown): number;
  /** Only on devices whose keyboard does not find the text fields by itself. */
  inputs?: KeyboardInputs;
}

/** An invisible view that lets a finger drag the keyboard. */
export type TolvoKeyboardDrag = ComponentType<{
  ref: Ref<KeyboardDragCommands>;
  /** How many milliseconds the keyboard takes to close once the finger has pulled it down and let go. */
  fallMs: number;
  reduceMotion: boolean;
}>;
