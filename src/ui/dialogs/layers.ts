import { type ReactNode, useSyncExternalStore } from 'react';

/** What stands above the screens: dialogs and sheets, drawn by DialogHost in this order. */
export interface Layer {
  id: number;
  title: string;
  draw: () => ReactNode;
  /** The back key, Escape, or a tap beside a sheet: "leave it", never a confirmation. */
  leave: () => void;
  /** A question waits until the question before it is answered; content that holds fields may open more on top. */
  question: boolean;
  /** A sheet at the lower edge, near the thumb. */
  low?: boolean;
  /** A tap beside it leaves it; for sheets whose choice is made again in a moment. */
  tapBeside?: boolean;
}

let open: readonly Layer[] = [];
let waiting: readonly Layer[] = [];
let lastId = 0;
const listeners = new Set<() => void>();

function set(nextOpen: readonly Layer[], nextWaiting: readonly Layer[]) {
  open = nextOpen;
  waiting = nextWaiting;
  while (waiting.length && !open.at(-1)?.question) {
    open = [...open, waiting[0]!];
    waiting = waiting.slice(1);
  }
  for (const listener of listeners) listener();
}

const subscribe = (listener: () => void) => {
  listeners.add(listener);
  return () => void listeners.delete(listener);
};

export const layers = {
  add(layer: Omit<Layer, 'id'>): number {
    const id = ++lastId;
    set(open, [...waiting, { ...layer, id }]);
    return id;
  },
  change(id: number, part: Partial<Layer>): void {
    const changed = (layer: Layer) => (layer.id === id ? { ...layer, ...part } : layer);
    set(open.map(changed), waiting.map(changed));
  },
  remove(id: number): void {
    const others = (layer: Layer) => layer.id !== id;
    if (!open.every(others) || !waiting.every(others)) set(open.filter(others), waiting.filter(others));
  },
  leaveAll(): void {
    for (const layer of [...waiting, ...open]) layer.leave();
  },
  leaveTop(): boolean {
    const top = open.at(-1);
    top?.leave();
    return !!top;
  },
};

export const useLayers = (): readonly Layer[] =>
  useSyncExternalStore(
    subscribe,
    () => open,
    () => open,
  );
