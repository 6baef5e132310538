import type { InstalmentRow } from '@/core/records/cash';
import { defineList } from '@/framework/list/defineList';
import {
  designAction,
  recordForm,
  removeAction,
  reportAction,
  standardRights,
} from '@/framework/list/standardActions';
import type { ListAction, Params } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';

const ACCOUNT_MOVEMENTS_RIGHT = 'scf.scf1100.05';

/**
 * Creates a menu entry that opens a report on an instalment or on the account that owes it. The report gets both. Users
 * without `right` don't see the entry.
 */
const instalmentReport = (code: string, text: string, right: string): ListAction<InstalmentRow> =>
  reportAction(
    code,
    text,
    ({ _key, numarasi, _key_scf_carikart, carikartkodu, carikodu }: InstalmentRow): Params => ({
      numarasi: { _key, numarasi },
      carikartkodu: { _key: _key_scf_carikart, carikartkodu: carikartkodu ?? carikodu },
    }),
    right,
  );

/** Instalments that accounts have to pay. Users can remove them and open reports. */
export const InstalmentList = defineList<InstalmentRow>({
  code: 'Scf4300',
  title: 'Taksit Listesi',
  method: 'scf_taksit_listele',
  rights: { ...standardRights('scf.scf4300'), add: undefined },
  row: {
    nameField: 'numarasi',
    design: rowDesign(
      ['turu #FF6D00 12 left 1', 'durum black 12 center 1', 'vade black 12 right 1'],
      ['carikodu black 12 left 5', 'yok', 'cariunvan black 12 right 1'],
      ['yok', 'yok', 'tutar black 12 right 5 para'],
    ),
  },
  record: recordForm('Scf4301', 'Taksit'),
  rowMenu: [removeAction, designAction],
  reports: [
    instalmentReport('scf4301a', 'Taksit Fişi', 'scf.scf4300.00'),
    instalmentReport('scf1110a', 'Cari Hesap Ekstresi', ACCOUNT_MOVEMENTS_RIGHT),
    instalmentReport('scf1111a', 'Cari Hesap Mutabakat Formu', ACCOUNT_MOVEMENTS_RIGHT),
    instalmentReport('scf4300a', 'Cari Hesap Taksitleri', 'scf.scf4300.00'),
  ],
  remove: { method: 'scf_taksit_sil', entityName: 'Taksit' },
});
