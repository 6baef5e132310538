import { createContext, type ReactNode, useContext, useEffect, useRef, useState } from 'react';

type ChainedFields = Map<string, { order: number; focus: () => void }>;
const Chain = createContext<ChainedFields | undefined>(undefined);

/** Makes the return key go from each input inside to the one with the next `order`. */
export function FieldChain({ children }: { children: ReactNode }) {
  const [fields] = useState<ChainedFields>(() => new Map());
  return <Chain.Provider value={fields}>{children}</Chain.Provider>;
}

/**
 * Adds an input to the surrounding `FieldChain`, where `focus` focuses it. Returns a function that focuses the input
 * with the next higher `order` and gives true, or false if there is none. Returns undefined without an `order` or a
 * `FieldChain`.
 */
export function useNextField(
  order: number | undefined,
  id: string,
  focus: () => void,
): (() => boolean) | undefined {
  const fields = useContext(Chain);
  const latestFocus = useRef(focus);
  useEffect(() => {
    latestFocus.current = focus;
  });
  useEffect(() => {
    if (!fields || order === undefined) return;
    fields.set(id, { order, focus: () => latestFocus.current() });
    return () => void fields.delete(id);
  }, [fields, order, id]);
  if (!fields || order === undefined) return undefined;
  return () => {
    const later = [...fields.values()].filter(field => field.order > order).sort((a, b) => a.order - b.order);
    later[0]?.focus();
    return later.length > 0;
  };
}
