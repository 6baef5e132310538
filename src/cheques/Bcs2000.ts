/*
 * Defines the list of cheques and bonds, where tapping a row opens the movements of that item. One
 * helper builds the movements action and another puts it into both the tap and the row menu, once
 * for the normal screen and once for the functional one. Adding goes through payrolls: each
 * payroll kind becomes a menu entry that opens the slip screen in mode New.
 */
import { defineList } from '@/framework/list/defineList';
import {
  designAction,
  filesAction,
  reportAction,
  screenAction,
  viewAction,
} from '@/framework/list/standardActions';
import { payrolls, recordForms } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';
import { MOVEMENTS, ofCheque } from './Bcs2010';

interface Cheque {
  turu_txt: string;
  durumu: string;
  vade: string;
  borclu: string;
  serino: string;
  cari: string;
  tutar: string;
  doviz: string;
  firmaadi: string;
  durumuack: string;
}

const movements = (screen: string) =>
  screenAction(
    screen,
    'Çek-Senet Hareketleri',
    ({ _key, portfoyno }) => ({ parameters: { dataScreen: { _key, portfoyno } } }),
    { key: 'ceksenethareketler', right: MOVEMENTS },
  );
const entries = (screen: string) => ({
  tapAction: movements(screen),
  rowMenu: [viewAction, movements(screen), filesAction('bcs2000'), designAction],
});

/**
 * Keyed by a payroll's kalemturu. A payroll kind without an entry here makes the destructuring in
 * addMenu throw, since the `!` there only quiets the type checker.
 */
const starts: Record<string, [text: string, icon: string]> = {
  CEK_MST: ['Çek (Müşteri)', 'documents-outline'],
  CEK_KND: ['Çek (Kendi)', 'document-outline'],
  SNT_MST: ['Senet (Müşteri)', 'documents-outline'],
  SNT_KND: ['Senet (Kendi)', 'document-outline'],
};

export const Bcs2000 = defineList<Cheque>({
  code: 'Bcs2000',
  title: 'Çek-Senet Listesi',
  method: 'bcs_ceksenet_listele',
  rights: {
    list: 'bcs.bcs2000.00',
    view: 'bcs.bcs2000.01',
    add: 'bcs.bcs2100.02',
    change: 'bcs.bcs2000.03',
  },
  searchFields: ['firmaadi', 'durumuack'],
  row: {
    nameField: 'serino',
    design: rowDesign(
      ['turu_txt #1F4068 12 left 4', 'durumu black 12 center 4', '"Vade:"+vade black 12 left 4'],
      ['borclu black 12 left 8', 'yok', '"Seri No:"+serino TEXTDARK 11 left 4'],
      ['cari+"/"+borclu black 10 left 5', 'yok', 'tutar+doviz TEXTDARK 14 bold right 2 para'],
    ),
  },
  // Without a row, or with one that lacks turu_txt, the form's general title is used.
  record: row => ({ ...recordForms.cheque, title: row?.turu_txt ?? recordForms.cheque.title }),
  ...entries('Bcs2010'),
  // Cheques come in and go out by payrolls.
  addMenu: payrolls.map(({ title, ...parameters }) => {
    const [text, icon] = starts[parameters.kalemturu]!;
    const start = screenAction('Bcs2101', text, () => ({ mod: 'New', title, parameters }), {
      key: parameters.kalemturu,
      right: 'bcs.bcs2100.02',
    });
    // The entry belongs to no row, so the action gets an empty one: its parameters come from the
    // payroll instead.
    return { ...start, icon, run: (_, list) => start.run({}, list) };
  }),
  reports: [reportAction('bcs2001a', 'Çek-Senet Fişi', ofCheque, MOVEMENTS)],
  functional: entries('Bcs2010Functional'),
});
