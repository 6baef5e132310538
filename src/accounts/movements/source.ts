import { hasKey, type Key } from '@/core/keys';
import type { RecordForm, Row } from '@/framework/list/types';

/** A form that shows where a movement comes from, and the rights to open and to change it. */
export interface Source extends RecordForm {
  module: string;
  rights: [view: string, change?: string];
}

const firstKey = (...keys: unknown[]): Key | undefined => keys.find(hasKey) as Key | undefined;
const withKey = (row: Row, ...names: string[]): Row => ({
  ...row,
  _key: firstKey(...names.map(name => row[name])) ?? row._key,
});

const document = (title: string, sifType: string, list: string, key: string): Source => ({
  screen: 'Scf2201',
  title,
  module: 'scf',
  rights: [`scf.${list}.01`, `scf.${list}.03`],
  parameters: row => ({
    sifTur: row?.turu,
    sifType,
    ...(sifType === 'FAT' && { isKasaFisi: row?.kasa === 'K' }),
  }),
  data: row => withKey(row, key, '_key_fiskalemi'),
});

const CHEQUES: Record<string, [title: string, kalemturu: string]> = {
  CG: ['Çek Giriş', 'CEK_MST'],
  CC_CH: ['Çek Çıkış - Cari Hesaba', 'CEK_KND'],
  SG: ['Senet Giriş', 'SNT_MST'],
  SC_CH: ['Senet Çıkış - Cari Hesaba', 'SNT_KND'],
};

const slip = (screen: string, title: string, right: string, parameter = 'fisTur'): Source => ({
  screen,
  title,
  module: screen.slice(0, 3).toLowerCase(),
  rights: [`${right}.01`],
  parameters: row => ({ [parameter]: row?.turu }),
});

export const sources = {
  FATURA: document('Fatura', 'FAT', 'scf2220', '_key_scf_fatura'),
  IRSALIYE: document('İrsaliye', 'IRS', 'scf2210', '_key_scf_irsaliye'),
  SIPARIS: document('Sipariş', 'SIP', 'scf2200', '_key_scf_siparis'),
  TEKLIF: document('Teklif', 'TEK', 'scf2500', '_key_scf_teklif'),
  CARIFIS: {
    ...slip('Scf1301', 'Cari Hesap Fişi Bilgileri', 'scf.scf1300'),
    data: row => withKey(row, '_key_carihesap_fisi'),
  },
  BANKA: slip('Bcs1101', 'Banka Fişi Bilgileri', 'bcs.bcs1100'),
  KASA: {
    ...slip('Scf3101', 'Kasa Fişi', 'scf.scf3100', 'fisTuru'),
    rights: ['scf.scf3100.01', 'scf.scf3100.03'],
  },
  DOVIZ: {
    screen: 'Scf3201',
    title: 'Döviz İşlemi',
    module: 'scf',
    rights: ['scf.scf3200.01', 'scf.scf3200.03'],
    data: row => withKey(row, '_key_kaynak1', '_key_kaynak2'),
  },
  GOREVLER: {
    screen: 'Gts1001',
    title: 'Görev Tanımı',
    module: 'gts',
    rights: ['gts.gts1000.01', 'gts.gts1000.03'],
  },
  GORUSME_NOTLARI: {
    screen: 'Gts2001',
    title: 'Görüşme Notları',
    module: 'gts',
    rights: ['gts.gts2000.01', 'gts.gts2000.03'],
  },
} satisfies Record<string, Source>;

/** The form behind a movement; none for a bulk cash operation and for kinds that have no form. */
export function sourceOf(row: Row): Source | undefined {
  if (['FATURA', 'IRSALIYE', 'SIPARIS', 'CARIFIS', 'BANKA'].includes(row.tip))
    return sources[row.tip as keyof typeof sources];
  if (row.tip === 'CEK-SENET') {
    const [title, kalemturu] = CHEQUES[row.turu] ?? ['', ''];
    return {
      ...slip('Bcs2101', title, 'bcs.bcs2100'),
      parameters: () => ({ turu: row.turu, kalemturu }),
    };
  }
  if (hasKey(row._key_kaynak1) && hasKey(row._key_kaynak2)) return sources.DOVIZ;
  if (row.tip !== 'KASAISLEM') return undefined;
  if (hasKey(row._key_scf_fatura)) return sources.FATURA;
  return hasKey(row._key_scf_kasaislemleri_toplu) ? undefined : sources.KASA;
}
