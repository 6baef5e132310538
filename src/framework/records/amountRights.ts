import { data } from '@/core/data';
import { documentKinds, type SifType } from '@/core/documentKinds';
import { findRowByKey, hasKey } from '@/core/keys';
import { employeeReports, payrollReports } from '@/core/methods';
import type { Row } from '@/framework/list/types';

/**
 * Who may see which amounts. What a row tells depends on the table that the server reads it from, not on the screen that
 * shows it: so every list of that table hides the same, whichever area it belongs to.
 */

/** What stands on an employee's card: wage, identity, family. */
export const EMPLOYEE_CARD_RIGHT = 'per.per1000.01';
/**
 * Rights to amounts. Without one of these nobody sees balances and movements of accounts or bank accounts, the balance of a
 * cash box, or quantities in stock and sold, each by its own right.
 */
export const ACCOUNT_AMOUNTS_RIGHT = 'gen.scf.scf1100.01';
export const CASH_BOX_AMOUNTS_RIGHT = 'gen.scf.scf1100.02';
export const BANK_AMOUNTS_RIGHT = 'gen.scf.scf1100.03';
export const STOCK_LEVELS_RIGHT = 'gen.scf.scf1100.05';
const SERVICE_QUANTITIES_RIGHT = 'gen.scf.scf1100.06';
const documentAmountsRight = (type: SifType) => documentKinds[type].viewAmountsRight!;

const AMOUNT_COLUMNS =
  /^(?!_key|.*miktar).*(tutar|fiyat|toplam|borc|alacak|bakiye|masraf|matrah|^net$|^ba(_|$)|^teslimolmamis)/;
/** A currency alone says nothing. */
const PRICE_COLUMNS = new RegExp(`${AMOUNT_COLUMNS.source}|^(kalem)?doviz(i|turu)?$`);
/** A running balance tells what the rows before it would. */
const BALANCE_COLUMNS = /^k?bakiye/;

/** What goods have cost comes out of all that was bought. */
export const COST_RIGHTS = (['FAT', 'IRS', 'MAL'] as const).map(documentAmountsRight);

/** Projects number the kinds of documents that are booked on them. What a cash slip says is no secret. */
const PROJECT_RIGHTS: Record<string, string> = {
  1: documentAmountsRight('TEK'),
  2: documentAmountsRight('SIP'),
  3: documentAmountsRight('IRS'),
  4: documentAmountsRight('FAT'),
  5: documentAmountsRight('MAL'),
  6: documentAmountsRight('TLP'),
  7: ACCOUNT_AMOUNTS_RIGHT,
  9: BANK_AMOUNTS_RIGHT,
};

/** Movements of goods, services and projects come from documents of many kinds: each keeps its own right. */
function rightForRow(row: Row): string | undefined {
  if (row.belgeturu !== undefined) return PROJECT_RIGHTS[row.belgeturu];
  if (/^MLZM/.test(row.tip)) return documentAmountsRight('MAL');
  return documentAmountsRight(hasKey(row._key_scf_fatura) ? 'FAT' : 'IRS');
}

interface AmountRule {
  methods: RegExp;
  columns: RegExp;
  /** Several: `originOf` says which of them a row asks for. */
  rights: string[];
}

const amountRules: AmountRule[] = [
  // Whoever enters a slip sees what stands there, and what is due. A balance, and what others have moved, is another matter.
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
  // What all invoices of a service come to.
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
  { methods: /^prj_proje_(hareket|fisi)_/, columns: PRICE_COLUMNS, rights: Object.values(PROJECT_RIGHTS) },
];

/** A document's line as it looks to whoever may not see amounts, also where he lays out its cells himself. */
export const withoutPrices = (line: Row): Row =>
  Object.fromEntries(
    Object.entries(line).map(([name, value]) => [name, PRICE_COLUMNS.test(name) ? '' : value]),
  );

/** Whether a column is hidden: in this row or, without one, in any. */
export type IsColumnHidden = (column: string, row?: Row) => boolean;

/** Whether the user may know how much lies there: in each of these warehouses or, without one, in any. */
export const maySeeStockLevels = (hasRight: (right: string) => boolean, ...warehouses: unknown[]): boolean =>
  hasRight(STOCK_LEVELS_RIGHT) &&
  data.depoListMiktar.length > 0 &&
  warehouses.every(place => findRowByKey(data.depoListMiktar, place));

/**
 * What the user may not see of the rows that a method lists; nothing for whoever may see all.
 * @param warehouse the warehouse that their quantities are of, where the opener has named it
 */
export function createColumnFilter(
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
 * Prices stand in ten lists, the first five of them for selling: who writes a document is told there only those that he may know.
 * The price check and the list of goods show everybody what the company has chosen for them.
 */
export const maySeePriceList = (priceField: unknown, hasRight: (right: string) => boolean): boolean =>
  hasRight(Number(/\d+$/.exec(String(priceField))?.[0]) > 5 ? 'scf.scf2100.15' : 'scf.scf2100.14');

/** Reports, and the calls that bring an electronic document's picture. */
const reportRights: [reports: string, rights: string[]][] = [
  ['scf1110a scf1111a scf1140a scf1700a scf9012b scf9014b', [ACCOUNT_AMOUNTS_RIGHT]],
  ['scf3010a scf3010b', [CASH_BOX_AMOUNTS_RIGHT]],
  ['bcs1010a', [BANK_AMOUNTS_RIGHT]],
  ['scf2110a scf2150a', [STOCK_LEVELS_RIGHT]],
  ['scf2110b', [documentAmountsRight('SIP')]],
  ['scf2110c scf2810a scf2120b', [documentAmountsRight('IRS'), documentAmountsRight('FAT')]],
  ['prj1010a', Object.values(PROJECT_RIGHTS)],
  // Dispatch notes and material slips aren't among them: goods can't leave without their papers.
  ['scf2201c efa_fatura_goruntule', [documentAmountsRight('FAT')]],
  ['scf2201b scf2270b', [documentAmountsRight('SIP')]],
  ['scf2201d', [documentAmountsRight('TEK')]],
  ['scf2251a', [documentAmountsRight('TLP')]],
  // A request for leave says no more than the list of leaves.
  ...Object.entries(employeeReports).map(([name, { code }]): [string, string[]] => [
    code,
    name.endsWith('izinistekformu') ? [] : [EMPLOYEE_CARD_RIGHT],
  ]),
  [Object.keys(payrollReports).join(' '), [EMPLOYEE_CARD_RIGHT]],
];

export const REPORT_REFUSED = 'Bu raporun içeriğini görme yetkiniz yok.';

/** Whether the user may read a report: it asks for the same rights, wherever it is opened from. */
export const maySeeReport = (report: string, hasRight: (right: string) => boolean): boolean =>
  reportRights.every(
    ([reports, rights]) => !reports.split(' ').includes(report.toLowerCase()) || rights.every(hasRight),
  );
