/*
 * Names the example row for the cheque movement screens, passed as `parameters.dataScreen`.
 */
import type { ScreenExamples } from '@/core/screenRegistry';

const withCheque = {
  row: 'bcs_ceksenet',
  props: (cheque: object) => ({ parameters: { dataScreen: cheque } }),
};

export const examples: ScreenExamples = {
  Bcs2010: withCheque,
  Bcs2010Functional: withCheque,
};
