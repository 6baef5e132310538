/*
 * Maps the screen `Sis2100` to the text 'Favoriler' as its example.
 */
import type { ScreenExamples } from '@/core/screenRegistry';

export const examples: ScreenExamples = {
  Sis2100: { shows: 'Favoriler' },
};
