import type { ScreenExamples } from '@/core/screenRegistry';

export const examples: ScreenExamples = {
  Scf3010: { row: 'scf_kasakart', props: box => ({ parameters: { dataScreen: box } }) },
  // Normally opened when an invoice is saved. Without one it shows a failure.
  Scf4200: { shows: 'Tekrar Dene' },
  Scf4210: { row: 'scf_fatura', props: invoice => ({ defaultParam: { _key: invoice._key } }) },
};
