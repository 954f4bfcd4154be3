import { useEffect, useRef, useState } from 'react';
import type { CameraController, ZoomGesture } from '../platform/camera';
import { hapticSelection } from '../ui/haptics';
import { useReduceMotion } from '../ui/useReduceMotion';
import { useStableHandlers } from '../ui/useStableHandlers';
import { clampZoom, roundZoom, selectedStop, stopArrived, type ZoomStops, zoomRamp } from './lensZoom';

interface Options {
  lens: ZoomStops;
  controller: CameraController | null;
  zoomGesture: ZoomGesture | null;
}

/** Ignores failures: the user sees in the picture that the zoom has not changed. */
const settled = (command: Promise<unknown>) => command.catch(() => {});

/** The zoom that the pill shows, changed by taps and pinches. Starts at 1×: remount the pill if the camera changes. */
export function useLensZoom({ lens, controller, zoomGesture }: Options) {
  const { base, stops } = lens;
  const reducesMotion = useReduceMotion();
  const [shown, setShown] = useState(1);
  const last = useRef(1);
  /** True while the camera is still zooming to a tapped stop. */
  const ramping = useRef(false);
  const taps = useRef(0);

  const show = (zoom: number, isPinched: boolean) => {
    const rounded = roundZoom(zoom);
    if (rounded === last.current) return;
    if (isPinched && stopArrived(last.current, rounded, stops)) hapticSelection();
    last.current = rounded;
    setShown(rounded);
  };

  const handlers = useStableHandlers({
    onPinch: (raw: number) => {
      if (ramping.current) {
        ramping.current = false;
        if (controller) void settled(controller.cancelZoomAnimation());
      }
      show(raw / base, true);
    },
  });
  useEffect(() => {
    const pinches = zoomGesture?.onZoom(handlers.onPinch);
    return () => pinches?.remove();
  }, [zoomGesture, handlers]);

  const moveTo = (camera: CameraController, raw: number) => {
    const from = camera.zoom;
    const target = clampZoom(raw, camera.minZoom, camera.maxZoom);
    const tap = ++taps.current;
    ramping.current = !reducesMotion;
    const moving = reducesMotion
      ? camera.setZoom(target)
      : camera.animateZoom(target, zoomRamp('android', from, target));
    void settled(moving).then(() => {
      if (tap === taps.current) ramping.current = false;
    });
  };
  const pick = (index: number) => {
    hapticSelection();
    const stop = stops[index];
    if (!controller || !stop) return;
    try {
      moveTo(controller, stop.raw);
    } catch {
      // The camera has been closed, and the pill is about to disappear with it.
      return;
    }
    show(stop.display, false);
  };
  return { shown, selected: selectedStop(stops, shown), pick };
}
