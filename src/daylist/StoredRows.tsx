import { memo, useEffect, useMemo } from 'react';
import { modelEnvelope, rowKind } from './dayListModel';
import type { DayRow } from './dayRow';
import { RowList } from './RowList';
import { setSyncLeave } from './rowArrivals';
import type { RowEnv } from './rowFragments';
import type { StagedRow, StageModel } from './rowStage';
import { type DayListRowsProps, useRowsBridge } from './rowsBridge';
import { SortableCell, type SortableCellProps } from './SortableCell';
import { type ModelInputs, useModelChange } from './useDayListModel';
import { type ShownRow, useRowFragment } from './useRowFragment';

/** A stored row as the list keeps it. What it shows beside its record it reads itself. */
type StoredRow = StagedRow & ShownRow;

const known = new WeakMap<DayRow, StoredRow>();
let lastSerial = 0;

/** The same record gives the same row while nothing that the list needs of it has changed. */
function storedRow(item: DayRow, env: RowEnv, isNew: boolean): StoredRow {
  const before = known.get(item);
  if (before?.env === env && !!before.nw === isNew) return before;
  const row: StoredRow = { id: item.id, k: rowKind(item), r: ++lastSerial, item, env, nw: isNew };
  if (item.completed) row.c = 1;
  if (item.pinned) row.p = 1;
  if (item._kind === 'task' && env.isViewer(item)) row.ro = 1;
  if (item._kind !== 'completedToggle' && item._kind !== 'allClear' && env.canReorder(item)) row.dr = 1;
  known.set(item, row);
  return row;
}

function useStoredModel(inputs: ModelInputs): StageModel<StoredRow> {
  const { rows, shownRows, viewKey, completedShown, hiddenIds, revealTo, ack, newRowIds, env } = inputs;
  const changeNow = useModelChange(inputs);
  // biome-ignore lint/correctness/useExhaustiveDependencies: The change consists of listed values.
  return useMemo(
    () => ({
      ...modelEnvelope(shownRows, changeNow()),
      rows: shownRows.map((row) => storedRow(row, env, newRowIds.has(row.id))),
    }),
    [shownRows, rows, viewKey, completedShown, hiddenIds, revealTo, ack, env, newRowIds],
  );
}

const StoredCell = memo(function StoredCell({ row, ...cell }: Omit<SortableCellProps, 'row'> & { row: StoredRow }) {
  return <SortableCell {...cell} row={useRowFragment(row)} />;
});

/** The rows of a day page, each of which reads the store for itself. */
export const StoredRows = memo(function StoredRows(props: DayListRowsProps) {
  const { isActive } = props;
  const { view, frame, settings } = useRowsBridge(props);
  useEffect(() => {
    if (!isActive) return;
    return setSyncLeave({
      fade: (removed) => view.current?.fadeOutLeaving(removed) ?? null,
      unfade: () => view.current?.settleLeaving(),
    });
  }, [isActive, view]);
  return <RowList {...settings} model={useStoredModel(frame)} Cell={StoredCell} />;
});
