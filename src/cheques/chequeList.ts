import type { ChequeRow } from '@/core/records/bank';
import { defineList } from '@/framework/list/defineList';
import {
  designAction,
  filesAction,
  reportAction,
  screenAction,
  viewAction,
} from '@/framework/list/standardActions';
import { chequeSlipKinds, recordForms } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';
import type { IconName } from '@/utils/images/icons';
import { chequeParameter, VIEW_MOVEMENTS_RIGHT } from './chequeMovementList';

/** Creates the menu entry that opens a cheque's movements in this screen. */
const createMovementsAction = (screen: string) =>
  screenAction<ChequeRow>(
    screen,
    'Çek-Senet Hareketleri',
    ({ _key, portfoyno }) => ({ parameters: { dataScreen: { _key, portfoyno } } }),
    { key: 'ceksenethareketler', right: VIEW_MOVEMENTS_RIGHT },
  );
/**
 * Returns tap and menu of a cheque. `screen` shows its movements: the list and its functional version have one each.
 */
const createActions = (screen: string) => ({
  tapAction: createMovementsAction(screen),
  rowMenu: [viewAction, createMovementsAction(screen), filesAction('bcs2000'), designAction],
});

/** Entries of the menu for adding, by kind of cheque or bond: those of customers (MST) and the company's own (KND). */
const ADD_MENU_TEXTS: Record<string, [text: string, icon: IconName]> = {
  CEK_MST: ['Çek (Müşteri)', 'documents'],
  CEK_KND: ['Çek (Kendi)', 'document'],
  SNT_MST: ['Senet (Müşteri)', 'documents'],
  SNT_KND: ['Senet (Kendi)', 'document'],
};

/** Cheques and bonds that the company has received or issued. A tap opens the movements of one. */
export const ChequeList = defineList<ChequeRow>({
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
  record: row => ({ ...recordForms.cheque, title: row?.turu_txt ?? recordForms.cheque.title }),
  ...createActions('Bcs2010'),
  // Cheques aren't added one by one: the user enters a cheque slip.
  addMenu: chequeSlipKinds.map(({ title, ...parameters }) => {
    const [text, icon] = ADD_MENU_TEXTS[parameters.kalemturu]!;
    const action = screenAction('Bcs2101', text, () => ({ mod: 'New', title, parameters }), {
      key: parameters.kalemturu,
      right: 'bcs.bcs2100.02',
    });
    return { ...action, icon, run: (_, list) => action.run({}, list) };
  }),
  reports: [reportAction('bcs2001a', 'Çek-Senet Fişi', chequeParameter, VIEW_MOVEMENTS_RIGHT)],
  functional: createActions('Bcs2010Functional'),
});
