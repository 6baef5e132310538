import { type ReactNode, useContext, useEffect } from 'react';
import { ScreenIdContext, useFrontScreenId } from '@/core/navigation';
import { Observable, useObservable } from '@/core/observable';

const contentByScreen = new Observable<ReadonlyMap<string | undefined, ReactNode>>(new Map());

/**
 * Puts a screen's content into the bottom bar in place of its earlier one; the bar shows it only while that screen is
 * in front. Without `content` takes it out.
 */
function setContent(screenId: string | undefined, content?: ReactNode): void {
  const next = new Map(contentByScreen.get());
  if (content === undefined) next.delete(screenId);
  else next.set(screenId, content);
  contentByScreen.set(next);
}

/** Shows its children in the bar below all screens while its own screen is in front. Renders nothing in its place. */
export function BottomBarButton({ children }: { children: ReactNode }) {
  const id = useContext(ScreenIdContext);
  useEffect(() => setContent(id, children), [id, children]);
  useEffect(() => () => setContent(id), [id]);
  return null;
}

/** Returns what the screen in front has put into the bottom bar, undefined if nothing. */
export function useBottomBarContent(): ReactNode {
  const front = useFrontScreenId();
  return useObservable(contentByScreen, all => all.get(front));
}
