import type { Examples } from '@/core/registry';

const atGate = ['1', '0', '2', 'GİRİŞ'];

export const examples: Examples = {
  Ure3100: { shows: 'OPERATOR KODU' },
  Ure3100Functional: { shows: 'OPERATOR KODU' },
  Ure3101IsEmriKalemleri: { from: 'Ure3100', steps: [...atGate, /IE-003/, 'Kalemler', 'Kalem 1'] },
  Ure3101OperatorHareketleri: {
    from: 'Ure3100',
    steps: [...atGate, /IE-003/, 'Operatör Hareketleri', /Hareket/],
  },
  Ure3111: { from: 'Ure3100', steps: [...atGate, /IE-003/, 'Mamül Üretimi'] },
  Ure3201: {
    row: 'ure_is_emri',
    where: work => work.durum === '2',
    props: ({ _key }) => ({ _key, turu: 'ISEMRI', title: 'Tamamlama Ekranı' }),
    shows: 'Emir Kodu',
  },
  Ure3201KalemiDetay: {
    props: { mod: 'Modify', data: {}, parameters: { kalemturu: '1', turu: 'ISEMRI' } },
    shows: 'Stok Kodu',
  },
  Ure3111Dynamic: {
    row: 'ure_is_emri_operator_hareket',
    props: data => ({ data, mod: 'View', title: 'Operatör Hareketleri' }),
  },
};
