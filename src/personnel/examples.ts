/*
 * Names the kind of row that two screens take as their example; one also builds its props from
 * that row.
 */
import type { ScreenExamples } from '@/core/screenRegistry';

export const examples: ScreenExamples = {
  Per1031: { row: 'per_kidem_ihbar' },
  Per1070Hakedisler: {
    row: 'per_personel',
    props: person => ({ parameters: { dataScreen: person } }),
  },
};
