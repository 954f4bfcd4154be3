import { type ReactNode, useId, useLayoutEffect, useSyncExternalStore } from 'react';
import { StyleSheet, View } from 'react-native';

type Layer = ReadonlyMap<string, ReactNode>;

const EMPTY: Layer = new Map();
const layers = new Map<string, Layer>();
const listeners = new Set<() => void>();

function changeLayer(host: string, change: (layer: Map<string, ReactNode>) => void): void {
  const layer = new Map(layers.get(host));
  change(layer);
  layers.set(host, layer);
  for (const listener of listeners) listener();
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Renders its children in the `PortalHost` of that name. They get the contexts around the host, not those here. */
export function Portal({ host, children }: { host: string; children: ReactNode }) {
  const key = useId();
  useLayoutEffect(() => changeLayer(host, (layer) => layer.set(key, children)), [host, key, children]);
  useLayoutEffect(() => () => changeLayer(host, (layer) => layer.delete(key)), [host, key]);
  return null;
}

/** Fills its parent, and lets touches through wherever nothing is drawn. */
export function PortalHost({ name }: { name: string }) {
  const layer = useSyncExternalStore(subscribe, () => layers.get(name) ?? EMPTY);
  return (
    <View style={StyleSheet.absoluteFill} pointerEvents="box-none">
      {[...layer].map(([key, content]) => (
        <View key={key} style={StyleSheet.absoluteFill} pointerEvents="box-none">
          {content}
        </View>
      ))}
    </View>
  );
}
