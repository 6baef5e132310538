/*
 * Maps screen codes to ways of opening them with sample data: fixed props, props built from a
 * table row, or another entry's screen plus the steps that lead on from it.
 */
import type { ScreenExamples } from '@/core/screenRegistry';

export const examples: ScreenExamples = {
  Ote1000Cout: {
    row: 'ote_rezervasyonkarti',
    // The transfer screen refuses a target stay with any other durum, as its guest has left.
    where: stay => stay.durum === 'K',
    props: stay => ({ title: 'Check Out', mod: 'Modify', data: stay }),
    shows: 'Toplam Bakiye',
  },
  Ote1000CoutOdeme: { from: 'Ote1000Cout', steps: ['Ödemeler', 'YENİ EKLE'] },
  FilterMenu: { from: 'Ote1900', steps: ['Grafik Parametreleri'], shows: 'Rezervasyon Durumu' },
  Ote1900: { shows: 'Doluluk Grafiği' },
  Ote1050: { shows: '101' },
  Ote1050Detay: { props: { item: { _key: '1', odano: '101', odadurum: 'K' } }, shows: 'Kirli' },
  Ote1200Transfer: {
    props: {
      _key: '1',
      odano: '101',
      hedefFolyo: [['2', '103']],
      programtarihi: '2026-01-01',
      baslangic: '2026-01-01',
    },
    shows: 'Hedef Folyo',
  },
};
