import { useMemo, useRef, useState } from 'react';
import { PHOTO, VIDEO } from '../db/attachmentKinds';
import { darkTheme } from '../ui/colorThemes';
import { hapticImpact } from '../ui/haptics';
import { useStableHandlers } from '../ui/useStableHandlers';
import { trayTileBox } from './cameraLayout';
import type { CameraShot } from './cameraShots';
import type { CameraVisit } from './cameraVisit';
import { Lightbox } from './Lightbox';
import type { Box } from './lightboxGeometry';
import type { LightboxPage } from './lightboxPages';

interface Review {
  /** Used as the key, so that each review gets a new lightbox. */
  nonce: number;
  id: string;
  from: Box | null;
  thumbUri: string | null;
}

/** Shows the new photos and videos full screen, in a lightbox that grows out of the tapped tile. */
export function useCameraReview(visit: CameraVisit, { trayTop, width }: { trayTop: number; width: number }) {
  const [review, setReview] = useState<Review | null>(null);
  const nonce = useRef(0);
  const scrollX = useRef(0);
  const boxOf = (id: string) => {
    const index = visit.state().shots.findIndex((shot) => shot.id === id);
    return trayTileBox({ index, scrollX: scrollX.current, trayTop, viewportWidth: width });
  };
  const { openReview } = useStableHandlers({
    openReview: (id: string) => {
      const shot = visit.shotWithId(id);
      if (!shot || review || visit.state().isAdding) return;
      hapticImpact('light');
      if (shot.pending) return;
      const thumbUri = (shot.kind === VIDEO ? shot.posterUri : shot.uri) ?? null;
      setReview({ nonce: ++nonce.current, id, from: boxOf(id), thumbUri });
    },
  });
  return { review, scrollX, boxOf, openReview, onClosed: () => setReview(null) };
}

function pageOf({ id, kind, width, height, ...shot }: CameraShot): LightboxPage {
  const page = { id, width: width ?? undefined, height: height ?? undefined };
  const uri = shot.uri ?? null;
  if (kind !== VIDEO) return { ...page, kind: PHOTO, thumbUri: uri, photoUri: uri, loadPhotoUri: null };
  const poster = { thumbUri: shot.posterUri ?? null, loadPosterUri: null };
  return { ...page, ...poster, kind: VIDEO, sourceUri: uri, loadSourceUri: null, durationMs: shot.durationMs ?? null };
}

interface CameraReviewProps extends Pick<ReturnType<typeof useCameraReview>, 'review' | 'boxOf' | 'onClosed'> {
  shots: readonly CameraShot[];
  onDeletePage(page: { id: string }): void;
}

/** The lightbox for the new photos and videos. It deletes without asking, as they are not yet added to anything. */
export function CameraReview({ review, shots, boxOf, onDeletePage, onClosed }: CameraReviewProps) {
  const pages = useMemo(() => shots.filter(({ pending }) => !pending).map(pageOf), [shots]);
  if (!review) return null;
  return (
    <Lightbox
      key={review.nonce}
      pages={pages}
      initialId={review.id}
      from={review.from}
      getSourceRect={boxOf}
      thumbUri={review.thumbUri}
      coverColor={darkTheme.colors.mediaBackdrop}
      onClosed={onClosed}
      onDeletePage={onDeletePage}
      deleteOnLongPress={false}
    />
  );
}
