import { useMemo } from 'react';
import { useWindowDimensions } from 'react-native';
import { linesOf, TextPages } from '../output/TextPages';

/** The report beside its printer's settings, small enough to be seen whole. */
export function Preview({ text }: { text: string }) {
  const { width, height } = useWindowDimensions();
  const lines = useMemo(() => linesOf(text), [text]);
  return <TextPages lines={lines} size={Math.max(width, height) / 150} />;
}
