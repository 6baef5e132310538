/*
 * Defines the invoice list: its search fields, filters, row layout, row menu and reports. The menu
 * and report entries receive the row when the user picks them and pass it to the functions in
 * `./actions`, to a screen opened through `to`, or to a report. The deleting, cancelling and
 * printing entries share one `io`, so those functions reach dialogs and the server through a
 * parameter. `shelfSlip` turns a row into the parameters of a new shelf slip.
 */
import { listAmounts, turuList } from '@/core/documentKinds';
import { world } from '@/framework/form/outside';
import { defineList } from '@/framework/list/define';
import { copy, files, five, report, rowDesign, to, view } from '@/framework/list/entries';
import { movementBranches, movementWarehouses } from '@/framework/list/options';
import type { Action, Row } from '@/framework/list/types';
import { records } from '@/framework/records/records';
import { design } from '@/framework/rows/design';
import { askText } from '@/ui/dialogs/dialogs';
import { addDocuments } from '../adds';
import { cancelInvoice, deleteInvoice, type Io, printInvoice } from './actions';

/**
 * The dialog takes an options object while `Io` wants a plain title, hence the wrapper. It stands
 * after the spread so that it wins over a member of the same name in `world`.
 */
const io: Io = { ...world, askText: title => askText({ title }) };

const cancel: Action = {
  key: 'iptalet',
  text: 'İptal Et',
  right: 'scf.scf2220.05',
  run: (row, c) => cancelInvoice(row, c, io),
};

export const Scf2220 = defineList({
  code: 'Scf2220',
  title: 'Fatura Listesi',
  method: 'scf_fatura_listele',
  rights: five('scf.scf2220'),
  base: movementWarehouses('_key_sis_depo_source'),
  search: ['fisno', 'tarih', 'belgeno'],
  options: [movementBranches('_key_sis_sube_source')],
  row: {
    name: 'belgeno2',
    hidden: { 'gen.scf.scf2100.01': listAmounts },
    design: design(
      [
        '"Fiş: "+fisno #FF6D00 14 left 1.1',
        '"Ft.: "+belgeno2 #FF6D00 14 left 1',
        'yok+tarih #0C6237 14 right 1',
      ],
      [
        'turuack black 10 left 1',
        '__sourcesubeadi+"/"+__sourcedepoadi black 10 left 1',
        'yok+yok+ortalamavade black 10 right 1',
      ],
      ['__carikartkodu+__carifirma black 12 left 5', 'yok', '"("+vadegun+")" black 12 right 1 sayi'],
      ['aciklama black 12 left 5', 'yok', 'net+dovizturu black 14 bold right 4 para'],
    ),
  },
  record: records.invoice,
  add: addDocuments('FAT'),
  // The entries depend on the user's rights in `c`, not on the row, which arrives later in `run`.
  // Without the change right, the spread adds nothing, so `cancel` is absent rather than present
  // and disabled.
  menu: (_row, c) => [
    { key: 'sil', text: 'Sil', right: 'remove', run: row => deleteInvoice(row, c, io) },
    copy,
    view,
    ...(c.rights.change ? [cancel] : []),
    to('Scf4210', 'Ödemeler', row => ({ defaultParam: { _key: row._key } }), {
      key: 'odemeler',
      right: 'scf.scf2220.00',
    }),
    files('scf_fatura'),
    to('Gts1000', 'Bağlı Görevler', row => ({ defaultParam: { _baglibelgekey: row._key } }), {
      key: 'bagligorevler',
      right: 'gts.gts1000.00',
    }),
    to('Scf7101', 'Raf Yeri Fişi Oluştur', shelfSlip, { key: 'rafyerifisiolustur', right: 'scf.scf7100.02' }),
    rowDesign,
  ],
  reports: [
    { key: 'fatura', text: 'Fatura', right: 'scf.scf2220.01', run: row => printInvoice(row, io) },
    report('scf4301a', 'Fatura Taksitleri', () => ({}), 'scf.scf4300.00'),
    report(
      'scf4320a',
      'Taksitli Satış Sözleşmesi',
      row => ({ belgeno: { _key: row._key, belgeno: row.fisno }, listeturu: 'fat' }),
      'scf.scf4300.00',
    ),
  ],
});

/** Goods that an invoice gave away leave their shelf, others go onto one. */
function shelfSlip(row: Row) {
  // `turu` may be a number or a string, so it is compared as text. A row without one becomes
  // "undefined", which should match no kind, and gets '1' below.
  const leaves = turuList('FAT', { group: 'borc' }).includes(String(row.turu));
  return {
    mod: 'New',
    title: 'Raf Yeri Fişi',
    moduleName: 'scf',
    templateType: 'scf7101',
    isDataCopy: false,
    data: { surec: '1', turu: leaves ? '2' : '1' },
    aktarPrms: { fisno: row.fisno, _key_sis_depo: row._key_sis_depo_source, belgeTuru: 'FAT' },
  };
}
