import { defineList } from '@/framework/list/define';
import { add, files, five, form, photos, to, usual } from '@/framework/list/entries';
import { branches, status as state, upperOperations, YES_NO, yesNo } from '@/framework/list/options';
import type { Ctx, Option, Row } from '@/framework/list/types';
import { ACCOUNTS } from '@/framework/records/amounts';
import { design } from '@/framework/rows/design';
import { accountOf, accountReports, movements, status, unlessRefused } from '../account';

/** Offers, orders, tasks and notes can be made for somebody who isn't a customer yet. */
const takesProspects = ({ opening }: Ctx): boolean => {
  const asked = opening.props.optional_parameters;
  return ['SIP', 'TEK'].includes(asked?.sifType) || [true, 1, '1'].includes(asked);
};

const prospects: Option = {
  key: 'potansiyel',
  title: 'Potansiyelleri Göster',
  choices: (c: Ctx) => (takesProspects(c) ? YES_NO('E', 'H') : []),
  start: (c: Ctx) => (takesProspects(c) ? 'E' : 'H'),
  part: shown => (shown === 'H' ? { filters: [['potansiyel', '=', 'H']] } : {}),
};

export const uninvoicedNotes = yesNo(
  'irsaliyeleriDahilEt',
  'Faturalanmamış irsaliyeleri dahil et',
  unlessRefused('scf.cariliste.irsaliyeleridahilet'),
);

const meetings = to(
  'Gts2000',
  'Görüşme Notları',
  row => ({
    filterScreenParameter: [{ field: '_key_scf_carikart', operator: '=', value: row._key }],
    newParameters: { carikartkodu: accountOf(row) },
  }),
  { key: 'gorusmenotlari', right: 'gts.gts2000.00' },
);
export const addresses = to('Scf1100Adresler', 'Haritada Göster', row => ({ cariKey: row._key }), {
  key: 'haritadagoster',
});

const GROUNDS: Record<string, string> = { '(B)': '#FFE4E4', '(A)': '#E8FDE9' };

export const Scf1100 = defineList<Row>({
  code: 'Scf1100',
  title: 'Cari Kart Listesi',
  method: 'scf_carikart_listele',
  rights: five('scf.scf1100'),
  search: ['carikartkodu', 'unvan', 'kisaaciklama', 'tckimlikno', 'verginumarasi'],
  options: [
    branches('_key_sis_sube', { none: true }),
    uninvoicedNotes,
    state('Aktif Carileri Getir'),
    prospects,
    upperOperations,
  ],
  row: {
    name: 'carikartkodu',
    picture: 'scf_carikart',
    ground: row => GROUNDS[row.ba],
    design: design(
      [
        'carikartkodu black 14 bold left 2',
        'ilgili black 14 left 1',
        'bakiye+ba #1E8CCC 14 bold right 2 yerelpara',
      ],
      ['unvan #FF6D00 14 bold left 5'],
      ['yok', 'yok', 'ilce+" "+sehir black 14 right 2'],
    ),
  },
  record: form('Scf1101', 'Cari Kart Bilgileri'),
  tap: movements,
  add: [
    add('kurulus', 'Kuruluş', { cari_tipi: 'KRLS' }, { icon: 'business' }),
    add('sahis', 'Şahıs', { cari_tipi: 'SHS' }, { icon: 'person' }),
  ],
  menu: (_row, c) =>
    usual(
      movements,
      ...(c.can(ACCOUNTS) ? [status] : []),
      meetings,
      addresses,
      photos('scf_carikart', 'Cari Resimleri'),
      files('scf1100'),
    ),
  reports: accountReports,
  remove: { method: 'scf_carikart_sil', entity: 'Cari Hesap' },
});
