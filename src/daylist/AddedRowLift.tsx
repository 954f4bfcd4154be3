import { memo, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Animated, {
  type SharedValue,
  useAnimatedReaction,
  useAnimatedStyle,
  useSharedValue,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { useSelector } from 'react-redux';
import { selectUnseenById } from '../notifications/unseenSlice';
import { isNewRow } from '../notifications/unseenVisits';
import refs from '../store/refManager';
import type { RootState } from '../store/state';
import { LAYER } from '../ui/layers';
import { sessionLive, sessionMotion } from '../ui/sessionMotion';
import { CALENDAR_CLIP_HEIGHT, CALENDAR_COLLAPSE_DISTANCE, FILTERS_HEIGHT, ROW_HEIGHT } from '../ui/uiConstants';
import { expandedPageTop, rowBandTop } from './addedRowPlace';
import type { RowSetting } from './faceProps';
import { renderCopy } from './RowCopy';
import { ROW_SURFACE } from './rowLook';
import { TolvoDayRow, type TolvoDayRowProps } from './TolvoDayRow';
import type { ShownRow } from './useRowFragment';

/** The row to show, with the props that its day list draws it with. The two kinds of day list have different props. */
type RowPicture = { native: TolvoDayRowProps; item?: undefined } | { item: ShownRow; setting: RowSetting };

/** A request to show an added or moved row at full brightness while the page is dimmed. */
export type AddedRowLiftRequest = RowPicture & {
  pageRef: RefObject<View | null>;
  /** The page's scroll offset. */
  scrollSV: SharedValue<number>;
  /** The row's index on the day page; negative while the row is not on that page. */
  slotSV: SharedValue<number>;
  /** How strongly the row flashes, 0 to 1. */
  flashSV: SharedValue<number>;
};

interface AddedRowLiftProps {
  calendarRef: RefObject<View | null>;
  /** How far the calendar is folded: 0 unfolded, 1 folded. */
  collapseProgress: SharedValue<number>;
  /** The opacity of the layer that dims the screen; 0 when nothing is dimmed. */
  scrimOpacity: SharedValue<number>;
}

interface LiftedRowProps extends AddedRowLiftProps {
  request: AddedRowLiftRequest;
  rootRef: RefObject<View | null>;
  onDone(): void;
}

interface Box {
  x: number;
  y: number;
  height: number;
}

const boxOf = (view: View | null) =>
  new Promise<Box | null>((resolve) => {
    if (!view) resolve(null);
    else view.measureInWindow((x, y, _width, height) => resolve({ x, y, height }));
  });

function LiftedCopy({ row, setting }: { row: ShownRow; setting: RowSetting }) {
  const nw = useSelector((state: RootState) => isNewRow(row.item, selectUnseenById(state)));
  return renderCopy({ ...row, nw }, setting);
}

function LiftedRow({ request, rootRef, calendarRef, collapseProgress, scrimOpacity, onDone }: LiftedRowProps) {
  const { pageRef, scrollSV, slotSV, flashSV } = request;
  const expandedTopSV = useSharedValue(0);
  const leftSV = useSharedValue(0);
  const liveSV = useSharedValue(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: One view is one lift, which is measured once.
  useLayoutEffect(() => {
    let isGone = false;
    void Promise.all([boxOf(pageRef.current), boxOf(calendarRef.current), boxOf(rootRef.current)]).then(
      ([page, calendar, root]) => {
        if (isGone) return;
        if (!page || !calendar || !root || scrimOpacity.get() <= 0) {
          onDone();
          return;
        }
        const place = { pageTop: page.y - root.y, calendarHeight: calendar.height, clipHeight: CALENDAR_CLIP_HEIGHT };
        expandedTopSV.set(expandedPageTop(place));
        leftSV.set(page.x - root.x);
        liveSV.set(true);
      },
    );
    return () => {
      isGone = true;
    };
  }, []);

  useAnimatedReaction(
    () => liveSV.get() && (scrimOpacity.get() <= 0 || sessionLive(sessionMotion)),
    (hasEnded) => {
      if (!hasEnded) return;
      liveSV.set(false);
      scheduleOnRN(onDone);
    },
  );

  const band = useAnimatedStyle(() => {
    const shows = liveSV.get() && scrimOpacity.get() > 0 && slotSV.get() >= 0;
    const place = {
      expandedTop: expandedTopSV.get(),
      collapse: collapseProgress.get(),
      collapseDistance: CALENDAR_COLLAPSE_DISTANCE,
      headerOffset: FILTERS_HEIGHT,
    };
    return { opacity: shows ? 1 : 0, transform: [{ translateX: leftSV.get() }, { translateY: rowBandTop(place) }] };
  });
  const row = useAnimatedStyle(() => ({
    transform: [{ translateY: slotSV.get() * ROW_HEIGHT - scrollSV.get() }],
  }));
  const flash = useAnimatedStyle(() => ({ opacity: flashSV.get() }));
  const { pageColor, flashColor } = request.item ? request.setting.look.palette : request.native;
  return (
    <Animated.View style={[styles.band, band]}>
      <Animated.View style={[styles.row, { backgroundColor: pageColor }, row]}>
        {request.item && <LiftedCopy row={request.item} setting={request.setting} />}
        <Animated.View style={[ROW_SURFACE, { backgroundColor: flashColor }, flash]} />
        {!request.item && <TolvoDayRow {...request.native} />}
      </Animated.View>
    </Animated.View>
  );
}

/** Shows a row that was just added or moved at full brightness, while the screen around it is still dimmed. */
export const AddedRowLift = memo(function AddedRowLift(props: AddedRowLiftProps) {
  const rootRef = useRef<View>(null);
  const [lift, setLift] = useState<{ request: AddedRowLiftRequest; nonce: number } | null>(null);
  useEffect(() => {
    let nonce = 0;
    const liftAddedRow = (request: AddedRowLiftRequest) => setLift({ request, nonce: ++nonce });
    refs.liftAddedRow = liftAddedRow;
    return () => {
      if (refs.liftAddedRow === liftAddedRow) refs.liftAddedRow = null;
    };
  }, []);
  return (
    <View ref={rootRef} style={styles.root}>
      {lift && (
        <LiftedRow
          key={lift.nonce}
          {...props}
          request={lift.request}
          rootRef={rootRef}
          onDone={() => setLift((current) => (current?.nonce === lift.nonce ? null : current))}
        />
      )}
    </View>
  );
});

const styles = StyleSheet.create({
  root: { ...StyleSheet.absoluteFill, zIndex: LAYER.scrim, pointerEvents: 'none' },
  band: { width: '100%', height: '100%', overflow: 'hidden' },
  row: { position: 'absolute', top: 0, left: 0, right: 0, height: ROW_HEIGHT },
});
