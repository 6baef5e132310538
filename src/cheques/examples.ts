import type { ScreenExamples } from '@/core/screenRegistry';

const ofCheque = { row: 'bcs_ceksenet', props: (cheque: object) => ({ parameters: { dataScreen: cheque } }) };

export const examples: ScreenExamples = {
  Bcs2010: ofCheque,
  Bcs2010Functional: ofCheque,
};
