import type { ScreenExamples } from '@/core/screenRegistry';

export const examples: ScreenExamples = {
  Dag1100: { shows: 'Güne Başla' },
  Dag1100AdresGuncelle: {
    row: 'scf_carikart_adresleri',
    props: address => ({ mod: 'Modify', parameters: { cariData: address } }),
  },
  Dag1100RotaDetay: {
    row: 'scf_carikart',
    props: account => ({
      rotaCariData: {
        _key_dag_rota: 0,
        _key_scf_carikart: account,
        _key_scf_carikart_adresleri: { _key: 0 },
      },
    }),
    shows: 'Ziyarete Başla',
  },
  Dag1100RotaDisiZiyaret: { shows: 'Ziyaret edilecek cari' },
  Scf1100Adresler: {
    row: 'scf_carikart',
    props: account => ({ cariKey: account._key }),
    shows: 'Mah.',
  },
  Scf1110: {
    row: 'scf_carikart',
    where: account => account.ba,
    props: account => ({ parameters: { dataScreen: account } }),
  },
  Scf1140: { row: 'scf_carikart' },
};
