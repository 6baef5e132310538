import type { Examples } from '@/core/registry';

const ofCheque = { row: 'bcs_ceksenet', props: (cheque: object) => ({ parameters: { dataScreen: cheque } }) };

export const examples: Examples = {
  Bcs2010: ofCheque,
  Bcs2010Functional: ofCheque,
};
