import { useMemo } from 'react';
import { useWindowDimensions } from 'react-native';
import { splitIntoLines, TextPages } from '@/reports/viewers/TextPages';

/** Shows a report beside a printer's settings, in small letters. */
export function Preview({ text }: { text: string }) {
  const { width, height } = useWindowDimensions();
  const lines = useMemo(() => splitIntoLines(text), [text]);
  return <TextPages lines={lines} size={Math.max(width, height) / 150} />;
}
