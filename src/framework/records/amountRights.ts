import { data } from '@/core/data';
import { documentKinds, type SifType } from '@/core/documentKinds';
import { findRowByKey, hasKey } from '@/core/keys';
import { employeeReports, payrollReports } from '@/core/methods';
import type { Row } from '@/framework/list/types';

/**
 * Who may see which amounts. What a row tells depends on the table that the server reads it from, not on the screen that
 * shows it: so every list of that table hides the same, whichever area it belongs to.
 */

/** Right to see an employee's wage, identity and family. */
export const EMPLOYEE_CARD_RIGHT = 'per.per1000.01';
/** Right to see balances and movements of accounts. */
export const ACCOUNT_AMOUNTS_RIGHT = 'gen.scf.scf1100.01';
/** Right to see the balances of cash boxes. */
export const CASH_BOX_AMOUNTS_RIGHT = 'gen.scf.scf1100.02';
/** Right to see balances and movements of bank accounts. */
export const BANK_AMOUNTS_RIGHT = 'gen.scf.scf1100.03';
/** Right to see how much of a product there is. */
export const STOCK_LEVELS_RIGHT = 'gen.scf.scf1100.05';
/** Right to see how much of a service was sold. */
const SERVICE_QUANTITIES_RIGHT = 'gen.scf.scf1100.06';
/** Returns the right to see the amounts of this type of document. */
const documentAmountsRight = (type: SifType) => documentKinds[type].viewAmountsRight!;

/** Columns with amounts of money, by the server's names. */
const AMOUNT_COLUMNS =
  /^(?!_key|.*miktar).*(tutar|fiyat|toplam|borc|alacak|bakiye|masraf|matrah|^net$|^ba(_|$)|^teslimolmamis)/;
/** The same and their currencies, which say nothing on their own. */
const PRICE_COLUMNS = new RegExp(`${AMOUNT_COLUMNS.source}|^(kalem)?doviz(i|turu)?$`);
/** Running balances, which also tell the amounts of the rows before. */
const BALANCE_COLUMNS = /^k?bakiye/;
/**
 * Wages, who earns the minimum wage, and what is computed from wages: severance pay and years of work together would
 * show the wage.
 */
const WAGE_COLUMNS = /^(maas|asgariucretli)$|matrahi$|tazminat|vergisi$|^netihbarkidem$/;

/**
 * What products have cost can be seen from all documents with which they were bought, so all these rights are needed.
 */
export const COST_RIGHTS = (['FAT', 'IRS', 'MAL'] as const).map(documentAmountsRight);

/** Right for each kind of document that is booked on a project, by `belgeturu`. Those that aren't here need none. */
const PROJECT_RIGHTS: Record<string, string> = {
  1: documentAmountsRight('TEK'),
  2: documentAmountsRight('SIP'),
  3: documentAmountsRight('IRS'),
  4: documentAmountsRight('FAT'),
  5: documentAmountsRight('MAL'),
  6: documentAmountsRight('TLP'),
  7: ACCOUNT_AMOUNTS_RIGHT,
  9: BANK_AMOUNTS_RIGHT,
  // A timesheet costs the employee's wage.
  12: EMPLOYEE_CARD_RIGHT,
};

/** Returns the right that the amounts of a movement or project slip need, by its kind of document; undefined if none. */
function rightForRow(row: Row): string | undefined {
  if (row.belgeturu !== undefined) return PROJECT_RIGHTS[row.belgeturu];
  if (/^MLZM/.test(row.tip)) return documentAmountsRight('MAL');
  return documentAmountsRight(hasKey(row._key_scf_fatura) ? 'FAT' : 'IRS');
}

/** Columns that are hidden in the rows of certain methods, unless the user has all of these rights. */
interface AmountRule {
  methods: RegExp;
  columns: RegExp;
  /** If there are several, `rightForRow` says which one a row needs. */
  rights: string[];
}

export const amountRules: AmountRule[] = [
  {
    methods: /^(scf_cari(?!hesap_fisi)|miy_potansiyel)/,
    columns: AMOUNT_COLUMNS,
    rights: [ACCOUNT_AMOUNTS_RIGHT],
  },
  { methods: /^scf_kasakart_listele/, columns: AMOUNT_COLUMNS, rights: [CASH_BOX_AMOUNTS_RIGHT] },
  { methods: /^scf_kasakart_hareket/, columns: BALANCE_COLUMNS, rights: [CASH_BOX_AMOUNTS_RIGHT] },
  { methods: /^bcs_(bankahesa|ebanka)/, columns: AMOUNT_COLUMNS, rights: [BANK_AMOUNTS_RIGHT] },
  ...Object.values(documentKinds).flatMap(({ table, viewAmountsRight }) =>
    viewAmountsRight
      ? { methods: new RegExp(`^${table}_`), columns: PRICE_COLUMNS, rights: [viewAmountsRight] }
      : [],
  ),
  { methods: /^efa_e(fatura|arsiv)_/, columns: PRICE_COLUMNS, rights: [documentAmountsRight('FAT')] },
  { methods: /^efa_eirsaliye_/, columns: PRICE_COLUMNS, rights: [documentAmountsRight('IRS')] },
  {
    methods: /^scf_stok(kart|_(depo|varyant)_miktarlari)_/,
    columns: /^(fiili_stok|gercek_stok|kalan|toplammiktar)$|miktar\$/,
    rights: [STOCK_LEVELS_RIGHT],
  },
  { methods: /^scf_hizmetkart_listele/, columns: /^miktar$/, rights: [SERVICE_QUANTITIES_RIGHT] },
  // The total of all invoices with a service.
  { methods: /^scf_hizmetkart_listele/, columns: /^tutar$/, rights: [documentAmountsRight('FAT')] },
  {
    methods: /^scf_(stok|hizmet)kart_hareket_/,
    columns: PRICE_COLUMNS,
    rights: COST_RIGHTS,
  },
  {
    methods: /^scf_(malzeme_durumu|uretim_fisi)_/,
    columns: new RegExp(`${PRICE_COLUMNS.source}|maliyet`),
    rights: COST_RIGHTS,
  },
  // A project's slips repeat the amounts of the documents that they link to.
  { methods: /^prj_proje_(hareket|fisi)_/, columns: PRICE_COLUMNS, rights: Object.values(PROJECT_RIGHTS) },
  { methods: /^per_(personel|kidem_ihbar)_/, columns: WAGE_COLUMNS, rights: [EMPLOYEE_CARD_RIGHT] },
];

interface OpenAmounts {
  methods: RegExp;
  columns?: RegExp;
  /** Also those that are copied from a document whose own amounts the user may not see. */
  repeatsDocuments?: true;
}

/**
 * Amounts that no rule hides, on purpose: whoever may open the list or form sees them. `src/amounts.test.ts` fails for
 * an amount that is neither here nor in a rule, and for one that repeats a hidden amount.
 */
export const openAmounts: OpenAmounts[] = [
  // Whoever enters a slip has to find and correct what he has typed, and whoever collects money what is due.
  { methods: /^scf_(kasaislemleri|kasakart_hareket|doviz_islem|carihesap_fisi|(toplu_)?taksit)_/ },
  { methods: /^bcs_(banka_fisi|ceksenet|cs_bordro)_/ },
  { methods: /^per_(ekodemekesinti_fisleri|icra_nafaka)_/ },
  // What is sold is told to the customer: prices, rooms, meals, repairs, and what a parcel costs at his door.
  { methods: /^scf_(stok|hizmet)kart_/, columns: /^fiyat\d+$/ },
  { methods: /^ote_(rezervasyonkarti|folyoislem|depozito_fisi|sanalodafisi|hizmetrezkarti)_/ },
  { methods: /^(rst|shy|krg)_/ },
  // Goods can't leave without their slip, which has the prices of their order.
  { methods: /^scf_teslimat_fisi_/, repeatsDocuments: true },
  // What was agreed, planned or estimated, and what is left of it.
  { methods: /^scf_malzeme_baglantisi_|^miy_firsat_|^nuv_teklif_/ },
  { methods: /^prj_proje_(listele|getir)/, columns: /^butce$/ },
  { methods: /^(scf_carikart|miy_potansiyel)_(listele|getir)/, columns: /^risklimiti$/ },
  // The same for all employees.
  { methods: /^per_(ekkazanc_kartlari|kesinti_kalemi|sosyalyardim_kalemi|personel_parametre)_/ },
  // Accounting consists of amounts, and has rights of its own.
  { methods: /^muh_/ },
];

/** Returns a document's line with empty prices and amounts. */
export const withoutPrices = (line: Row): Row =>
  Object.fromEntries(
    Object.entries(line).map(([name, value]) => [name, PRICE_COLUMNS.test(name) ? '' : value]),
  );

/** Returns whether a column is hidden in this row; without a row, whether it is in any. */
export type IsColumnHidden = (column: string, row?: Row) => boolean;

/** Returns whether the user may see stock levels in all of these warehouses; without any given, in at least one. */
export const maySeeStockLevels = (hasRight: (right: string) => boolean, ...warehouses: unknown[]): boolean =>
  hasRight(STOCK_LEVELS_RIGHT) &&
  data.depoListMiktar.length > 0 &&
  warehouses.every(place => findRowByKey(data.depoListMiktar, place));

/**
 * Returns a function that says whether a column is hidden from the user in the rows of a server method, because he has
 * no right to see such amounts. Undefined if he may see all columns. `warehouse`: the one that the rows' quantities
 * belong to; if not given, it is enough that he may see the stock levels of any.
 */
export function createHiddenColumnsTest(
  method: string,
  hasRight: (right: string) => boolean,
  warehouse?: unknown,
): IsColumnHidden | undefined {
  const places = hasKey(warehouse) ? [warehouse] : [];
  const isAllowed = (right: string) =>
    right === STOCK_LEVELS_RIGHT ? maySeeStockLevels(hasRight, ...places) : hasRight(right);
  const hidingRules = amountRules.filter(
    ({ methods, rights }) => methods.test(method) && !rights.every(isAllowed),
  );
  if (!hidingRules.length) return undefined;
  return (column, row) =>
    hidingRules.some(({ columns, rights }) => {
      if (!columns.test(column)) return false;
      if (!row || rights.length === 1 || BALANCE_COLUMNS.test(column)) return true;
      const right = rightForRow(row);
      return right !== undefined && !isAllowed(right);
    });
}

/**
 * Returns whether the user may see the price list that a price field belongs to. Lists 1 to 5 need another right than 6
 * to 10. Only for documents: price check and product list show what the company has chosen.
 */
export const maySeePriceList = (priceField: unknown, hasRight: (right: string) => boolean): boolean =>
  hasRight(Number(/\d+$/.exec(String(priceField))?.[0]) > 5 ? 'scf.scf2100.15' : 'scf.scf2100.14');

/**
 * Rights that reports need, and calls that bring the PDF of an electronic document. Names are separated by blanks. All
 * reports that lists offer are here, or `src/amounts.test.ts` fails.
 */
export const reportRights: [reports: string, rights: string[]][] = [
  ['scf1110a scf1111a scf1140a scf1700a scf9012b scf9014b ote2020a', [ACCOUNT_AMOUNTS_RIGHT]],
  ['scf3010a scf3010b', [CASH_BOX_AMOUNTS_RIGHT]],
  ['bcs1010a', [BANK_AMOUNTS_RIGHT]],
  // A stocktake's analysis says what the warehouse should hold.
  ['scf2110a scf2150a scf2361a', [STOCK_LEVELS_RIGHT]],
  ['scf2110b', [documentAmountsRight('SIP')]],
  ['scf2110c scf2810a scf2120b', [documentAmountsRight('IRS'), documentAmountsRight('FAT')]],
  ['scf2811a', [SERVICE_QUANTITIES_RIGHT, documentAmountsRight('FAT')]],
  ['scf2751a', COST_RIGHTS],
  ['prj1010a', Object.values(PROJECT_RIGHTS)],
  ['scf2201c efa_fatura_goruntule', [documentAmountsRight('FAT')]],
  ['scf2201b scf2270b', [documentAmountsRight('SIP')]],
  ['scf2201d miy9001a', [documentAmountsRight('TEK')]],
  ['scf2251a', [documentAmountsRight('TLP')]],
  // A request for leave shows no more than the list of leaves.
  ...Object.entries(employeeReports).map(([name, { code }]): [string, string[]] => [
    code,
    name.endsWith('izinistekformu') ? [] : [EMPLOYEE_CARD_RIGHT],
  ]),
  [Object.keys(payrollReports).join(' '), [EMPLOYEE_CARD_RIGHT]],
  // Products can't leave without their dispatch note or slip, whatever it says.
  ['scf2201a scf2521a scf2530b scf2701a efa_irsaliye_goruntule', []],
  // Whoever has the right to one of these also sees its figures in a list.
  // Slips, instalments, cheques and the ledger:
  ['bcs1101a bcs2001a bcs2010a scf1301a scf3101a scf4300a scf4301a scf4311a', []],
  ['muh1010a muh1030a muh1110a muh1201a', []],
  // Guests with their bills, rooms and repairs:
  ['ote1000a ote1000b ote1000c ote1000d ote1001a ote1010a ote1070a ote1120a ote1200a ote1201a', []],
  ['ote1600a ote1700a ote1800a ote2101a ote3000a ote3021a ote3100a ote3200a ote3201a', []],
  ['ote9000a ote9000b ote9001a ote9006a ote9008a ote9100a shy1000a shy1000b shy1100a shy1100b', []],
  // Production, serials and lots, agreements and campaigns, tasks and notes:
  ['ure1401a ure3001a ure3001b ure3101a ure3110a scf2400a scf2400b scf2410a', []],
  ['scf2611a scf2650a nuv2251a gts1000a gts1000b gts2000a miy9000a', []],
];

export const REPORT_REFUSED = 'Bu raporun içeriğini görme yetkiniz yok.';

/** Returns whether the user has all rights that a report's content needs. True for reports without a rule. */
export const maySeeReport = (report: string, hasRight: (right: string) => boolean): boolean =>
  reportRights.every(
    ([reports, rights]) => !reports.split(' ').includes(report.toLowerCase()) || rights.every(hasRight),
  );
