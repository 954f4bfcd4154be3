import { useEffect, useMemo, useRef, useState } from 'react';
import type { View } from 'react-native';
import { zoneRuleIndexFor } from '../daylist/dayListModel';
import type { DayRow } from '../daylist/dayRow';
import { usePressFeedback } from '../daylist/pressFeedback';
import { PressTint, RowFlashes, type RowFlashesHandle } from '../daylist/RowFlash';
import { useAttachmentsInView, useLookInputs, useRowEnv } from '../daylist/rowInputs';
import { useEditedRows } from '../daylist/useDayListModel';
import { useRowSetting } from '../daylist/useRowSetting';
import type { PageProps } from '../home/InfinitePager';
import { device } from '../platform/device';
import type { Surface } from '../platform/listSurface';
import refs from '../store/refManager';
import { BelowRows } from './BelowRows';
import {
  useAddedRowFlash,
  useArrivalShift,
  useFoldsHeldByEdit,
  useGoingHome,
  useHighlightFlash,
  useRowGlow,
} from './bodyMotion';
import type { DayListBodyHandle, DayPageHomeHandle } from './dayRows';
import { PageFrame, usePageScroll } from './PageFrame';
import { AskedCompletions } from './recycling/askedCompletions';
import { CellPlaces } from './recycling/cellPlaces';
import { DayListItem } from './recycling/DayListItem';
import { useListTouches } from './recycling/listTouches';
import { RecyclingList } from './recycling/RecyclingList';
import { useDrawnRows } from './recycling/useDrawnRows';
import { useDayListPage } from './useDayListPage';

const recyclingListKeyExtractor = (row: DayRow) => row.id;
const recyclingListGetItemType = (row: DayRow) => row._kind;

/** One day page whose rows are views of their own, which read the store for themselves. */
export function RecyclingListBody(props: PageProps) {
  const { isActive } = props;
  const rowsRef = useRef<DayRow[]>([]);
  const homeRef = useRef<DayPageHomeHandle | null>(null);
  const body = useRef<DayListBodyHandle | null>(null);
  const drawn = useRef<readonly DayRow[]>([]);
  const [places] = useState(() => new CellPlaces(() => drawn.current, device().accessibility.reducesMotion));
  const folds = useFoldsHeldByEdit();
  const page = useDayListPage(props, { body, rowsRef, homeRef, leavingIds: folds.leavingIds, lazy: true });
  const { filteredTasks, newRowIds, sortMode, currentlyEditingTaskId, isFocusSessionActive } = page;

  const pageRef = useRef<View>(null);
  const surface = useRef<Surface | null>(null);
  const { scroll, commands } = usePageScroll(page);
  const { drawing, strikes, drawSoon, rowsAway } = useDrawnRows(page, places, surface);
  drawn.current = drawing.rows;
  const env = useRowEnv();

  const manualSort = sortMode === 'manual';
  const look = useLookInputs(manualSort);
  const { palette } = look;
  const feedback = usePressFeedback();
  const setting = useRowSetting({ ...look, active: isActive }, feedback.togglePressSV, newRowIds.size > 0);
  const rows = useEditedRows(drawing.rows);
  const onVisibleRange = useAttachmentsInView(filteredTasks, isActive);
  const [asked] = useState(() => new AskedCompletions());
  const touches = useListTouches({ page, drawn, places, surface, asked, strikes, feedback, drawSoon });
  useEffect(() => {
    if (isFocusSessionActive) touches.cancel();
  }, [isFocusSessionActive, touches]);

  useArrivalShift(page, page.shownRows);
  const goHome = useGoingHome(page, homeRef);
  const flashes = useRef<RowFlashesHandle>(null);
  const [flashRow] = useState(() => (id: string, pulses: number) => flashes.current?.flashRow(id, pulses));
  const glow = useRowGlow(page);
  const flashAddedRow = useAddedRowFlash(page, glow, {
    onFlash: flashRow,
    lift({ item }) {
      refs.liftAddedRow?.({ item: { item, env }, setting, pageRef, scrollSV: page.listScrollOffsetY, ...glow.values });
    },
  });
  useHighlightFlash(page, filteredTasks, flashRow);

  const [handle] = useState(
    (): DayListBodyHandle => ({
      ...commands,
      revealsWithModel: false,
      exit: { begin: folds.begin, goHome },
      rowsAway,
      flashAddedRow,
      flashEditedRow: ({ id }) => flashRow(id, 1),
    }),
  );
  body.current = handle;

  const ruledId = drawing.standing[zoneRuleIndexFor(drawing.standing)]?.id;
  const renderItem = useMemo(
    () =>
      ({ item, index }: { item: DayRow; index: number }) => (
        <DayListItem
          {...{ item, index, env, setting, manualSort, places, asked }}
          isNew={newRowIds.has(item.id)}
          isRuled={item.id === ruledId}
          editing={item.id === currentlyEditingTaskId}
        />
      ),
    [env, setting, manualSort, places, asked, newRowIds, ruledId, currentlyEditingTaskId],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: A row that has left takes its flash along.
  const overlays = useMemo(
    () => (
      <>
        <PressTint tint={feedback.pressTintSV} y={feedback.pressedTopSV} color={palette.pressTintColor} />
        <RowFlashes ref={flashes} motionOf={places.motionOf} color={palette.flashColor} />
      </>
    ),
    [feedback, palette, places, drawing.rows],
  );
  return (
    <PageFrame page={page} pageRef={pageRef} scroll={scroll}>
      {page.listHeaderComponent}
      <RecyclingList
        surface={surface}
        data={rows}
        height={places.height}
        isClosing={drawing.leaving.size > 0}
        keyExtractor={recyclingListKeyExtractor}
        getItemType={recyclingListGetItemType}
        renderItem={renderItem}
        active={isActive}
        touches={touches}
        heldId={() => places.liftedId}
        onVisibleRange={onVisibleRange}
      >
        {overlays}
      </RecyclingList>
      <BelowRows page={page} below={places.below} />
    </PageFrame>
  );
}
