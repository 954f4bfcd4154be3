import { createContext, type ReactNode, useContext, useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { Image, type ImageSourcePropType } from 'react-native';
import { device } from '../platform/device';
import { TolvoToast } from './TolvoToast';
import { _setActiveToastRef, type ToastOperations } from './toast';
import { createToastQueue, TOAST_DURATION_MS, type ToastSettings } from './toastQueue';
import { Unhurried } from './Unhurried';
import { useReduceMotion } from './useReduceMotion';

export interface ToastPalette {
  surface: string;
  ink: string;
  mutedInk: string;
  brand: string;
  danger: string;
  accentInk: string;
}

interface ToastProviderProps extends ToastSettings {
  children: ReactNode;
  /** Height of the daily summary card. */
  cardHeight: number;
  palette: ToastPalette;
  hapticsEnabled?: boolean;
}

const ToastContext = createContext<ToastOperations | null>(null);

/** @offered Returns the functions that show toasts. Unlike `toast`, it throws when no provider is mounted. */
export function useToast(): ToastOperations {
  const operations = useContext(ToastContext);
  if (!operations) throw new Error('useToast must be used within a <ToastProvider>');
  return operations;
}

function announce(text: string): void {
  try {
    device().accessibility.announce(text);
  } catch {
    // The toast is shown even if it cannot be announced to screen readers.
  }
}

function uriOf(source: ImageSourcePropType | undefined): string {
  if (!source) return '';
  if (typeof source === 'string') return source;
  try {
    const resolved = typeof source === 'number' ? Image.resolveAssetSource(source) : source;
    return ('uri' in resolved && resolved.uri) || '';
  } catch {
    // If the picture cannot be found, the toast is shown without it.
    return '';
  }
}

/** Holds the app's toasts and draws the current one above everything else. Mounted once, around all screens. */
export function ToastProvider({
  children,
  cardHeight,
  palette,
  hapticsEnabled = true,
  defaultConfig,
  maxQueue,
}: ToastProviderProps) {
  const settings = useRef<ToastSettings>({});
  useEffect(() => {
    settings.current = { defaultConfig, maxQueue };
  }, [defaultConfig, maxQueue]);

  const [queue] = useState(() => createToastQueue(() => settings.current, announce));
  useEffect(() => {
    _setActiveToastRef(queue.operations);
    return () => {
      _setActiveToastRef(null);
      queue.stop();
    };
  }, [queue]);

  const { record, visible, revision, hasFocus } = useSyncExternalStore(queue.subscribe, queue.shown);
  const reduceMotion = useReduceMotion();
  const summary = record?.kind === 'card' ? record.summary : undefined;

  return (
    <ToastContext.Provider value={queue.operations}>
      {/* First in the reading order of screen readers, since a toast is soon gone. */}
      <Unhurried seen={visible}>
        <TolvoToast
          visible={visible}
          revision={revision}
          kind={record?.kind ?? 'toast'}
          cardHeight={cardHeight}
          heroDay={summary?.heroDay ?? ''}
          heroWeekday={summary?.heroWeekday ?? ''}
          heroMonth={summary?.heroMonth ?? ''}
          carriedCount={summary?.carriedCount ?? 0}
          newCount={summary?.newCount ?? 0}
          reduceMotion={reduceMotion}
          hapticsEnabled={hapticsEnabled}
          icon={record?.icon ?? ''}
          iconUri={uriOf(record?.iconSource)}
          title={record?.title ?? ''}
          message={record?.message ?? ''}
          duration={record?.duration ?? TOAST_DURATION_MS}
          autoDismiss={!hasFocus && (record?.autoDismiss ?? true)}
          enableSwipeDismiss={record?.enableSwipeDismiss ?? true}
          accentColor={summary ? palette.accentInk : record?.accentColor}
          surfaceColor={palette.surface}
          inkColor={palette.ink}
          mutedInkColor={palette.mutedInk}
          brandColor={palette.brand}
          dangerColor={palette.danger}
          actionLabel={record?.action?.label ?? ''}
          isAwaited={record?.isAwaited ?? false}
          onToastDismiss={queue.dismissed}
          onToastPress={queue.pressed}
          onToastActionPress={queue.actionPressed}
          onToastFocusChange={queue.focusChanged}
        />
      </Unhurried>
      {children}
    </ToastContext.Provider>
  );
}
