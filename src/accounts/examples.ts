import type { Examples } from '@/core/registry';

export const examples: Examples = {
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
