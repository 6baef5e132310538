import { type ReactNode, useContext, useEffect } from 'react';
import { ScreenIdContext, useFrontScreenId } from '@/core/navigation';
import { Observable, useObservable } from '@/core/observable';

const contentByScreen = new Observable<ReadonlyMap<string | undefined, ReactNode>>(new Map());

function setContent(screenId: string | undefined, content?: ReactNode): void {
  const next = new Map(contentByScreen.get());
  if (content === undefined) next.delete(screenId);
  else next.set(screenId, content);
  contentByScreen.set(next);
}

/** A screen's main button in the bar below all screens: always at hand there, and it hides no row. */
export function BottomBarButton({ children }: { children: ReactNode }) {
  const id = useContext(ScreenIdContext);
  useEffect(() => setContent(id, children), [id, children]);
  useEffect(() => () => setContent(id), [id]);
  return null;
}

/** For the bar: what the screen in front has put there. */
export function useBottomBarContent(): ReactNode {
  const front = useFrontScreenId();
  return useObservable(contentByScreen, all => all.get(front));
}
