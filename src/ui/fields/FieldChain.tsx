import { createContext, type ReactNode, useContext, useEffect, useRef, useState } from 'react';

type Links = Map<string, { order: number; focus: () => void }>;
const Chain = createContext<Links | undefined>(undefined);

/** Around the fields of a form: the return key goes to the text with the next `order`. */
export function FieldChain({ children }: { children: ReactNode }) {
  const [links] = useState<Links>(() => new Map());
  return <Chain.Provider value={links}>{children}</Chain.Provider>;
}

/** Gives what leads to the next text. False: this is the last one. */
export function useChain(
  order: number | undefined,
  id: string,
  focus: () => void,
): (() => boolean) | undefined {
  const links = useContext(Chain);
  const latest = useRef(focus);
  useEffect(() => {
    latest.current = focus;
  });
  useEffect(() => {
    if (!links || order === undefined) return;
    links.set(id, { order, focus: () => latest.current() });
    return () => void links.delete(id);
  }, [links, order, id]);
  if (!links || order === undefined) return undefined;
  return () => {
    const later = [...links.values()].filter(link => link.order > order).sort((a, b) => a.order - b.order);
    later[0]?.focus();
    return later.length > 0;
  };
}
