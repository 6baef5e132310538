import type { ReactNode } from 'react';
import { Platform } from 'react-native';
import { Observable, useObservable } from '@/core/observable';
import { isTyping } from '../fields/editing';

/** A dialog or sheet above the screens. DialogHost draws them. */
export interface Layer {
  id: number;
  title: string;
  render: () => ReactNode;
  /** Closes it without an answer. Called for the back key, Escape and taps outside. */
  leave: () => void;
  /** Later dialogs wait until this one is closed. */
  isQuestion: boolean;
  /** Opens at once, also above a question, because that can't be answered before. */
  opensOverQuestion?: boolean;
  /** Stands at the lower edge, near the thumb. */
  isSheet?: boolean;
  /** A tap beside it closes it without an answer, unless its content calls `useOutsideTap`. */
  closesOnOutsideTap?: boolean;
}

const openLayers = new Observable<readonly Layer[]>([]);
let waitingLayers: readonly Layer[] = [];
let lastId = 0;

let retryTimer: ReturnType<typeof setTimeout> | undefined;

/**
 * Sets which dialogs are open and which wait, and opens those that needn't wait any more. While a question is in front,
 * all wait except those with `opensOverQuestion`. In a browser all wait while the user is typing, because a dialog
 * takes the focus; this is tried again by itself every 0.1 s.
 */
function showLayers(nextOpen: readonly Layer[], nextWaiting: readonly Layer[]): void {
  const shown = [...nextOpen];
  waitingLayers = nextWaiting;
  clearTimeout(retryTimer);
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
  /** Opens a layer, or lets it wait until an open question is closed. Returns its id. */
  add(layer: Omit<Layer, 'id'>): number {
    const id = ++lastId;
    const added = { ...layer, id };
    showLayers(
      openLayers.get(),
      layer.opensOverQuestion ? [added, ...waitingLayers] : [...waitingLayers, added],
    );
    return id;
  },
  /** Changes a layer, whether it is open or waiting. */
  update(id: number, changes: Partial<Layer>): void {
    const withChanges = (layer: Layer) => (layer.id === id ? { ...layer, ...changes } : layer);
    showLayers(openLayers.get().map(withChanges), waitingLayers.map(withChanges));
  },
  /** Takes a layer away, whether it is open or waiting, without calling its `leave`. */
  remove(id: number): void {
    const isOther = (layer: Layer) => layer.id !== id;
    if (!openLayers.get().every(isOther) || !waitingLayers.every(isOther))
      showLayers(openLayers.get().filter(isOther), waitingLayers.filter(isOther));
  },
  isOpen: (): boolean => openLayers.get().length > 0,
  /** Calls `leave` of all layers, also of the waiting ones. */
  leaveAll(): void {
    for (const layer of [...waitingLayers, ...openLayers.get()]) layer.leave();
  },
  /** Calls `leave` of the front layer. Returns false if none is open. */
  leaveTop(): boolean {
    const top = openLayers.get().at(-1);
    top?.leave();
    return !!top;
  },
};

/** Returns the open layers, the front one last. */
export const useOpenLayers = (): readonly Layer[] => useObservable(openLayers);
