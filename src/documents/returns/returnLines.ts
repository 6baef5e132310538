import { showWhileSending } from '@/core/infoPanel';
import { keyOf, sameKey } from '@/core/keys';
import { Big, divideOrZero, formatNumber, sumField, toBigOrZero } from '@/core/numbers';
import type {
  AnyDocumentHeader,
  AnyDocumentLine,
  DocumentLine,
  VariantQuantity,
} from '@/core/records/documents';
import type { SerialOrLot } from '@/core/records/stock';
import type { Linked } from '@/core/records/values';
import { translate } from '@/core/translate';
import { type CallOutcome, listArguments, rowsOf, withRetries } from '@/core/webservice';
import type { DocumentContext } from '@/documents/documentContext';
import { fetchStoredDocument } from '@/documents/documentSession';
import {
  DISCOUNTS,
  hasRef,
  keyTextOf,
  listFilter,
  returnedLineField,
  sameRef,
  warehouseField,
  warehouseKeyOf,
} from '@/documents/documentSetup';
import { convertToReturnRate } from '@/documents/form/exchangeRates';
import { deleteLine } from '@/documents/lines/lineChanges';
import { countReplacedLine } from '@/documents/scan/deliveryCheck';
import { addLinesWithMaterials, type LineToAdd } from '@/documents/scan/scannedCodes';
import { isSameValue } from '@/framework/sending/compare';
import { callWithRetry, confirm } from '@/framework/session/editContext';
import type { LineId, Row } from '@/framework/session/editingSession';
import { detailName, lineName, lineUnits, productOrServiceOf } from '@/framework/session/lineInfo';
import { MAIN_UNIT, returnedLineProblem, type SoldLineRow, soldLineName } from './returnableQuantity';
import { takeOverWarehouse, warehouseToReturnFrom } from './returnWarehouse';

/** A serial, lot or variant of a sold line, with its quantity in the main unit. */
export type SoldDetail = Partial<
  VariantQuantity & Pick<SerialOrLot, 'numarasi' | 'turu'> & { _key_scf_serilot: Linked<SerialOrLot> }
>;

/**
 * Asks the user which of a line's serials, lots or variants are returned, `quantity` in all at most, in the main unit.
 * Returns those that he has chosen, with their quantities in `miktar`, never []. Undefined if he leaves: the line isn't
 * returned.
 */
export type AskForReturnedDetails = (
  name: string,
  details: SoldDetail[],
  quantity: Big,
) => Promise<SoldDetail[] | undefined>;

/**
 * Returns the list of what the document's account has bought or sold and can still return, in all fiscal periods, with
 * the props to open it. Opens nothing. Undefined, after telling the user, as long as no account is chosen.
 */
export function soldLinesScreen({
  setup,
  app,
  session,
}: DocumentContext): [screen: string, opening: Row] | undefined {
  const account = session.document?._key_scf_carikart;
  if (!hasRef(account)) {
    app.showMessage('Önce cari hesap seçiniz.', 'Warning');
    return undefined;
  }
  const opening = {
    isMultiLookup: true,
    pageType: 'MLOOKUP',
    parameters: { isIade: true },
    defaultParam: { __tumdonemler: true },
    listFilter: [
      { field: '_key_scf_carikart', operator: '=', value: keyOf(account) },
      { field: 'iadekalanmiktar', operator: '>', value: 0 },
      { field: 'iptal', operator: '=', value: '-' },
      { field: 'turu', operator: 'IN', value: setup.subKind?.returnOf?.join(',') },
    ],
  };
  return [setup.type === 'FAT' ? 'Scf2290' : 'Scf2280Functional', opening];
}

/** Returns a line's amount without VAT and after its own discounts, in the main currency. */
function netAmountOf(line: DocumentLine): Big {
  const all = toBigOrZero(line.tutari);
  const base = line.kdvdurumu === 'D' ? all.times(100).div(toBigOrZero(line.kdv).plus(100)) : all;
  return base.minus(toBigOrZero(line.indirimtutari));
}

/**
 * Returns by how many percent the discounts on the whole document have reduced the price of each line: 5 for 5 %. 0
 * without such discounts.
 */
function documentDiscountPercent(sold: AnyDocumentHeader): Big {
  const items = sold.m_altlar ?? [];
  const discounts = items.filter(item => item.kalemturu === 'INDR');
  const net = (sold.m_kalemler ?? []).reduce<Big>((sum, line) => sum.plus(netAmountOf(line)), new Big(0));
  if (!discounts.length || net.lte(0)) return new Big(0);
  const rate = exchangeRateOrOne(sold.dovizkuru);
  const told = net.minus(toBigOrZero(sold.toplam).minus(toBigOrZero(sold.toplammasraf)).times(rate));
  const exact = sumField(discounts, 'tutar');
  const scale = exact.minus(told).abs().lte(rate.times('0.02')) ? 1 : divideOrZero(told, exact);
  let [all, left] = [net, new Big(100)];
  for (const { kalemturu, tutar } of items) {
    const sum = toBigOrZero(tutar).times(scale);
    // Costs that were added before a discount have become cheaper, too.
    if (kalemturu === 'INDR') left = left.minus(divideOrZero(left.times(sum), all));
    all = kalemturu === 'INDR' ? all.minus(sum) : all.plus(sum);
  }
  return new Big(100).minus(left).round(8);
}
/** Returns the exchange rate, 1 if there is none. */
const exchangeRateOrOne = (value: unknown): Big =>
  toBigOrZero(value).gt(0) ? toBigOrZero(value) : new Big(1);

/**
 * Returns the line's five discounts with a further one, as texts: { indirim1: '10', indirim2: '5', indirim3: '0', … }.
 * It gets the first free place or, if there is none, is combined with the last discount: 10 and 10 are 19. Changes
 * nothing in `line`.
 */
function discountsWithOneMore(
  line: Partial<Pick<DocumentLine, (typeof DISCOUNTS)[number]>>,
  percent: Big,
): Row {
  const own = DISCOUNTS.map(name => toBigOrZero(line[name]));
  const free = own.findIndex((_, at) => own.slice(at).every(percent => percent.eq(0)));
  const at = free < 0 ? own.length - 1 : free;
  const left = new Big(100).minus(own[at]!).times(new Big(100).minus(percent)).div(100);
  return Object.fromEntries(
    DISCOUNTS.map((name, n) => [name, (n === at ? new Big(100).minus(left) : own[n]!).round(8).toFixed()]),
  );
}

/**
 * Returns the average unit price of these variants, weighted by their quantities and rounded to ten decimals. 0 without
 * prices.
 */
const averagePriceOf = (variants: Partial<VariantQuantity>[]): Big =>
  divideOrZero(
    variants.reduce<Big>(
      (sum, { miktar, birimfiyati }) => sum.plus(toBigOrZero(miktar).times(toBigOrZero(birimfiyati))),
      new Big(0),
    ),
    sumField(variants, 'miktar'),
  ).round(10);

/**
 * Fetches the lines by which this sold line was returned before, in whichever document that isn't cancelled. [] if it
 * wasn't. Undefined without an answer, after the user has given up trying.
 */
async function fetchReturnedLines(
  context: DocumentContext,
  row: SoldLineRow,
): Promise<DocumentLine[] | undefined> {
  const { setup, app } = context;
  const link = returnedLineField(setup);
  const query = listArguments({
    filters: [listFilter(link, '=', row._key), listFilter('iptal', '=', '-')],
    params: { __tumdonemler: true },
  });
  const found = await withRetries(app.callServer)(`${setup.kind.table}_listele_ayrintili`, query);
  if (found.state === 'unknown') return undefined;
  const lines: DocumentLine[] = [];
  const read = new Set<string>();
  for (const { turu, [`_key_${setup.kind.table}`]: document } of rowsOf<Row>(found) ?? []) {
    const key = keyTextOf(document);
    if (read.has(key)) continue;
    read.add(key);
    const stored = await fetchStoredDocument(context, { type: setup.type, turu, key });
    if (stored === undefined) return undefined;
    if (stored) lines.push(...stored.m_kalemler.filter(one => sameRef(one[link], row)));
  }
  return lines;
}

/**
 * Returns the serials, lots and variants that haven't been returned yet, with what is left of their quantities. [] if
 * all were.
 */
function detailsNotReturned<D extends Row>(details: D[] = [], returned: Row[]): D[] {
  const back = returned.flatMap(({ m_varyantlar = [], m_seriler = [] }) => [...m_varyantlar, ...m_seriler]);
  return details.flatMap(one => {
    const its = back.filter(it => detailName(it) === detailName(one));
    const left = toBigOrZero(one.miktar).minus(sumField(its, 'miktar'));
    return left.gt(0) ? [{ ...one, miktar: left.toFixed() }] : [];
  });
}

/**
 * Creates the line that gives a sold one back, at the price and discounts that it was sold with; the caller adds it.
 * Asks the user which serials, lots or variants are returned if it isn't all. Undefined if he leaves, or the server
 * doesn't answer. Writes into `row` which of them can be returned, and the warehouse of its goods.
 */
async function createReturnLine(
  context: DocumentContext,
  row: SoldLineRow,
  sold: AnyDocumentHeader | false,
  askForDetails: AskForReturnedDetails,
): Promise<LineToAdd | undefined> {
  const soldLine = sold ? sold.m_kalemler?.find(one => sameKey(one._key, row._key)) : undefined;
  const line: Partial<AnyDocumentLine> | SoldLineRow = soldLine ?? row;
  const hasDetails = line.m_varyantlar?.length || line.m_seriler?.length;
  const returned = hasDetails ? await showWhileSending(fetchReturnedLines(context, row)) : [];
  if (!returned) return undefined;
  // Needed later by `findReturnProblem`, as the list has no variants and lots.
  row.m_seriler = detailsNotReturned(line.m_seriler, returned);
  row.m_varyantlar = detailsNotReturned(line.m_varyantlar, returned);
  // Needed later by `warehousesOfReturn`: the list shows the document's warehouse, and a line can have another.
  if (sold) row._key_sis_depo_source = warehouseKeyOf(context.setup, sold, soldLine);
  const { units, unitKey } = lineUnits(line);
  const [main] = units;
  const factor = divideOrZero(toBigOrZero(line.anamiktar), toBigOrZero(line.miktar));
  const mainUnits = factor.gt(0) ? factor : new Big(1);
  const typed = toBigOrZero(row.selectedMiktar);
  const isInMainUnit = row.selectedBirim === MAIN_UNIT && !!main && !sameKey(main[0], unitKey);
  const quantity = row.selectedBirim === MAIN_UNIT && !isInMainUnit ? typed.div(mainUnits) : typed;
  const linePrice = toBigOrZero(line.birimfiyati);
  const price = isInMainUnit ? linePrice.div(mainUnits).round(10) : linePrice;
  const averagePrice = averagePriceOf(line.m_varyantlar ?? []);
  // If a price was typed for the whole line, the variants' own prices are out of date.
  const haveOwnPrices = [averagePrice, averagePrice.times(mainUnits)].some(
    it => it.gt(0) && it.round(2).eq(linePrice.round(2)),
  );
  const priceOf = ({ birimfiyati }: SoldDetail): Big =>
    haveOwnPrices ? price.times(toBigOrZero(birimfiyati)).div(averagePrice).round(10) : price;

  const details: Record<string, SoldDetail[]> = {};
  for (const name of ['m_seriler', 'm_varyantlar'] as const) {
    const all: SoldDetail[] = row[name] ?? [];
    const detailQuantity = isInMainUnit ? quantity : quantity.times(mainUnits);
    // If only one was sold there is nothing to ask.
    const onlyDetail = line[name]?.length === 1 && [{ ...all[0]!, miktar: detailQuantity.toFixed() }];
    const returnedDetails: SoldDetail[] | undefined = sumField(all, 'miktar').lte(detailQuantity)
      ? all
      : onlyDetail || (await askForDetails(lineName(line), all, detailQuantity));
    if (!returnedDetails) return undefined;
    if (returnedDetails.length)
      details[name] = returnedDetails.map(detail => ({
        ...detail,
        ...(hasRef(detail._key_varyant) && { _key: keyOf(detail._key_varyant) }),
        ...(name === 'm_varyantlar' && { birimfiyati: priceOf(detail).toFixed() }),
      }));
  }
  const counted = Object.values(details)[0];
  const quantityOfDetails = counted && sumField(counted, 'miktar').div(isInMainUnit ? 1 : mainUnits);
  return {
    kalem_turu: line.kalemturu ?? 'MLZM',
    key: keyOf(line._key_kalemturu),
    birim_key: isInMainUnit ? main[0] : unitKey,
    [returnedLineField(context.setup)]: row._key,
    [warehouseField(context.setup)]: warehouseToReturnFrom(context, row._key_sis_depo_source),
    _key_sis_doviz: keyOf(line._key_sis_doviz),
    dovizkuru: line.dovizkuru,
    kdvdurumu: line.kdvdurumu,
    kdv: line.kdv,
    ...(line.kdvtevkifatkodu && { kdvtevkifatkodu: line.kdvtevkifatkodu }),
    // Setting the code changes the rate, so the rate comes after it.
    kdvtevkifatorani: line.kdvtevkifatorani,
    birimfiyati: (details.m_varyantlar ? averagePriceOf(details.m_varyantlar) : price).toFixed(),
    ...discountsWithOneMore(line, sold ? documentDiscountPercent(sold) : new Big(0)),
    miktar: (quantityOfDetails ?? quantity).round(10).toFixed(),
    ...details,
  };
}

/**
 * Returns why a line of the return can't be saved as it is now, as a text for the user: more than can be returned of
 * its sale. Undefined if it can, or if none of the `picked` sold lines belongs to it.
 */
export function findReturnProblem(
  context: DocumentContext,
  picked: SoldLineRow[],
  line: Partial<AnyDocumentLine>,
): string | undefined {
  const row = picked.find(({ _key }) => sameKey(_key, keyOf(line[returnedLineField(context.setup)])));
  return row && returnedLineProblem(row, line);
}

/**
 * Sends what the server hasn't taken over from the sold line by itself: unit, price, discounts, serials. Returns false
 * if not all of it could be set; the caller tells the user.
 */
async function copySoldValues(context: DocumentContext, id: LineId, wanted: LineToAdd): Promise<boolean> {
  const { session } = context;
  const { kalem_turu: _, key: __, birim_key, m_seriler, m_varyantlar, ...fields } = wanted;
  const unit = { _key_scf_kalem_birimleri: birim_key };
  const outcomes: CallOutcome[] = [];
  for (const [name, value] of Object.entries({ ...unit, ...fields })) {
    const line = session.findLine(id);
    if (!line) return false;
    const presentValue = name in unit ? lineUnits(line).unitKey : (line as Row)[name];
    const isDetail = name === 'miktar' && (line.m_seriler?.length || line.m_varyantlar?.length);
    if (value === undefined || isDetail || isSameValue(presentValue, value)) continue;
    outcomes.push(await callWithRetry(context, () => session.changeLine(id, name, value)));
  }
  if (m_seriler && !session.findLine(id)?.m_seriler?.length) {
    const codes = m_seriler.map((one: SoldDetail) => ({
      no: one._key_scf_serilot?.numarasi ?? one.numarasi,
      miktar: String(one.miktar),
      turu: one.turu,
      serilot_key: keyOf(one._key_scf_serilot),
    }));
    outcomes.push(await session.scanCodes('multi_serial', codes, id));
  }
  return outcomes.every(({ state }) => state === 'done');
}

/**
 * Returns whether two lines are the same product. False if both name variants or lots of it and have none in common.
 */
function isSameGoods(a: Partial<AnyDocumentLine>, b: Partial<AnyDocumentLine>): boolean {
  const [mine, its] = [a, b].map(({ m_varyantlar = [], m_seriler = [] }) =>
    [...m_varyantlar, ...m_seriler].map(detailName),
  ) as [string[], string[]];
  const isApart = mine.length && its.length && !mine.some(name => its.includes(name));
  return sameKey(keyOf(productOrServiceOf(a)), keyOf(productOrServiceOf(b))) && !isApart;
}

/**
 * Returns lines that were made from no sale although another line returns the same product from its sale: mostly one
 * piece that was scanned and then picked in the list. [] if there are none. `added`: which lines from a sale count; by
 * default all.
 */
export function linesReturnedTwice(
  { setup, session }: DocumentContext,
  added = session.state.lineIds,
): [LineId, AnyDocumentLine][] {
  const isFromSale = (line: Row) => hasRef(line[returnedLineField(setup)]);
  const fromSale = added.map(id => session.findLine(id) ?? {}).filter(isFromSale);
  return [...session.linesById()].filter(
    ([, line]) => !isFromSale(line) && fromSale.some(one => isSameGoods(one, line)),
  );
}

/**
 * Asks for each product that is returned twice now whether to delete its earlier line, which was scanned, and deletes
 * it on the server. What it had still counts as scanned. `added`: the new lines.
 */
async function offerToDeleteScannedLines(context: DocumentContext, added: LineId[]): Promise<void> {
  for (const [id, line] of linesReturnedTwice(context, added)) {
    const question = translate._('Bu ürün belgede zaten vardı. Önceki satır silinsin mi?');
    const text = `${lineName(line)}: ${formatNumber(toBigOrZero(line.miktar))}\n${question}`;
    if (
      (await confirm(context.app, 'Uyarı!', text, 'Warning', ['Evet', 'Hayır'])) &&
      (await deleteLine(context, id))
    )
      countReplacedLine(context, line);
  }
}

/**
 * Adds lines to the return that give back the picked sold ones, at the price paid then, and tells the user what
 * couldn't be taken over. May ask which exchange rate counts and which serials are returned. Leaves out, with a
 * message, what is in the document already. Returns the added lines; [] if none were, or if a sale couldn't be read for
 * lack of an answer.
 */
export async function addReturnLines(
  context: DocumentContext,
  rows: SoldLineRow[],
  askForDetails: AskForReturnedDetails,
): Promise<LineId[]> {
  const { app, session } = context;
  const link = returnedLineField(context.setup);
  const documents = new Map<string, AnyDocumentHeader | false>();
  const lines: LineToAdd[] = [];
  const sales: (AnyDocumentHeader | false)[] = [];
  for (const row of rows) {
    if (session.lines.some(line => sameKey(keyOf(line[link]), row._key))) {
      app.showMessage(
        `${soldLineName(row)}: ${translate._('zaten bu belgede, miktarını satırında değiştirin.')}`,
        'Warning',
      );
      continue;
    }
    const key = keyOf((row as Row)[`_key_${context.setup.kind.table}`]);
    if (!documents.has(String(key))) {
      const sold = await showWhileSending(
        fetchStoredDocument(context, { type: context.setup.type, turu: row.turu, key }),
      );
      if (sold === undefined) return [];
      documents.set(String(key), sold);
    }
    const sale = documents.get(String(key))!;
    const returnLine = await createReturnLine(context, row, sale, askForDetails);
    if (!returnLine) continue;
    lines.push(returnLine);
    sales.push(sale);
  }
  if ([...documents.values()].includes(false))
    await app.askUser(
      'Uyarı!',
      'İade edilen belgelerden biri okunamadı: belge indirimi satırlara yansımamış olabilir, fiyatları kontrol edin.',
      ['Tamam'],
      'Warning',
    );
  if (!lines.length) return [];
  await convertToReturnRate(context, lines, sales);
  await takeOverWarehouse(context, lines);
  const added = (await addLinesWithMaterials(context, lines)).map(({ id }) => id);
  const incompleteNames: string[] = [];
  for (const [at, line] of lines.entries()) {
    const isMirror = (id: LineId) => sameKey(keyOf(session.findLine(id)?.[link]), line[link]);
    const id = added.find(isMirror) ?? added[at];
    if (id !== undefined && !(await copySoldValues(context, id, line)))
      incompleteNames.push(lineName(session.findLine(id) ?? {}));
  }
  if (incompleteNames.length)
    await app.askUser(
      'Uyarı!',
      `${translate._('Satıştaki fiyat, indirim ya da seri tam aktarılamadı, satırı kontrol edin:')} ${incompleteNames.join(', ')}`,
      ['Tamam'],
      'Warning',
    );
  await offerToDeleteScannedLines(context, added);
  return added;
}
