import type { ScreenExamples } from '@/core/screenRegistry';

export const examples: ScreenExamples = {
  Muh1010: { row: 'muh_hesapkarti', props: account => ({ parameters: { dataScreen: account } }) },
  Muh1010Functional: { row: 'muh_hesapkarti', props: account => ({ defaultParams: account._key }) },
  Muh1110: { row: 'muh_masrafmerkezi', props: centre => ({ parameters: { dataScreen: centre } }) },
};
