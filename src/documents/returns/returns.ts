import { showWhileSending } from '@/core/infoPanel';
import { keyOf, sameKey } from '@/core/keys';
import { Big, divideOrZero, formatNumber, sumField, toBigOrZero } from '@/core/numbers';
import type {
  AnyDocumentHeader,
  AnyDocumentLine,
  DocumentLine,
  VariantQuantity,
} from '@/core/records/documents';
import { translate } from '@/core/translate';
import { type CallOutcome, listArguments, rowsOf, withRetries } from '@/core/webservice';
import type { DocumentContext } from '@/documents/documentContext';
import { hasRef, keyTextOf, listFilter, returnedLineField, sameRef } from '@/documents/documentSetup';
import { convertToReturnRate } from '@/documents/form/exchangeRates';
import { deleteLine } from '@/documents/lines/lineChanges';
import { isSameValue } from '@/framework/sending/compare';
import { callWithRetry, confirm } from '@/framework/session/editContext';
import type { LineId, Row } from '@/framework/session/editingSession';
import { detailName, lineName, lineUnits, productOrServiceOf } from '@/framework/session/lineInfo';
import { fetchStoredDocument } from '../documentSession';
import { addLines } from '../scan/scan';
import { excessOf, MAIN, nameOf, type SoldLineRow } from './left';

/** Which of a line's serials, lots or variants go back, where not all do; undefined: none, the line stays out. */
export type ChooseDetails = (name: string, details: Row[], most: Big) => Promise<Row[] | undefined>;

const DISCOUNTS = ['indirim1', 'indirim2', 'indirim3', 'indirim4', 'indirim5'] as const;

/** Return documents take their lines from what the account bought or sold: the list that shows it, and what of it. */
export function soldLines({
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
    widgetData: [],
    parameters: { isIade: true },
    defaultParam: { __tumdonemler: true },
    multiLookupParameter: {
      fieldname: 'scf_teklif_kalemi._key_stoklar',
      targetresultkey: 'stokkartkodu',
      increase: true,
    },
    listFilter: [
      { field: '_key_scf_carikart', operator: '=', value: keyOf(account) },
      { field: 'iadekalanmiktar', operator: '>', value: 0 },
      { field: 'iptal', operator: '=', value: '-' },
      { field: 'turu', operator: 'IN', value: setup.subKind?.returnOf?.join(',') },
    ],
  };
  return [setup.type === 'FAT' ? 'Scf2290' : 'Scf2280Functional', opening];
}

/** Without VAT and after the line's own discounts, in the company's currency. */
function netOf(line: DocumentLine): Big {
  const all = toBigOrZero(line.tutari);
  const base = line.kdvdurumu === 'D' ? all.times(100).div(toBigOrZero(line.kdv).plus(100)) : all;
  return base.minus(toBigOrZero(line.indirimtutari));
}

/**
 * Percentage by which the discounts on the whole document have made each of its lines cheaper. The items tell it to the last
 * place, where they are in the same currency as the lines; the document's total only to its cents.
 */
function sharedDiscount(sold: AnyDocumentHeader): Big {
  const items = sold.m_altlar ?? [];
  const discounts = items.filter(item => item.kalemturu === 'INDR');
  const net = (sold.m_kalemler ?? []).reduce<Big>((sum, line) => sum.plus(netOf(line)), new Big(0));
  if (!discounts.length || net.lte(0)) return new Big(0);
  const rate = toRate(sold.dovizkuru);
  const told = net.minus(toBigOrZero(sold.toplam).minus(toBigOrZero(sold.toplammasraf)).times(rate));
  const exact = sumField(discounts, 'tutar');
  const scale = exact.minus(told).abs().lte(rate.times('0.02')) ? 1 : divideOrZero(told, exact);
  let [all, left] = [net, new Big(100)];
  for (const { kalemturu, tutar } of items) {
    const sum = toBigOrZero(tutar).times(scale);
    // Freight that was added before a discount has become cheaper with the goods.
    if (kalemturu === 'INDR') left = left.minus(divideOrZero(left.times(sum), all));
    all = kalemturu === 'INDR' ? all.minus(sum) : all.plus(sum);
  }
  return new Big(100).minus(left).round(8);
}
const toRate = (value: unknown): Big => (toBigOrZero(value).gt(0) ? toBigOrZero(value) : new Big(1));

/** The line's discounts with one more: in the first free place, else joined to the last. */
function discountsWith(line: Partial<Pick<DocumentLine, (typeof DISCOUNTS)[number]>>, more: Big): Row {
  const own = DISCOUNTS.map(name => toBigOrZero(line[name]));
  const free = own.findIndex((_, at) => own.slice(at).every(percent => percent.eq(0)));
  const at = free < 0 ? own.length - 1 : free;
  const left = new Big(100).minus(own[at]!).times(new Big(100).minus(more)).div(100);
  return Object.fromEntries(
    DISCOUNTS.map((name, n) => [name, (n === at ? new Big(100).minus(left) : own[n]!).round(8).toFixed()]),
  );
}

/** What one of these variants costs on average: each can have a price of its own. */
const averageOf = (variants: Partial<VariantQuantity>[]): Big =>
  divideOrZero(
    variants.reduce<Big>(
      (sum, { miktar, birimfiyati }) => sum.plus(toBigOrZero(miktar).times(toBigOrZero(birimfiyati))),
      new Big(0),
    ),
    sumField(variants, 'miktar'),
  ).round(10);

/** What has come back of a sold line before, in whichever return; undefined without an answer. */
async function returnedOf(context: DocumentContext, row: SoldLineRow): Promise<DocumentLine[] | undefined> {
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

/** Which sizes, lots and serials of a sold line are still with the customer: its list only tells how much of all of them. */
function leftIn<D extends Row>(details: D[] = [], returned: Row[]): D[] {
  const back = returned.flatMap(({ m_varyantlar = [], m_seriler = [] }) => [...m_varyantlar, ...m_seriler]);
  return details.flatMap(one => {
    const its = back.filter(it => detailName(it) === detailName(one));
    const left = toBigOrZero(one.miktar).minus(sumField(its, 'miktar'));
    return left.gt(0) ? [{ ...one, miktar: left.toFixed() }] : [];
  });
}

/** A sold line turned round: as much of it as goes back, at what it has cost. The order is that in which values follow. */
async function mirrorOf(
  context: DocumentContext,
  row: SoldLineRow,
  sold: AnyDocumentHeader | false,
  choose: ChooseDetails,
): Promise<Row | undefined> {
  const own = sold ? sold.m_kalemler?.find(one => sameKey(one._key, row._key)) : undefined;
  const line: Partial<AnyDocumentLine> | SoldLineRow = own ?? row;
  const isCounted = line.m_varyantlar?.length || line.m_seriler?.length;
  const returned = isCounted ? await showWhileSending(returnedOf(context, row)) : [];
  if (!returned) return undefined;
  // The list tells no sizes and lots: whoever corrects the line later is held to those that are left.
  row.m_seriler = leftIn(line.m_seriler, returned);
  row.m_varyantlar = leftIn(line.m_varyantlar, returned);
  const { units, unitKey } = lineUnits(line);
  const [main] = units;
  const factor = divideOrZero(toBigOrZero(line.anamiktar), toBigOrZero(line.miktar));
  const one = factor.gt(0) ? factor : new Big(1);
  const typed = toBigOrZero(row.selectedMiktar);
  const inMain = row.selectedBirim === MAIN && !!main && !sameKey(main[0], unitKey);
  const quantity = row.selectedBirim === MAIN && !inMain ? typed.div(one) : typed;
  const sum = toBigOrZero(line.birimfiyati);
  const price = inMain ? sum.div(one).round(10) : sum;
  const average = averageOf(line.m_varyantlar ?? []);
  // Where a price was typed for all of them, theirs are from before.
  const hasOwn = [average, average.times(one)].some(it => it.gt(0) && it.round(2).eq(sum.round(2)));
  const priceOf = ({ birimfiyati }: Row): Big =>
    hasOwn ? price.times(toBigOrZero(birimfiyati)).div(average).round(10) : price;

  const details: Record<string, Row[]> = {};
  for (const name of ['m_seriler', 'm_varyantlar'] as const) {
    const all: Row[] = row[name] ?? [];
    const most = inMain ? quantity : quantity.times(one);
    // Where the others have come back before, whoever holds one of those would give back what is left.
    const only = line[name]?.length === 1 && [{ ...all[0]!, miktar: most.toFixed() }];
    const back: Row[] | undefined = sumField(all, 'miktar').lte(most)
      ? all
      : only || (await choose(lineName(line), all, most));
    if (!back) return undefined;
    if (back.length)
      details[name] = back.map(one => ({
        ...one,
        ...(hasRef(one._key_varyant) && { _key: keyOf(one._key_varyant) }),
        ...(name === 'm_varyantlar' && { birimfiyati: priceOf(one).toFixed() }),
      }));
  }
  const counted = Object.values(details)[0];
  const inDetail = counted && sumField(counted, 'miktar').div(inMain ? 1 : one);
  return {
    kalem_turu: line.kalemturu ?? 'MLZM',
    key: keyOf(line._key_kalemturu),
    birim_key: inMain ? main[0] : unitKey,
    [returnedLineField(context.setup)]: row._key,
    _key_sis_doviz: keyOf(line._key_sis_doviz),
    dovizkuru: line.dovizkuru,
    kdvdurumu: line.kdvdurumu,
    kdv: line.kdv,
    ...(line.kdvtevkifatkodu && { kdvtevkifatkodu: line.kdvtevkifatkodu }),
    // A code brings a rate of its own: the one that was sold with comes after it.
    kdvtevkifatorani: line.kdvtevkifatorani,
    birimfiyati: (details.m_varyantlar ? averageOf(details.m_varyantlar) : price).toFixed(),
    ...discountsWith(line, sold ? sharedDiscount(sold) : new Big(0)),
    miktar: (inDetail ?? quantity).round(10).toFixed(),
    ...details,
  };
}

/** Why a line can't go back as it is now, by the rows that were picked. */
export function tooMuch(
  context: DocumentContext,
  picked: SoldLineRow[],
  line: Partial<AnyDocumentLine>,
): string | undefined {
  const row = picked.find(({ _key }) => sameKey(_key, keyOf(line[returnedLineField(context.setup)])));
  return row && excessOf(row, line);
}

/** Gives an added line what the server hasn't taken over from the sold one by itself. False: not all of it went in. */
async function complete(context: DocumentContext, id: LineId, wanted: Row): Promise<boolean> {
  const { session } = context;
  const { kalem_turu: _, key: __, birim_key, m_seriler, m_varyantlar, ...fields } = wanted;
  const unit = { _key_scf_kalem_birimleri: birim_key };
  const outcomes: CallOutcome[] = [];
  for (const [name, value] of Object.entries({ ...unit, ...fields })) {
    const line = session.findLine(id);
    if (!line) return false;
    const now = name in unit ? lineUnits(line).unitKey : (line as Row)[name];
    const isDetail = name === 'miktar' && (line.m_seriler?.length || line.m_varyantlar?.length);
    if (value === undefined || isDetail || isSameValue(now, value)) continue;
    outcomes.push(await callWithRetry(context, () => session.changeLine(id, name, value)));
  }
  if (m_seriler && !session.findLine(id)?.m_seriler?.length) {
    const codes = m_seriler.map((one: Row) => ({
      no: one._key_scf_serilot?.numarasi ?? one.numarasi,
      miktar: String(one.miktar),
      turu: one.turu,
      serilot_key: keyOf(one._key_scf_serilot),
    }));
    outcomes.push(await session.scanCodes('multi_serial', codes, id));
  }
  return outcomes.every(({ state }) => state === 'done');
}

/** Another size or lot of the same goods is another piece. */
function isSameGoods(a: Partial<AnyDocumentLine>, b: Partial<AnyDocumentLine>): boolean {
  const [mine, its] = [a, b].map(({ m_varyantlar = [], m_seriler = [] }) =>
    [...m_varyantlar, ...m_seriler].map(detailName),
  ) as [string[], string[]];
  const isApart = mine.length && its.length && !mine.some(name => its.includes(name));
  return sameKey(keyOf(productOrServiceOf(a)), keyOf(productOrServiceOf(b))) && !isApart;
}

/** Goods that come back with their sale, and once more without it: mostly that is one piece. */
export function backTwice(
  { setup, session }: DocumentContext,
  added = session.state.lineIds,
): [LineId, Row][] {
  const isPicked = (line: Row) => hasRef(line[returnedLineField(setup)]);
  const picked = added.map(id => session.findLine(id) ?? {}).filter(isPicked);
  return [...session.linesById()].filter(
    ([, line]) => !isPicked(line) && picked.some(one => isSameGoods(one, line)),
  );
}

/** Who scans what lies on the counter and then picks its sale would pay it back twice. */
async function askForScanned(context: DocumentContext, added: LineId[]): Promise<void> {
  for (const [id, line] of backTwice(context, added)) {
    const question = translate._('Bu ürün belgede zaten vardı. Önceki satır silinsin mi?');
    const text = `${lineName(line)}: ${formatNumber(toBigOrZero(line.miktar))}\n${question}`;
    if (await confirm(context.app, 'Uyarı!', text, 'Warning', ['Evet', 'Hayır']))
      await deleteLine(context, id);
  }
}

/** Sold lines come back as their mirror: what was paid for them is what is given back. */
export async function returnLines(
  context: DocumentContext,
  rows: SoldLineRow[],
  choose: ChooseDetails,
): Promise<LineId[]> {
  const { app, session } = context;
  const link = returnedLineField(context.setup);
  const documents = new Map<string, AnyDocumentHeader | false>();
  const lines: Row[] = [];
  const sales: (AnyDocumentHeader | false)[] = [];
  for (const row of rows) {
    if (session.lines.some(line => sameKey(keyOf(line[link]), row._key))) {
      app.showMessage(
        `${nameOf(row)}: ${translate._('zaten bu belgede, miktarını satırında değiştirin.')}`,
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
    const mirror = await mirrorOf(context, row, sale, choose);
    if (!mirror) continue;
    lines.push(mirror);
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
  const added = (await addLines(context, lines)).map(({ id }) => id);
  const partly: string[] = [];
  for (const [at, line] of lines.entries()) {
    const isMirror = (id: LineId) => sameKey(keyOf(session.findLine(id)?.[link]), line[link]);
    const id = added.find(isMirror) ?? added[at];
    if (id !== undefined && !(await complete(context, id, line)))
      partly.push(lineName(session.findLine(id) ?? {}));
  }
  if (partly.length)
    await app.askUser(
      'Uyarı!',
      `${translate._('Satıştaki fiyat, indirim ya da seri tam aktarılamadı, satırı kontrol edin:')} ${partly.join(', ')}`,
      ['Tamam'],
      'Warning',
    );
  await askForScanned(context, added);
  return added;
}
