/*
 * Ties stock screens to a product row to open them with, wrapped as `parameters.dataScreen`, where
 * `productOf` in the lists reads it.
 */
import type { ScreenExamples } from '@/core/screenRegistry';

const ofStock = (card: object) => ({ parameters: { dataScreen: card } });

export const examples: ScreenExamples = {
  Scf2110: { row: 'scf_stokkart', props: ofStock },
  Scf2130: { row: 'scf_stokkart', props: ofStock },
  Scf2170: {
    row: 'scf_stokkart',
    where: card => Number(card.ozelliksayisi) > 0,
    props: ofStock,
  },
  Scf2320: { row: 'scf_stokkart', props: ofStock },
};
