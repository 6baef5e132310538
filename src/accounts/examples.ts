import type { Examples } from '@/core/registry';

export const examples: Examples = {
  Dag1100: { shows: 'Güne Başla' },
  Dag1100AdresGuncelle: {
    row: 'scf_carikart',
    props: account => ({ mod: 'Modify', parameters: { cariData: account.m_adresler[0] } }),
  },
  Dag1100RotaDetay: {
    row: 'dag_rota',
    props: ({ _key, m_cariler: [stop] }) => ({
      rotaCariData: {
        _key_dag_rota: _key,
        _key_scf_carikart: { _key: stop._key_scf_carikart },
        _key_scf_carikart_adresleri: { _key: stop._key_scf_carikart_adresleri },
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
