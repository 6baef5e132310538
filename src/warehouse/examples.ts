/*
 * Tells by screen code how to reach an example: from a matching row and its props, or by steps
 * from another screen.
 */
import type { ScreenExamples } from '@/core/screenRegistry';

export const examples: ScreenExamples = {
  Scf2361: {
    row: 'scf_sayimfisi',
    where: slip => String(slip.durum) === '1',
    props: slip => ({ title: 'Depo Sayım Fişi', mod: 'Modify', data: slip }),
  },
  Scf2361KalemDuzenle: { from: 'Scf2361', steps: ['KALEMLER', /Fotokopi Kağıdı A3/, 'Düzenle'] },
  Scf2751Kalemler: { from: 'Scf2750', steps: [/UR000001/, 'Kalemler', 'Kalem 1'] },
};
