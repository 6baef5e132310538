/*
 * Tells how to bring up each report screen as an example: either directly with props, or by
 * following steps from another screen's example. Where `shows` is given, it is a text to be found
 * on the screen.
 */
import type { ScreenExamples } from '@/core/screenRegistry';

const text = 'Cari Hesap Ekstresi';
const account = { parameters: { report_code: 'scf1110a' }, title: text };

export const examples: ScreenExamples = {
  Rpr1300: { props: { pageTitle: 'Satış Faturası' }, shows: 'Satış Faturası' },
  Rpr1301: { props: { text }, shows: text },
  Rpr1303: { props: { _params: { report: '', mime: 'pdf', name: text } } },
  Rpr1304: { props: { filePath: '/files/Ekstre.pdf' }, shows: 'Yazdır' },
  Rpr1305: { props: { content: `<p>${text}</p>`, pageTitle: text }, shows: text },
  Rpr2101: { props: account },
  Rpr2101Filtreler: { from: 'Rpr2101', steps: ['Filtreler', 'YENİ EKLE'] },
  Rpr2101Gruplama: { from: 'Rpr2101', steps: ['Gruplama', 'YENİ EKLE'] },
  Rpr2101Siralama: { from: 'Rpr2101', steps: ['Sıralama', 'YENİ EKLE'] },
};
