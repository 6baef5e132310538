/*
 * Turns a table of report codes, titles and optional rights into the list actions that the
 * reservation list takes as its reports. Every entry shares one parameter builder, so each report
 * is handed the key and number of a stay, nested under `rezno`.
 */
import type { ReservationRow } from '@/core/records/hotel';
import { reportAction } from '@/framework/list/standardActions';

/** Returns the stay as a parameter for reports. */
export const stayParameter = ({ _key, rezno }: Pick<ReservationRow, '_key' | 'rezno'>) => ({
  rezno: { _key, rezno },
});
/**
 * Stands in through the destructuring default when an entry has no third element: 'ote1001a' gets
 * this right, while 'ote1010a' keeps its own 'ote.ote1200.00'. An empty string would not trigger
 * the default.
 */
const RESERVATIONS_RIGHT = 'ote.ote1000.00';

/** Reports about reservations and stays. Those about money need the right to it. */
export const reports = (
  [
    ['ote1001a', 'Konaklama Belgesi'],
    ['ote1010a', 'Konaklama Ekstresi', 'ote.ote1200.00'],
    ['ote9000a', 'Günlük Giriş Listesi'],
    ['ote9000b', 'Günlük Çıkış Listesi'],
    ['ote9001a', 'Günlük Pansiyon Listesi'],
    ['ote1600a', 'Oda Değişim Listesi'],
    ['ote3000a', 'Günlük Oda Listesi'],
    ['ote9008a', 'Maliye Listesi'],
    ['ote1800a', 'Polis Listesi'],
    ['scf3010b', 'Kasa Raporu(Dövizli)', 'scf.scf3000.00'],
    ['ote9100a', 'Günlük Gelir Gider Raporu', 'ote.ote1200.00'],
    ['ote1200a', 'Folyo İşlemleri Listesi', 'ote.ote1200.00'],
    ['ote9006a', 'Müşteri Bakiye Kontrol Raporu', 'ote.ote1200.00'],
    ['ote1070a', 'Depozito Raporu', 'ote.ote1070.00'],
    ['ote1000a', 'Rezervasyon Listesi'],
    ['ote1000b', 'Konaklayan Listesi'],
    ['ote1000c', 'Ayrılan Listesi'],
    ['ote1000d', 'İptal Listesi'],
  ] as [code: string, title: string, right?: string][]
).map(([code, title, right = RESERVATIONS_RIGHT]) =>
  reportAction<ReservationRow>(code, title, stayParameter, right),
);
