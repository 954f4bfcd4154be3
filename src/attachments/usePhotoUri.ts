import { useCallback, useEffect, useRef, useState } from 'react';
import { PHOTO } from '../db/attachmentKinds';
import type { LightboxPage } from './lightboxPages';

type Load = (options: { fresh: boolean }) => Promise<string | null>;

/**
 * Calls a page's loader once for each `wantedId`, even though the host passes new loader functions whenever its list of
 * pages changes. `loaded` is null until the loader answers; after a failure its `uri` is null.
 */
export function useLoadedUri(wantedId: string | null, load: Load | null | undefined) {
  const latestLoad = useRef(load);
  useEffect(() => {
    latestLoad.current = load;
  });
  const [loaded, setLoaded] = useState<{ uri: string | null } | null>(null);
  const latestRun = useRef(0);
  const run = useCallback((fresh: boolean) => {
    const own = ++latestRun.current;
    const take = (uri: string | null = null) => {
      if (own === latestRun.current) setLoaded({ uri });
    };
    latestLoad.current?.({ fresh }).then(take, () => take());
  }, []);
  useEffect(() => {
    if (wantedId === null) setLoaded(null);
    else run(false);
    return () => {
      latestRun.current++;
    };
  }, [wantedId, run]);
  return { loaded, reload: () => run(true) };
}

/** A page's full-size photo, fetched when it is not on the device. Pass null for a page that is not drawn. */
export function usePhotoUri(page: LightboxPage | null): { uri: string | null; failed: boolean } {
  const photo = page?.kind === PHOTO ? page : null;
  const load = photo?.photoUri ? null : photo?.loadPhotoUri;
  const { loaded } = useLoadedUri(load && photo ? photo.id : null, load);
  return { uri: photo?.photoUri ?? loaded?.uri ?? null, failed: !!load && !!loaded && !loaded.uri };
}
