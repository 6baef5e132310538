import type { ReactNode } from 'react';
import { Platform } from 'react-native';
import { Observable, useObservable } from '@/core/observable';
import { isTyping } from '../fields/editing';

/** What stands above the screens: dialogs and sheets, drawn by DialogHost in this order. */
export interface Layer {
  id: number;
  title: string;
  render: () => ReactNode;
  /** The back key, Escape, or a tap beside a sheet: "leave it", never a confirmation. */
  leave: () => void;
  /** A question waits until the question before it is answered; content that holds fields may open more on top. */
  isQuestion: boolean;
  /** It is about what was typed into the question that stands there, which can't be answered before. */
  opensOverQuestion?: boolean;
  /** A sheet at the lower edge, near the thumb. */
  isSheet?: boolean;
  /** A tap beside it leaves it; for sheets whose choice is made again in a moment. */
  closesOnOutsideTap?: boolean;
}

const openLayers = new Observable<readonly Layer[]>([]);
let waitingLayers: readonly Layer[] = [];
let lastId = 0;

let retryTimer: ReturnType<typeof setTimeout> | undefined;

function showLayers(nextOpen: readonly Layer[], nextWaiting: readonly Layer[]) {
  const shown = [...nextOpen];
  waitingLayers = nextWaiting;
  clearTimeout(retryTimer);
  // In a browser it takes the focus, and the rest of a number that is being typed with it.
  const mustWait = Platform.OS === 'web' && isTyping();
  if (mustWait && waitingLayers.length)
    retryTimer = setTimeout(() => showLayers(openLayers.get(), waitingLayers), 100);
  while (
    !mustWait &&
    waitingLayers.length &&
    (waitingLayers[0]!.opensOverQuestion || !shown.at(-1)?.isQuestion)
  ) {
    shown.push(waitingLayers[0]!);
    waitingLayers = waitingLayers.slice(1);
  }
  openLayers.set(shown);
}

export const layers = {
  add(layer: Omit<Layer, 'id'>): number {
    const id = ++lastId;
    const added = { ...layer, id };
    showLayers(
      openLayers.get(),
      layer.opensOverQuestion ? [added, ...waitingLayers] : [...waitingLayers, added],
    );
    return id;
  },
  update(id: number, changes: Partial<Layer>): void {
    const withChanges = (layer: Layer) => (layer.id === id ? { ...layer, ...changes } : layer);
    showLayers(openLayers.get().map(withChanges), waitingLayers.map(withChanges));
  },
  remove(id: number): void {
    const isOther = (layer: Layer) => layer.id !== id;
    if (!openLayers.get().every(isOther) || !waitingLayers.every(isOther))
      showLayers(openLayers.get().filter(isOther), waitingLayers.filter(isOther));
  },
  isOpen: (): boolean => openLayers.get().length > 0,
  leaveAll(): void {
    for (const layer of [...waitingLayers, ...openLayers.get()]) layer.leave();
  },
  leaveTop(): boolean {
    const top = openLayers.get().at(-1);
    top?.leave();
    return !!top;
  },
};

export const useOpenLayers = (): readonly Layer[] => useObservable(openLayers);
