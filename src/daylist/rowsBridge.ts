import { type Ref, useEffect, useImperativeHandle, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { type SharedValue, useDerivedValue } from 'react-native-reanimated';
import { useSelector } from 'react-redux';
import { peekAvatar } from '../attachments/rowMedia';
import { EMPTY_ROW_IDS } from '../notifications/unseenVisits';
import { getState } from '../store/access';
import { selectActiveSortMode } from '../store/listsSlice';
import { answerTouch, drawLater } from '../ui/drawingTurns';
import { currentlyEditingTaskIdSV } from '../ui/sessionMotion';
import { useReduceMotion } from '../ui/useReduceMotion';
import { buildRow } from './dayListModel';
import type { DayRow } from './dayRow';
import type { DayListCommands, RowListSettings } from './RowList';
import { rowThumbOf } from './rowAttachments';
import { openChip, useAttachmentsInView, useLookInputs, useRowEnv } from './rowInputs';
import type { TolvoDayRowProps } from './TolvoDayRow';
import { type ModelInputs, useEditedRows } from './useDayListModel';

const REPORTS_MAX = 400;
const REPORTS_DROPPED = 200;

interface ModelReport {
  v: number;
  ms: number;
  pool: number;
  configured: number;
  at: number;
}

/** Collects timings for debugging. Nothing in the app reads them. */
function onModelApplied({ v, ms, pool, configured }: Omit<ModelReport, 'at'>): void {
  const root = globalThis as { __dayListSpike?: { applied: ModelReport[] } };
  root.__dayListSpike ??= { applied: [] };
  const { applied } = root.__dayListSpike;
  applied.push({ v, ms: Math.round(ms * 100) / 100, pool, configured, at: Date.now() });
  if (applied.length > REPORTS_MAX) applied.splice(0, REPORTS_DROPPED);
}

/** The id of the row being edited if it is one of the page's rows; otherwise empty. */
function shownEditingIdFor(id: string | null, pageIds: Readonly<Record<string, true>>): string {
  'worklet';
  return id !== null && pageIds[id] ? String(id) : '';
}

export interface DayListRowsHandle {
  flashRow(id: string, pulses: number): void;
  /** The props for drawing a copy of the row outside the list; null when the row is not on the page. */
  rowProps(id: string): TolvoDayRowProps | null;
}

export interface DayListRowsProps {
  ref?: Ref<DayListRowsHandle>;
  /** The page's rows, without the all-clear row. */
  rows: readonly DayRow[];
  viewKey?: string;
  completedShown?: boolean;
  hiddenIds?: ReadonlySet<string>;
  revealTo?: number | null;
  newRowIds: ReadonlySet<string>;
  isActive?: boolean;
  manualSort?: boolean;
  editOnTap?: boolean;
  /** Whether an item is being written or edited. */
  sessionLive?: boolean;
  topInset?: number;
  bottomInset?: number;
  below: SharedValue<number>;
  onRowTap(id: string, region: string, linkIndex: number): void;
  onRowLongPress(id: string): void;
  onToggleComplete(id: string, completed: boolean): void;
  onDragStart(id: string): void;
  onReorder(order: readonly string[], movedId: string): void;
}

/** What rows show besides their own records: attachments, thumbnails and avatars, as the device has them now. */
const sourcesNow = () => {
  const { byTaskId } = getState().attachments;
  return {
    attachmentsOf: (taskId: string) => byTaskId[taskId] ?? [],
    thumbOf: rowThumbOf,
    avatarOf: peekAvatar,
    onUnknownAssignee() {},
    nowMs: Date.now(),
  };
};

/** Connects a day page with the list of its rows: builds the list's props, and passes its events to the page. */
export function useRowsBridge(props: DayListRowsProps) {
  const { ref, rows, viewKey = '', completedShown = false, hiddenIds = EMPTY_ROW_IDS, revealTo = null } = props;
  const { newRowIds, isActive = true, editOnTap = false, sessionLive = false, topInset = 0, bottomInset = 0 } = props;
  const activeSortMode = useSelector(selectActiveSortMode);
  const reduceMotion = useReduceMotion();
  const { palette, ...look } = useLookInputs(props.manualSort ?? activeSortMode === 'manual');
  const env = useRowEnv();

  const view = useRef<DayListCommands>(null);
  const [ack, setAck] = useState(0);
  const shownRows = useEditedRows(rows);
  const pageIds = useMemo(() => Object.fromEntries(rows.map(({ id }) => [id, true as const])), [rows]);
  const editingId = useDerivedValue(() => shownEditingIdFor(currentlyEditingTaskIdSV.get(), pageIds), [pageIds]);

  const { pageColor } = palette;
  const latest = useRef({ ...props, pageColor });
  useLayoutEffect(() => {
    latest.current = { ...props, pageColor };
  });

  const [events] = useState(() => {
    /** Lets the page handle an event, and then confirms it in the next model, even if the page refused or failed. */
    const answer = (seq: number, handle: () => void) => {
      try {
        answerTouch(handle);
      } finally {
        drawLater('list', () => setAck((highest) => Math.max(highest, seq)));
      }
    };
    return {
      onRowTap: ({ id, region, linkIndex }) => latest.current.onRowTap(id, region, linkIndex),
      onRowLongPress: ({ id }) => latest.current.onRowLongPress(id),
      onToggleComplete: ({ id, completed, seq }) => answer(seq, () => latest.current.onToggleComplete(id, completed)),
      onAttachmentPress: ({ id, ...box }) => openChip(id, box, latest.current.pageColor),
      onDragStart: ({ id }) => latest.current.onDragStart(id),
      onReorder: ({ order, movedId, seq }) => answer(seq, () => latest.current.onReorder(order, movedId)),
      onModelApplied,
    } satisfies Partial<RowListSettings>;
  });

  const onVisibleRange = useAttachmentsInView(rows, isActive);
  useEffect(() => {
    if (sessionLive) view.current?.cancelTouches();
  }, [sessionLive]);

  useImperativeHandle(ref, () => ({
    flashRow: (id, pulses) => {
      if (id) view.current?.flashRow(id, pulses);
    },
    rowProps: (id) => {
      const row = shownRows.find((shown) => shown.id === id);
      if (!row) return null;
      const fragment = buildRow(row, env, { ...sourcesNow(), isNew: (rowId) => newRowIds.has(rowId) });
      return { row: JSON.stringify(fragment), editing: false, ...look, ...palette };
    },
  }));

  const frame: ModelInputs = {
    ...{ rows, shownRows, viewKey, completedShown, hiddenIds, revealTo, ack },
    ...{ newRowIds, env },
  };
  const settings: RowListSettings = {
    ref: view,
    ...look,
    palette,
    editingId,
    tapCompletes: editOnTap ? 'checkbox' : 'surface',
    active: isActive,
    reduceMotion,
    topInset,
    bottomInset,
    below: props.below,
    ...events,
    onVisibleRange,
  };
  return { frame, settings };
}
