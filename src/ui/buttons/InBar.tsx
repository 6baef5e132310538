import { type ReactNode, useContext, useEffect } from 'react';
import { ScreenIdContext, useFrontScreenId } from '@/core/navigation';
import { Observable, useObservable } from '@/core/observable';

const contents = new Observable<ReadonlyMap<string | undefined, ReactNode>>(new Map());

function put(id: string | undefined, content?: ReactNode): void {
  const next = new Map(contents.get());
  if (content === undefined) next.delete(id);
  else next.set(id, content);
  contents.set(next);
}

/** A screen's main button in the bar below all screens: always at hand there, and it hides no row. */
export function InBar({ children }: { children: ReactNode }) {
  const id = useContext(ScreenIdContext);
  useEffect(() => put(id, children), [id, children]);
  useEffect(() => () => put(id), [id]);
  return null;
}

/** For the bar: what the screen in front has put there. */
export function useBarContent(): ReactNode {
  const front = useFrontScreenId();
  return useObservable(contents, all => all.get(front));
}
