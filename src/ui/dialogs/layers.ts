import type { ReactNode } from 'react';
import { Platform } from 'react-native';
import { Observable, useObservable } from '@/core/observable';
import { isTyping } from '../fields/editing';

/** What stands above the screens: dialogs and sheets, drawn by DialogHost in this order. */
export interface Layer {
  id: number;
  title: string;
  draw: () => ReactNode;
  /** The back key, Escape, or a tap beside a sheet: "leave it", never a confirmation. */
  leave: () => void;
  /** A question waits until the question before it is answered; content that holds fields may open more on top. */
  question: boolean;
  /** It is about what was typed into the question that stands there, which can't be answered before. */
  above?: boolean;
  /** A sheet at the lower edge, near the thumb. */
  low?: boolean;
  /** A tap beside it leaves it; for sheets whose choice is made again in a moment. */
  tapBeside?: boolean;
}

const open = new Observable<readonly Layer[]>([]);
let waiting: readonly Layer[] = [];
let lastId = 0;

let later: ReturnType<typeof setTimeout> | undefined;

function set(nextOpen: readonly Layer[], nextWaiting: readonly Layer[]) {
  const shown = [...nextOpen];
  waiting = nextWaiting;
  clearTimeout(later);
  // In a browser it takes the focus, and the rest of a number that is being typed with it.
  const mustWait = Platform.OS === 'web' && isTyping();
  if (mustWait && waiting.length) later = setTimeout(() => set(open.get(), waiting), 100);
  while (!mustWait && waiting.length && (waiting[0]!.above || !shown.at(-1)?.question)) {
    shown.push(waiting[0]!);
    waiting = waiting.slice(1);
  }
  open.set(shown);
}

export const layers = {
  add(layer: Omit<Layer, 'id'>): number {
    const id = ++lastId;
    const added = { ...layer, id };
    set(open.get(), layer.above ? [added, ...waiting] : [...waiting, added]);
    return id;
  },
  change(id: number, part: Partial<Layer>): void {
    const changed = (layer: Layer) => (layer.id === id ? { ...layer, ...part } : layer);
    set(open.get().map(changed), waiting.map(changed));
  },
  remove(id: number): void {
    const others = (layer: Layer) => layer.id !== id;
    if (!open.get().every(others) || !waiting.every(others))
      set(open.get().filter(others), waiting.filter(others));
  },
  isOpen: (): boolean => open.get().length > 0,
  leaveAll(): void {
    for (const layer of [...waiting, ...open.get()]) layer.leave();
  },
  leaveTop(): boolean {
    const top = open.get().at(-1);
    top?.leave();
    return !!top;
  },
};

export const useLayers = (): readonly Layer[] => useObservable(open);
