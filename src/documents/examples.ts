/*
 * Gives, by screen name, sample props, the steps that lead there from another screen, or a table
 * row to open it with.
 */
import type { ScreenExamples } from '@/core/screenRegistry';

export const examples: ScreenExamples = {
  Scf2201: { props: { parameters: { sifTur: '3', sifType: 'FAT', isKasaFisi: false } } },
  Scf2201TopluKalemEkle: { from: 'Scf2201', steps: ['Kalemler', 'Diğer', 'Toplu Barkod'] },
  Scf2201Altlar: { from: 'Scf2201', steps: ['İndirim ve Masraflar', 'YENİ EKLE'] },
  Scf2201Kalemler: {
    from: 'Scf2201',
    steps: ['Kalemler', { type: '2000042000011', into: 'barkod-input' }, /^1\. /],
  },
  Scf2300Varyant: {
    row: 'scf_stokkart',
    // A card whose count is 0 doesn't qualify.
    where: card => card.ozelliksayisi > 0,
    props: card => ({ rowKey: card._key }),
  },
};
