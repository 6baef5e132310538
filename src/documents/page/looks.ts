import { bookableWarehouses, branchOfWarehouse, withDistinctNames } from '@/core/data';
import { LINE_AMOUNT_FIELDS } from '@/core/documentKinds';
import { isYes } from '@/core/flags';
import { keyOf, sameKey } from '@/core/keys';
import { toBig } from '@/core/numbers';
import { translate } from '@/core/translate';
import { choicesOf, type FieldDefinition, type Page, valueName } from '@/framework/form/template';
import type { FieldState, FieldStates } from '@/framework/form/types';
import { openDocumentForms } from '@/framework/records/recordForms';
import type { Row } from '@/framework/session/editingSession';
import { productOrServiceOf } from '@/framework/session/lineInfo';
import {
  branchField,
  cardField,
  depotField,
  type Entry,
  hasRef,
  invoicesOfGroup,
  isOff,
  isOpening,
  isPlain,
  isUnsaved,
  mayChangeDiscounts,
  mayChangeFooters,
  mayChangePrices,
  mayChangeRate,
  maySeeAmounts,
  returnLink,
  sameRef,
  withholds,
} from '../entry';

/** Several looks of the same fields as one; later ones win. */
export function merge(...all: FieldStates[]): FieldStates {
  const looks: FieldStates = {};
  for (const one of all)
    for (const [name, look] of Object.entries(one)) looks[name] = { ...looks[name], ...look };
  return looks;
}

const each = (names: string, look: FieldState): FieldStates =>
  Object.fromEntries(names.split(' ').map(name => [name, look]));

/** Defaults of the period and the company's main currency. */
export interface Settings {
  /** First day of the period. */
  periodStart: string;
  mainCurrency: unknown;
  warehouses: [key: any, label: string][];
}

/** Pages that show money. */
const isAmountPage = ({ pagename }: Page): boolean => /Toplam|İndirim|Stopaj/.test(pagename);

/** Brings the server's template into the screen's shape, once, before anything is drawn. */
export function documentPages(pages: Page[], of: Entry, { periodStart }: Settings): Page[] {
  const { table } = of.kind;
  const kept = pages.filter(
    page => (page.pagename !== 'Stopaj' || withholds(of)) && (maySeeAmounts(of) || !isAmountPage(page)),
  );
  for (const page of kept) {
    if (page.tagname === 'm_kalemler') page.showbarcode = true;
    if (page.pagename === 'Alt Toplamlar' && !isPlain(of))
      page.alanlar.unshift({
        fieldname: `${table}.aratoplam`,
        title: 'Ara Toplam',
        widgettype: 'numeric',
        default: '0.0',
        // As many decimals as the totals under it.
        precision: page.alanlar.find(one => one.widgettype === 'numeric')?.precision ?? 2,
        readonly: true,
        mandatory: false,
        show: true,
      });
  }
  const field = (name: string) =>
    kept.flatMap(page => page.alanlar).find(one => one.fieldname === `${table}.${name}`);
  const change = (name: string, by: Partial<FieldDefinition>) => Object.assign(field(name) ?? {}, by);
  if (isOpening(of)) {
    change('tarih', { default: periodStart });
    change('saat', { default: '00:00:00' });
  }
  change('turu', { default: of.turu });
  // Offers and orders are made for potential customers too.
  if (of.type === 'SIP' || of.type === 'TEK')
    change('_key_scf_carikart', { optional_parameters: { sifTur: of.turu, sifType: of.type } });
  return kept;
}

/** Mailboxes of an e-document: those to choose from, and behind them the chosen one. */
export const ALIASES = ['efatalias', 'eirsalias'];
const mailboxes = (doc: Row): FieldStates =>
  Object.fromEntries(
    ALIASES.filter(name => doc[name]?.length > 1).map(name => [name, { choices: doc[name].slice(0, -1) }]),
  );

const NEW_HIDDEN =
  'efatalias efaturavergimuafiyetkodu efaturavergimuafiyetsebebi earsivgonderimsekli earsivgonderimeposta ' +
  'earsivodemetarihi eirsalias _key_sis_data_earsivxslt _key_sis_data_efaturaxslt _key_sis_data_eirsaliyexslt';
const INVOICED_LOCKED =
  '_key_scf_carikart _key_sis_depo_source _key_sis_sube_source _key_scf_odeme_plani _key_sis_doviz dovizkuru';
const WITHHOLDING = ['stopajyuzde', 'stopajtutari'];

/** Lines taken from another document can bind the document to that one's account; what comes back is paid to its buyer. */
export function isAccountBound(of: Entry, lines: Row[] = []): boolean {
  if (lines.some(line => hasRef(line[returnLink(of)]))) return true;
  const [first] = lines;
  if (!first) return false;
  const bound = (name: string, parameter: string) => hasRef(first[name]) && isYes(of.par(parameter));
  if (of.type === 'FAT')
    return (
      bound('_key_scf_irsaliye_kalemi', 'scf.fatura.irsaliye.carikilitleme') ||
      bound('_key_scf_siparis_kalemi', 'scf.fatura.siparis.carikilitleme')
    );
  return of.type === 'IRS' && bound('_key_scf_siparis_kalemi', 'scf.irsaliye.siparis.carikilitleme');
}

/** How the document's numbers are drawn. Purchases carry the number that the supplier gave them. */
function numberSeries(of: Entry, doc: Row): FieldStates {
  const { type, sub, kind } = of;
  const subekey = keyOf(doc[branchField(of)]);
  const depokey = keyOf(doc[depotField(of)]);
  const invoice = type === 'FAT' && sub?.group;
  const filters = invoice && [
    { field: '_key_sis_sube_source', operator: '=', value: subekey },
    { field: 'turu', operator: 'IN', value: invoicesOfGroup(invoice).join(',') },
  ];
  const letter = invoice === 'borc' ? 'S' : 'A';
  // Another branch has other numbers. But a field that draws none by itself holds a typed one, and what is stored keeps its own.
  const series = (more?: Row): FieldState => ({
    numberSeries: {
      subekey,
      depokey,
      ...(filters && { filters }),
      ...more,
      widgetUpdate: isUnsaved(of) && more?.getDataOnStart !== false,
    },
  });
  const supplied = (type === 'FAT' || type === 'IRS') && sub?.side === 'A';
  return {
    fisno: series(),
    kasafisno: series(),
    belgeno: series({
      ...(invoice && { templateType: `FAT_${letter}_BELGENO` }),
      getDataOnStart: !!kind.numberParameter && isYes(of.par(kind.numberParameter)),
    }),
    belgeno2: series({
      ...(invoice && { templateType: `FAT_${letter}_FATURANO` }),
      ...(supplied && { getDataOnStart: false }),
    }),
  };
}

/**
 * The warehouses that its branches leave to choose from. Goods go to any that the form's description offers, also where the user
 * doesn't work himself: of those nobody knows the branch here.
 */
export function placesIn(of: Entry, pages: Page[]): (doc: Row) => FieldStates {
  const fields = pages.flatMap(page => (page.tagname ? [] : page.alanlar));
  const target = fields.find(({ fieldname }) => valueName(fieldname) === '_key_sis_depo_dest');
  const targets = withDistinctNames(target ? choicesOf(target) : []);
  const branches = targets.map(([key]) => branchOfWarehouse(key));
  return doc => {
    const to = doc._key_sis_sube_dest;
    const fits = (branch?: unknown) => !hasRef(to) || !branch || sameRef(branch, to);
    return {
      [depotField(of)]: { choices: bookableWarehouses(doc[branchField(of)]) },
      ...(target && { _key_sis_depo_dest: { choices: targets.filter((_, at) => fits(branches[at])) } }),
    };
  };
}

/** What the header's fields look like for a document as it stands now. */
export function headerLook(of: Entry, doc: Row, { mainCurrency }: Settings): FieldStates {
  const { type, turu, sub, kind } = of;
  const invoiced = type === 'IRS' && of.row.__fatura === 'F';
  const numbers = numberSeries(of, doc);
  const looks: FieldStates = {
    ...numbers,
    fisno: { ...numbers.fisno, required: true },
    ...each('tarih saat', { required: true, clearable: false }),
    sontarih: { clearable: false },
    turu: { locked: true },
    karsifirma: { shown: type === 'IRS' && ['2', '3', '13'].includes(turu) },
    ...each(WITHHOLDING.join(' '), { shown: (type === 'FAT' || type === 'SIP') && withholds(of) }),
    dovizkuru: { locked: !mayChangeRate(of) || sameKey(keyOf(doc._key_sis_doviz), mainCurrency) },
  };
  if (type === 'FAT') {
    Object.assign(
      looks,
      of.cash
        ? { _key_scf_kasa: { required: true, locked: of.mode === 'Modify' && !of.copy } }
        : each('_key_scf_kasa _key_sis_ozelkod_kasafisi _key_sis_seviyekodu_kasafisi kasafisno', {
            shown: false,
          }),
    );
    if (of.mode === 'New') Object.assign(looks, each(NEW_HIDDEN, { shown: false }));
    looks.efaturavergimuafiyetkodu = { ...looks.efaturavergimuafiyetkodu, lookupScreen: 'sis9150i' };
  }
  // Their list asks for the same right.
  if ((type === 'SIP' || type === 'TEK') && !of.may(String(openDocumentForms[type].changeApprovedRight)))
    looks.onay = { locked: true };
  if (type === 'MAL') {
    if (turu === '1') looks._key_sis_depo_dest = { required: true };
    else Object.assign(looks, each('_key_sis_sube_dest _key_sis_depo_dest', { shown: false }));
    if (isOpening(of))
      Object.assign(looks, each('tarih saat', { locked: true, required: true, clearable: false }));
  }

  const account = keyOf(doc._key_scf_carikart);
  const code = hasRef(account) ? doc._key_scf_carikart?.carikartkodu : undefined;
  const ofAccount: FieldState = { lookupFilter: code ? [['carikartkodu', '=', code]] : [] };
  looks._key_scf_carikart_adresleri = ofAccount;
  looks._key_scf_carikart_yetkili = ofAccount;
  looks._key_scf_carikart = {
    locked: of.parameters.fromDagitim || isAccountBound(of, doc.m_kalemler) ? true : undefined,
  };

  Object.assign(looks, merge(looks, mailboxes(doc)));

  const codes = sub?.side && kind.specialCodeKinds?.[sub.side];
  if (codes)
    for (let n = 1; n <= 10; n++) looks[`_key_sis_ozelkod${n}`] = { lookupFilter: [['turkodu', '=', codes]] };
  const potential = of.parameters.isPotansiyel && of.parameters.potansiyelData?.__carikodu;
  if (potential) looks._key_miy_firsat = { lookupFilter: [['carikartkodu', '=', potential]] };

  if (invoiced) for (const name of INVOICED_LOCKED.split(' ')) looks[name] = { ...looks[name], locked: true };
  return looks;
}

interface LineState {
  looks: FieldStates;
  /** The line can only be looked at. */
  locked: boolean;
  /** Why, where the user couldn't know. */
  reason?: string;
}

/** A line that other documents or conditions depend on is not changed any more. */
export function lockOf(of: Entry, line: Row): Omit<LineState, 'looks'> {
  const count = (value: unknown) => Math.trunc(Number(value)) || 0;
  if (of.type === 'TLP') {
    if (count(line.siparismiktari)) return { locked: true, reason: 'Siparişe aktarılmış. Değiştirilemez!' };
    if (count(line.teklifmiktari)) return { locked: true, reason: 'Teklife aktarılmış. Değiştirilemez!' };
  }
  const promoted = isOff(of, 'scf.sif.promosyon.degistir') && hasRef(line._key_scf_promosyon);
  const transferred =
    (of.type === 'FAT' || of.type === 'IRS') &&
    hasRef(line._key_scf_siparis_kalemi) &&
    !isYes(of.par('scf.siparis.aktarilansatirlaridegistirme'));
  // The customer has agreed to its prices.
  const offered = of.parameters.aktarType === 'TEK';
  if (promoted) return { locked: true, reason: 'Promosyon uygulanan satır değiştirilemez.' };
  if (transferred) return { locked: true, reason: 'Siparişten gelen satır değiştirilemez.' };
  return offered ? { locked: true, reason: 'Tekliften gelen satır değiştirilemez.' } : { locked: false };
}

/** What a line's fields look like for this user and this line. Later rules win over earlier ones. */
export function lineLook(of: Entry, line: Row, { mainCurrency }: Settings): LineState {
  const { type, turu, sub } = of;
  const discounts = mayChangeDiscounts(of);
  const prices = mayChangePrices(of);
  const taxes = mayChangeFooters(of);
  const card = cardField(of);
  const looks: FieldStates = {};
  const put = (names: string, look: FieldState) => {
    for (const name of names.split(' ')) looks[name] = { ...looks[name], ...look };
  };

  put('kalemturu kdvtevkifatkodu kdvtevkifatorani', { locked: true });
  put('_key_kalemturu _key_scf_stokkart', { required: true, clearable: false });
  put('indirim1 indirim2 indirim3 indirim4 indirim5 indirimtutari indirimtoplam', { locked: !discounts });
  // 75 000 off a price with its VAT would take 82 500 off.
  if (line.kdvdurumu === 'D') put('indirimtutari', { title: 'İndirim Tutarı (KDV hariç)' });
  put('kdvtutari', { locked: !discounts || !taxes });
  put('birimfiyati tutari', { locked: !prices });
  // The same price in other words.
  if (!prices) put('yerelbirimfiyati anabirimfiyati', { locked: true });
  put('_key_sis_doviz', { locked: !taxes });
  put('dovizkuru', {
    locked: !mayChangeRate(of) || sameKey(keyOf(line._key_sis_doviz), mainCurrency),
  });
  if (['SIP', 'TEK', 'IRS', 'FAT'].includes(type)) put('kdvdurumu kdv', { locked: !taxes });
  if (type === 'SIP' || type === 'TEK') put('kdvtevkifatorani', { locked: !taxes });
  put('ovorantutari ovtutartutari ovtutartutari2 ovtoplamtutari ovkdvoran ovkdvtutar ovmanuel', {
    locked: !taxes,
  });

  for (let n = 1; n <= 5; n++)
    put(`ozelalan${n}`, { shown: !sub?.priceDifference && isYes(of.par(`scf.sif.özelalan.${n}.kullan`)) });
  if (type === 'MAL' && (turu === '10' || turu === '11')) put('miktar', { shown: false });
  if (sub?.priceDifference) put('_key_scf_kalem_birimleri miktar birimfiyati', { shown: false });
  if (!(type === 'SIP' && sub?.side === 'S')) put('rezervasyon', { shown: false });
  if (isYes(line._key_scf_fiyatkart?.siffiyatdegistir))
    put('birimfiyati yerelbirimfiyati anabirimfiyati kdv kdvdurumu tutari', { locked: true });

  const service = sub?.service || (!!line.kalemturu && line.kalemturu !== 'MLZM');
  put(
    card,
    service
      ? { lookupScreen: 'scf2800', lookupField: 'hizmetkartkodu', title: 'Hizmet Kodu' }
      : { lookupScreen: 'scf2300', lookupField: 'stokkartkodu', title: 'Stok Kodu' },
  );
  const units = '_key_scf_kalem_birimleri';
  if (line.m_seriler?.length) put(`${units} _key_kalemturu _key_scf_stokkart`, { locked: true });
  else if (line.m_varyantlar?.length)
    put(`miktar ${units} _key_kalemturu _key_scf_stokkart`, { locked: true });
  // What comes back at the price of its sale is what was sold then.
  if ((type === 'SIP' && Number(line.sevkedilenmiktar) > 0) || hasRef(line[returnLink(of)]))
    put('_key_kalemturu _key_scf_stokkart', { locked: true });
  if (!maySeeAmounts(of)) put(LINE_AMOUNT_FIELDS.join(' '), { shown: false });

  return { looks, ...(of.linesLocked ? { locked: true } : lockOf(of, line)) };
}

/** Laid over a template when only some fields may still be changed. */
export const allLockedBut = (pages: Page[], free: string[]): FieldStates =>
  Object.fromEntries(
    pages
      .flatMap(page => page.alanlar)
      .map(({ fieldname }) => fieldname.slice(fieldname.indexOf('.') + 1))
      .map(name => [name, { locked: !free.includes(name) }]),
  );

interface QuantityNotice {
  text: string;
  /** As a dialog that has to be closed, not as a line on the info panel. */
  loud: boolean;
}

/** The parameter that says what happens to more than was ordered: "2" warns, "3" refuses it. */
export const pendingCheck = ({ sub }: Pick<Entry, 'sub'>): string =>
  `scf.siparis.bekleyenmiktar${sub?.side === 'S' ? 'satis' : 'alim'}kontrol`;

/**
 * A line taken over from an order knows how much is still expected. The checks only inform: the quantity is
 * sent all the same.
 */
export function quantityNotices(of: Entry, line: Row, entered: unknown): QuantityNotice[] {
  const pending = toBig(line.siparismiktar);
  const quantity = toBig(entered);
  const side = of.sub?.side;
  if (String(line.siparisbarkod) !== '1' || !pending?.gt(0) || !quantity || !side) return [];
  if (of.type !== 'FAT' && of.type !== 'IRS') return [];
  const loudKind = of.par('scf.siparis.bekleyenmiktaralimkontroluyarituru');
  const more = pendingCheck(of);
  const less = side === 'S' ? 'scf02401.1' : 'scf02400.1';
  const greater =
    side === 'S'
      ? 'Satışlarda girilen miktar, bekleyen miktardan büyük olamaz! '
      : 'Alımlarda girilen miktar, bekleyen miktardan büyük olamaz! ';
  const checks: [applies: boolean, parameter: string, text: string][] = [
    [quantity.gt(pending), more, greater],
    [quantity.lt(pending), `${more}.girilenmiktarkucukse`, less],
  ];
  return checks.flatMap(([applies, parameter, text]) => {
    const answer = of.par(parameter);
    if (!applies || (answer !== '2' && answer !== '3')) return [];
    return [
      {
        text: `${translate._(text)}(${productOrServiceOf(line).aciklama ?? ''})`,
        loud: answer === '3' && loudKind !== '0',
      },
    ];
  });
}
