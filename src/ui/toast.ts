import type { ImageSourcePropType } from 'react-native';

/** The figures of the daily summary card. */
export interface SummaryFields {
  heroDay: string;
  heroWeekday: string;
  heroMonth: string;
  carriedCount: number;
  newCount: number;
}

export interface ToastRecord {
  /** Showing a record under the id of a live toast changes that toast in place. */
  id?: string;
  kind?: 'toast' | 'card';
  title?: string;
  message?: string;
  /** A symbol's name. */
  icon?: string;
  iconSource?: ImageSourcePropType;
  accentColor?: string;
  /** Milliseconds; 3000 when left out. */
  duration?: number;
  autoDismiss?: boolean;
  enableSwipeDismiss?: boolean;
  /** A button in the toast. The toast leaves after a press, unless `onPress` returns "keep". */
  action?: { label: string; onPress(): unknown };
  /** Set for a toast that answers the user, such as an Undo. A press at its place counts even before it has slid in. */
  isAwaited?: boolean;
  /** Set for a toast about what others have done: it makes way for one that answers the user. */
  isNews?: boolean;
  onPress?(): void;
  onShow?(): void;
  onHide?(): void;
  /** Called before `onHide` when the toast's time had run out. */
  onAutoDismiss?(): void;
  /** Spoken by screen readers in place of title, message and action. An empty text announces nothing. */
  accessibilityAnnouncement?: string;
  summary?: SummaryFields;
}

export interface ToastOptions {
  /** Shows the toast next, and dismisses the current one unless that is a card. */
  force?: boolean;
}

export interface SummaryCard extends SummaryFields {
  title: string;
  message: string;
}

type Outcome<Result> = string | ToastRecord | ((result: Result) => string | ToastRecord);

export interface PromiseMessages<Value> {
  loading: string | ToastRecord;
  success?: Outcome<Value>;
  error?: Outcome<unknown>;
}

type ShowVariant = (title: string, record?: ToastRecord, options?: ToastOptions) => string;

export interface ToastOperations {
  /** Returns the toast's id. */
  show(record: ToastRecord, options?: ToastOptions): string;
  success: ShowVariant;
  error: ShowVariant;
  info: ShowVariant;
  warning: ShowVariant;
  /** Stays until it is updated or dismissed. */
  loading: ShowVariant;
  summary(card: SummaryCard): string;
  update(id: string, patch: ToastRecord): void;
  /** Whether the toast waits, or is on the screen with time left. */
  isLive(id: string): boolean;
  /** Shows a loading toast until the promise settles, then its outcome. Returns the promise itself. */
  promise<Value>(promise: Promise<Value>, messages: PromiseMessages<Value>): Promise<Value>;
  /** Dismisses the toast on the screen when no id is given. */
  dismiss(id?: string): void;
  dismissAll(): void;
}

let active: ToastOperations | null = null;

/** Called by the one provider, with null when it unmounts. */
export function _setActiveToastRef(operations: ToastOperations | null): void {
  active = operations;
}

/** Toasts for code anywhere in the app. Calls made before the provider is mounted are dropped. */
export const toast: ToastOperations = {
  show: (record, options) => active?.show(record, options) ?? '',
  success: (title, record, options) => active?.success(title, record, options) ?? '',
  error: (title, record, options) => active?.error(title, record, options) ?? '',
  info: (title, record, options) => active?.info(title, record, options) ?? '',
  warning: (title, record, options) => active?.warning(title, record, options) ?? '',
  loading: (title, record, options) => active?.loading(title, record, options) ?? '',
  summary: (card) => active?.summary(card) ?? '',
  update: (id, patch) => active?.update(id, patch),
  isLive: (id) => active?.isLive(id) ?? false,
  promise: (promise, messages) => active?.promise(promise, messages) ?? promise,
  dismiss: (id) => active?.dismiss(id),
  dismissAll: () => active?.dismissAll(),
};
