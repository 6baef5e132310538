/*
 * Tells, by screen code, how to reach an example of each screen and which text it shows. Some are
 * reached from another screen by `steps`, taken in order; others open directly with `props`. Where
 * `row` names a table, `props` is a function that builds them from a row.
 */
import type { ScreenExamples } from '@/core/screenRegistry';

/**
 * Spread at the start of `steps` by the examples that begin at Ure3100, before they pick /IE-003/.
 */
const atGate = ['1', '0', '2', 'GİRİŞ'];

const cheese = {
  _key_scf_stokkart: '1',
  stokkodu: 'OZL-LOT',
  stokaciklama: 'Beyaz Peynir',
  miktar_plan: '20',
  anamiktar_plan: '20',
  anamiktar_gercek: '0',
  _key_muh_masrafmerkezi: 0,
  takip: 'L',
  ozelalanf: '',
};
/**
 * Three screens share this object. `shows` repeats `stokaciklama` of `cheese`, so change both
 * together.
 */
const ofKind = { props: { parameters: { kalemInfo: cheese } }, shows: 'Beyaz Peynir' };

export const examples: ScreenExamples = {
  Ure1401Kalemler: { from: 'Ure1400', steps: [/RC-001/, 'Kalemler', 'Kalem 1'] },
  Ure1401FormulBilgi: { props: { title: 'Formül Bilgi Ekranı' }, shows: 'Üretim Emir Miktarı' },
  Ure3001IsEmirleri: { from: 'Ure3000', steps: [/UE-001/, 'İş Emirleri', 'İş Emri 1'] },
  Ure3001BagliSiparisler: { from: 'Ure3000', steps: [/UE-001/, 'Bağlı Siparişler', 'Bağlı Sipariş 1'] },
  Ure3100: { shows: 'OPERATÖR KODU' },
  Ure3100Functional: { shows: 'OPERATÖR KODU' },
  Ure3101IsEmriKalemleri: { from: 'Ure3100', steps: [...atGate, /IE-003/, 'Kalemler', 'Kalem 1'] },
  Ure3101OperatorHareketleri: {
    from: 'Ure3100',
    steps: [...atGate, /IE-003/, 'Operatör Hareketleri', 'Operatör Hareketi 1'],
  },
  Ure3111: { from: 'Ure3100', steps: [...atGate, /IE-003/, 'Mamül Üretimi'] },
  Ure3201: {
    row: 'ure_is_emri',
    // `durum` is compared as text: a number 2 wouldn't match.
    where: work => work.durum === '2',
    props: ({ _key }) => ({ _key, turu: 'ISEMRI', title: 'Tamamlama Ekranı' }),
    shows: 'İş Emri Kodu',
  },
  Ure3201KalemiDetay: {
    props: { mod: 'Modify', data: {}, parameters: { kalemturu: '1', turu: 'ISEMRI' } },
  },
  Ure3201UretilenKalemi: ofKind,
  Ure3201SarfKalemi: ofKind,
  Ure3201FireKalemi: ofKind,
  Ure3111Dynamic: {
    row: 'ure_is_emri_operator_hareket',
    // This screen gets the whole row as `data`, not just its key.
    props: data => ({ data, mod: 'View', title: 'Operatör Hareketleri' }),
  },
};
