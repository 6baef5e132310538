import { data } from '@/core/data';
import { documentKinds, type SifType } from '@/core/documentKinds';
import { findRowByKey, hasKey } from '@/core/keys';
import { employeeReports, payrollReports } from '@/core/methods';
import type { Row } from '../list/types';

/**
 * Who may see which amounts. What a row tells depends on the table that the server reads it from, not on the screen that
 * shows it: so every list of that table hides the same, whichever area it belongs to.
 */

/** What stands on an employee's card: wage, identity, family. */
export const CARDS = 'per.per1000.01';
/**
 * Rights to amounts. Without one of these nobody sees balances and movements of accounts or bank accounts, the balance of a
 * cash box, or quantities in stock and sold, each by its own right.
 */
export const ACCOUNTS = 'gen.scf.scf1100.01';
export const CASH_BOXES = 'gen.scf.scf1100.02';
export const BANK_ACCOUNTS = 'gen.scf.scf1100.03';
export const STOCKS = 'gen.scf.scf1100.05';
const SERVICES = 'gen.scf.scf1100.06';
const documents = (type: SifType) => documentKinds[type].viewAmountsRight!;

const MONEY =
  /^(?!_key|.*miktar).*(tutar|fiyat|toplam|borc|alacak|bakiye|masraf|matrah|^net$|^ba(_|$)|^teslimolmamis)/;
/** A currency alone says nothing. */
const PRICES = new RegExp(`${MONEY.source}|^(kalem)?doviz(i|turu)?$`);
/** A running balance tells what the rows before it would. */
const RUNNING = /^k?bakiye/;

/** What goods have cost comes out of all that was bought. */
export const COSTS = (['FAT', 'IRS', 'MAL'] as const).map(documents);

/** Projects number the kinds of documents that are booked on them. What a cash slip says is no secret. */
const BOOKED: Record<string, string> = {
  1: documents('TEK'),
  2: documents('SIP'),
  3: documents('IRS'),
  4: documents('FAT'),
  5: documents('MAL'),
  6: documents('TLP'),
  7: ACCOUNTS,
  9: BANK_ACCOUNTS,
};

/** Movements of goods, services and projects come from documents of many kinds: each keeps its own right. */
function originOf(row: Row): string | undefined {
  if (row.belgeturu !== undefined) return BOOKED[row.belgeturu];
  if (/^MLZM/.test(row.tip)) return documents('MAL');
  return documents(hasKey(row._key_scf_fatura) ? 'FAT' : 'IRS');
}

interface Rule {
  methods: RegExp;
  columns: RegExp;
  /** Several: `originOf` says which of them a row asks for. */
  rights: string[];
}

const rules: Rule[] = [
  // Whoever enters a slip sees what stands there, and what is due. A balance, and what others have moved, is another matter.
  { methods: /^(scf_cari(?!hesap_fisi)|miy_potansiyel)/, columns: MONEY, rights: [ACCOUNTS] },
  { methods: /^scf_kasakart_listele/, columns: MONEY, rights: [CASH_BOXES] },
  { methods: /^scf_kasakart_hareket/, columns: RUNNING, rights: [CASH_BOXES] },
  { methods: /^bcs_(bankahesa|ebanka)/, columns: MONEY, rights: [BANK_ACCOUNTS] },
  ...Object.values(documentKinds).flatMap(({ table, viewAmountsRight }) =>
    viewAmountsRight
      ? { methods: new RegExp(`^${table}_`), columns: PRICES, rights: [viewAmountsRight] }
      : [],
  ),
  { methods: /^efa_e(fatura|arsiv)_/, columns: PRICES, rights: [documents('FAT')] },
  { methods: /^efa_eirsaliye_/, columns: PRICES, rights: [documents('IRS')] },
  {
    methods: /^scf_stok(kart|_(depo|varyant)_miktarlari)_/,
    columns: /^(fiili_stok|gercek_stok|kalan|toplammiktar)$|miktar\$/,
    rights: [STOCKS],
  },
  { methods: /^scf_hizmetkart_listele/, columns: /^miktar$/, rights: [SERVICES] },
  // What all invoices of a service come to.
  { methods: /^scf_hizmetkart_listele/, columns: /^tutar$/, rights: [documents('FAT')] },
  {
    methods: /^scf_(stok|hizmet)kart_hareket_/,
    columns: PRICES,
    rights: COSTS,
  },
  {
    methods: /^scf_(malzeme_durumu|uretim_fisi)_/,
    columns: new RegExp(`${PRICES.source}|maliyet`),
    rights: COSTS,
  },
  { methods: /^prj_proje_(hareket|fisi)_/, columns: PRICES, rights: Object.values(BOOKED) },
];

/** A document's line as it looks to whoever may not see amounts, also where he lays out its cells himself. */
export const withoutPrices = (line: Row): Row =>
  Object.fromEntries(Object.entries(line).map(([name, value]) => [name, PRICES.test(name) ? '' : value]));

/** Whether a column is hidden: in this row or, without one, in any. */
export type Hidden = (column: string, row?: Row) => boolean;

/** Whether the user may know how much lies there: in each of these warehouses or, without one, in any. */
export const seesStock = (can: (right: string) => boolean, ...places: unknown[]): boolean =>
  can(STOCKS) &&
  data.depoListMiktar.length > 0 &&
  places.every(place => findRowByKey(data.depoListMiktar, place));

/**
 * What the user may not see of the rows that a method lists; nothing for whoever may see all.
 * @param place the warehouse that their quantities are of, where the opener has named it
 */
export function hiddenAmounts(
  method: string,
  may: (right: string) => boolean,
  place?: unknown,
): Hidden | undefined {
  const places = hasKey(place) ? [place] : [];
  const can = (right: string) => (right === STOCKS ? seesStock(may, ...places) : may(right));
  const closed = rules.filter(({ methods, rights }) => methods.test(method) && !rights.every(can));
  if (!closed.length) return undefined;
  return (column, row) =>
    closed.some(({ columns, rights }) => {
      if (!columns.test(column)) return false;
      if (!row || rights.length === 1 || RUNNING.test(column)) return true;
      const right = originOf(row);
      return right !== undefined && !can(right);
    });
}

/**
 * Prices stand in ten lists, the first five of them for selling: who writes a document is told there only those that he may know.
 * The price check and the list of goods show everybody what the company has chosen for them.
 */
export const maySeePrices = (field: unknown, can: (right: string) => boolean): boolean =>
  can(Number(/\d+$/.exec(String(field))?.[0]) > 5 ? 'scf.scf2100.15' : 'scf.scf2100.14');

/** Reports, and the calls that bring an electronic document's picture. */
const statements: [reports: string, rights: string[]][] = [
  ['scf1110a scf1111a scf1140a scf1700a scf9012b scf9014b', [ACCOUNTS]],
  ['scf3010a scf3010b', [CASH_BOXES]],
  ['bcs1010a', [BANK_ACCOUNTS]],
  ['scf2110a scf2150a', [STOCKS]],
  ['scf2110b', [documents('SIP')]],
  ['scf2110c scf2810a scf2120b', [documents('IRS'), documents('FAT')]],
  ['prj1010a', Object.values(BOOKED)],
  // Dispatch notes and material slips aren't among them: goods can't leave without their papers.
  ['scf2201c efa_fatura_goruntule', [documents('FAT')]],
  ['scf2201b scf2270b', [documents('SIP')]],
  ['scf2201d', [documents('TEK')]],
  ['scf2251a', [documents('TLP')]],
  // A request for leave says no more than the list of leaves.
  ...Object.entries(employeeReports).map(([name, { code }]): [string, string[]] => [
    code,
    name.endsWith('izinistekformu') ? [] : [CARDS],
  ]),
  [Object.keys(payrollReports).join(' '), [CARDS]],
];

export const UNREADABLE = 'Bu raporun içeriğini görme yetkiniz yok.';

/** Whether the user may read a report: it asks for the same rights, wherever it is opened from. */
export const mayRead = (report: string, can: (right: string) => boolean): boolean =>
  statements.every(
    ([reports, rights]) => !reports.split(' ').includes(report.toLowerCase()) || rights.every(can),
  );
