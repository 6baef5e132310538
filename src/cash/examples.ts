import type { ScreenExamples } from '@/core/screenRegistry';

export const examples: ScreenExamples = {
  Scf3010: { row: 'scf_kasakart', props: box => ({ parameters: { dataScreen: box } }) },
  // Opened by an invoice that is being saved; alone it has nothing to pay, and says so.
  Scf4200: { shows: 'Tekrar Dene' },
  Scf4210: { row: 'scf_fatura', props: invoice => ({ defaultParam: { _key: invoice._key } }) },
};
