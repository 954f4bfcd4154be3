import type { ComponentType, Ref } from 'react';
import type { Subscription } from './utils';

/** A keyboard's motion, frame by frame, in points above the bottom edge. */
export interface KeyboardMotionHandlers {
  /** `height` is where it heads; `target` is the tag of the input that it serves, 0 for none. */
  onStart?(event: { height: number; duration: number; target: number }): void;
  onMove?(event: { height: number }): void;
  /** While a finger moves it. */
  onInteractive?(event: { height: number }): void;
  onEnd?(event: { height: number }): void;
}

export interface KeyboardEvents {
  onWillShow?(event: { height: number; target: number }): void;
  onDidShow?(event: { height: number }): void;
  onDidHide?(): void;
}

/** The text fields that a keyboard knows, given by their views. */
export interface KeyboardInputs {
  register(field: object): void;
  unregister(field: object): void;
  focused(field: object): void;
  blurred(field: object): void;
}

export interface KeyboardDragCommands {
  begin(): void;
  /** Points below the keyboard's rest, never negative. */
  moveTo(pulled: number): void;
  /** With `commit` it falls away, else it returns to its rest. */
  release(commit: boolean, velocity: number): void;
}

export interface Keyboard {
  follow(handlers: KeyboardMotionHandlers): Subscription;
  listen(events: KeyboardEvents): Subscription;
  /** The field that has it loses the focus. */
  dismiss(): void;
  /** Only where a keyboard comes for nothing but a touch, and not for a field that takes the focus later. */
  call?(): void;
  /** The tag by which events name a text field, given its view; 0 for none. */
  tagOf(field: unknown): number;
  /** Only where the keyboard does not find the text fields by itself. */
  inputs?: KeyboardInputs;
}

/** A view that shows nothing and moves the keyboard with a finger. */
export type TolvoKeyboardDrag = ComponentType<{
  ref: Ref<KeyboardDragCommands>;
  /** How long the keyboard falls after a release that lets it go. */
  fallMs: number;
  reduceMotion: boolean;
}>;
