import { bookableWarehouses, branchOfWarehouse, withDistinctNames } from '@/core/data';
import { LINE_AMOUNT_FIELDS } from '@/core/documentKinds';
import { isYes } from '@/core/flags';
import { keyOf, sameKey } from '@/core/keys';
import { toBig } from '@/core/numbers';
import type { AnyDocumentHeader, AnyDocumentLine } from '@/core/records/documents';
import { translate } from '@/core/translate';
import { choicesOf, type FieldDefinition, type Page, valueName } from '@/framework/form/template';
import type { FieldState, FieldStates } from '@/framework/form/types';
import { statesFor } from '@/framework/form/vouchers';
import { openDocumentForms } from '@/framework/records/recordForms';
import type { Row } from '@/framework/session/editingSession';
import { productOrServiceOf } from '@/framework/session/lineInfo';
import {
  branchField,
  type DocumentSetup,
  hasOnlyProducts,
  hasRef,
  invoiceKindsOfGroup,
  isNewOrCopy,
  isOpeningStockSlip,
  isParameterOff,
  mayChangeDiscounts,
  mayChangeExchangeRate,
  mayChangeFooters,
  mayChangePrices,
  maySeeAmounts,
  productOrServiceField,
  returnedLineField,
  sameRef,
  usesWithholding,
  warehouseField,
} from '../documentSetup';

/**
 * Returns several field states as one. If two of them say the same of a field, such as `locked`, the later one wins;
 * the rest of both stays.
 */
export function mergeFieldStates(...all: FieldStates[]): FieldStates {
  const merged: FieldStates = {};
  for (const one of all)
    for (const [name, state] of Object.entries(one)) merged[name] = { ...merged[name], ...state };
  return merged;
}

/**
 * Values of a document's header, some of them as the form has them: linked records are records in the session, and keys
 * where the user has just chosen another one.
 */
export type HeaderValues = Partial<Record<keyof AnyDocumentHeader, any>>;

/** The company's settings that documents need. */
export interface DocumentSettings {
  /** First day of the fiscal period. */
  periodStart: string;
  /** Key of the main currency. */
  mainCurrency: unknown;
  /** All warehouses of all branches. */
  warehouses: [key: any, label: string][];
}

const isAmountPage = ({ pagename }: Page): boolean => /Toplam|İndirim|Stopaj/.test(pagename);

/**
 * Returns the pages of the server's template that this user gets to see: without totals if he may not see amounts, and
 * without withheld tax if the company has none. Changes their fields in place, adding the subtotal and some defaults,
 * so call it only once for each template.
 */
export function prepareDocumentPages(
  pages: Page[],
  setup: DocumentSetup,
  { periodStart }: DocumentSettings,
): Page[] {
  const { table } = setup.kind;
  const shownPages = pages.filter(
    page =>
      (page.pagename !== 'Stopaj' || usesWithholding(setup)) && (maySeeAmounts(setup) || !isAmountPage(page)),
  );
  for (const page of shownPages) {
    if (page.tagname === 'm_kalemler') page.showbarcode = true;
    if (page.pagename === 'Alt Toplamlar' && !hasOnlyProducts(setup))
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
  const findField = (name: string) =>
    shownPages.flatMap(page => page.alanlar).find(one => one.fieldname === `${table}.${name}`);
  const changeField = (name: string, by: Partial<FieldDefinition>) =>
    Object.assign(findField(name) ?? {}, by);
  if (isOpeningStockSlip(setup)) {
    changeField('tarih', { default: periodStart });
    changeField('saat', { default: '00:00:00' });
  }
  changeField('turu', { default: setup.turu });
  // Offers and orders are made for potential customers too.
  if (setup.type === 'SIP' || setup.type === 'TEK')
    changeField('_key_scf_carikart', { optional_parameters: { sifTur: setup.turu, sifType: setup.type } });
  return shownPages;
}

/** Fields with the account's mailboxes for electronic documents: a list of which the last entry is the selected one. */
export const MAILBOX_FIELDS: readonly (keyof AnyDocumentHeader)[] = ['efatalias', 'eirsalias'];
/**
 * Returns which of its mailboxes for electronic documents the user can choose, if the account has several. {}
 * otherwise.
 */
const mailboxFieldStates = (doc: HeaderValues): FieldStates =>
  Object.fromEntries(
    MAILBOX_FIELDS.filter(name => doc[name]?.length > 1).map(name => [
      name,
      { choices: doc[name].slice(0, -1) },
    ]),
  );

/** Fields that a new invoice doesn't show, separated by spaces. */
const HIDDEN_IN_NEW_INVOICES =
  'efatalias efaturavergimuafiyetkodu efaturavergimuafiyetsebebi earsivgonderimsekli earsivgonderimeposta ' +
  'earsivodemetarihi eirsalias _key_sis_data_earsivxslt _key_sis_data_efaturaxslt _key_sis_data_eirsaliyexslt';
/** Fields of a dispatch note that can't be changed once it is invoiced. */
const LOCKED_WHEN_INVOICED =
  '_key_scf_carikart _key_sis_depo_source _key_sis_sube_source _key_scf_odeme_plani _key_sis_doviz dovizkuru';
const WITHHOLDING = 'stopajyuzde stopajtutari';

/**
 * Returns whether the account can't be changed any more because of the lines: some give back what was sold, or they
 * come from an order or dispatch note and the company locks the account then. False without lines.
 */
export function isAccountFixed(
  setup: DocumentSetup,
  lines: readonly Partial<AnyDocumentLine>[] = [],
): boolean {
  if (lines.some(line => hasRef(line[returnedLineField(setup)]))) return true;
  const [first] = lines;
  if (!first) return false;
  const isLockedBy = (name: keyof AnyDocumentLine, parameter: string) =>
    hasRef(first[name]) && isYes(setup.parameter(parameter));
  if (setup.type === 'FAT')
    return (
      isLockedBy('_key_scf_irsaliye_kalemi', 'scf.fatura.irsaliye.carikilitleme') ||
      isLockedBy('_key_scf_siparis_kalemi', 'scf.fatura.siparis.carikilitleme')
    );
  return setup.type === 'IRS' && isLockedBy('_key_scf_siparis_kalemi', 'scf.irsaliye.siparis.carikilitleme');
}

/**
 * Returns for the document's number fields how the next free number is found, which depends on branch and warehouse.
 * Stored documents keep their numbers, and an invoice number that the supplier gives is left to the user.
 */
function numberFieldStates(setup: DocumentSetup, doc: HeaderValues): FieldStates {
  const { type, subKind, kind } = setup;
  const subekey = keyOf(doc[branchField(setup)]);
  const depokey = keyOf(doc[warehouseField(setup)]);
  const invoice = type === 'FAT' && subKind?.group;
  const filters = invoice && [
    { field: '_key_sis_sube_source', operator: '=', value: subekey },
    { field: 'turu', operator: 'IN', value: invoiceKindsOfGroup(invoice).join(',') },
  ];
  const letter = invoice === 'borc' ? 'S' : 'A';
  const series = (more?: Row): FieldState => ({
    numberSeries: {
      subekey,
      depokey,
      ...(filters && { filters }),
      ...more,
      widgetUpdate: isNewOrCopy(setup) && more?.getDataOnStart !== false,
    },
  });
  const supplied = (type === 'FAT' || type === 'IRS') && subKind?.side === 'A';
  return {
    fisno: series(),
    kasafisno: series(),
    belgeno: series({
      ...(invoice && { templateType: `FAT_${letter}_BELGENO` }),
      getDataOnStart: !!kind.numberParameter && isYes(setup.parameter(kind.numberParameter)),
    }),
    belgeno2: series({
      ...(invoice && { templateType: `FAT_${letter}_FATURANO` }),
      ...(supplied && { getDataOnStart: false }),
    }),
  };
}

/**
 * Returns a function that finds the warehouses to choose from for a header: those of its branch in which the user may
 * book. The target of a transfer can be any warehouse of the target branch, also one where he may not book.
 */
export function warehouseFieldStates(
  setup: DocumentSetup,
  pages: Page[],
): (doc: HeaderValues) => FieldStates {
  const fields = pages.flatMap(page => (page.tagname ? [] : page.alanlar));
  const target = fields.find(({ fieldname }) => valueName(fieldname) === '_key_sis_depo_dest');
  const targets = withDistinctNames(target ? choicesOf(target) : []);
  const branches = targets.map(([key]) => branchOfWarehouse(key));
  return doc => {
    const targetBranch = doc._key_sis_sube_dest;
    const isInTargetBranch = (branch?: unknown) =>
      !hasRef(targetBranch) || !branch || sameRef(branch, targetBranch);
    return {
      [warehouseField(setup)]: { choices: bookableWarehouses(doc[branchField(setup)]) },
      ...(target && {
        _key_sis_depo_dest: { choices: targets.filter((_, at) => isInTargetBranch(branches[at])) },
      }),
    };
  };
}

/**
 * Returns which header fields are shown, locked or required, and what can be chosen in them, except for warehouses.
 * Goes by the kind of document, the user's rights and `doc`, the header as it is now. Doesn't lock the fields of a
 * read-only document: its form does.
 */
export function headerFieldStates(
  setup: DocumentSetup,
  doc: HeaderValues,
  { mainCurrency }: DocumentSettings,
): FieldStates {
  const { type, turu, subKind, kind } = setup;
  const invoiced = type === 'IRS' && setup.openedRow.__fatura === 'F';
  const numbers = numberFieldStates(setup, doc);
  const states: FieldStates = {
    ...numbers,
    fisno: { ...numbers.fisno, required: true },
    ...statesFor('tarih saat', { required: true, clearable: false }),
    sontarih: { clearable: false },
    turu: { locked: true },
    karsifirma: { shown: type === 'IRS' && ['2', '3', '13'].includes(turu) },
    ...statesFor(WITHHOLDING, {
      shown: (type === 'FAT' || type === 'SIP') && usesWithholding(setup),
    }),
    dovizkuru: { locked: !mayChangeExchangeRate(setup) || sameKey(keyOf(doc._key_sis_doviz), mainCurrency) },
  };
  if (type === 'FAT') {
    Object.assign(
      states,
      setup.isCashInvoice
        ? { _key_scf_kasa: { required: true, locked: setup.mode === 'Modify' && !setup.isCopy } }
        : statesFor('_key_scf_kasa _key_sis_ozelkod_kasafisi _key_sis_seviyekodu_kasafisi kasafisno', {
            shown: false,
          }),
    );
    if (setup.mode === 'New') Object.assign(states, statesFor(HIDDEN_IN_NEW_INVOICES, { shown: false }));
    states.efaturavergimuafiyetkodu = { ...states.efaturavergimuafiyetkodu, lookupScreen: 'sis9150i' };
  }
  // The approval state, which the lists of offers and orders change with the same right.
  if (
    (type === 'SIP' || type === 'TEK') &&
    !setup.hasRight(String(openDocumentForms[type].changeApprovedRight))
  )
    states.onay = { locked: true };
  if (type === 'MAL') {
    if (turu === '1') states._key_sis_depo_dest = { required: true };
    else Object.assign(states, statesFor('_key_sis_sube_dest _key_sis_depo_dest', { shown: false }));
    if (isOpeningStockSlip(setup))
      Object.assign(states, statesFor('tarih saat', { locked: true, required: true, clearable: false }));
  }

  const account = keyOf(doc._key_scf_carikart);
  const code = hasRef(account) ? doc._key_scf_carikart?.carikartkodu : undefined;
  const ofAccount: FieldState = { lookupFilter: code ? [['carikartkodu', '=', code]] : [] };
  states._key_scf_carikart_adresleri = ofAccount;
  states._key_scf_carikart_yetkili = ofAccount;
  states._key_scf_carikart = {
    locked: setup.screenParams.fromDagitim || isAccountFixed(setup, doc.m_kalemler) ? true : undefined,
  };

  Object.assign(states, mergeFieldStates(states, mailboxFieldStates(doc)));

  const codes = subKind?.side && kind.specialCodeKinds?.[subKind.side];
  if (codes)
    for (let n = 1; n <= 10; n++)
      states[`_key_sis_ozelkod${n}`] = { lookupFilter: [['turkodu', '=', codes]] };
  const potential = setup.screenParams.isPotansiyel && setup.screenParams.potansiyelData?.__carikodu;
  if (potential) states._key_miy_firsat = { lookupFilter: [['carikartkodu', '=', potential]] };

  if (invoiced)
    for (const name of LOCKED_WHEN_INVOICED.split(' ')) states[name] = { ...states[name], locked: true };
  return states;
}

/** Which fields of a line can be changed. */
interface LineAccess {
  fieldStates: FieldStates;
  /** The line can only be viewed. */
  locked: boolean;
  /** Why it is locked, if the user can't know that. He is shown this text. */
  reason?: string;
}

/**
 * Returns whether a line can't be changed because of other documents, and why, as a text for the user. Locked are a
 * request's lines once they were ordered or offered, all lines of a document that is being made from an offer and,
 * depending on the company's settings, those from an order or with a promotion.
 */
export function lineLockOf(
  setup: DocumentSetup,
  line: Partial<AnyDocumentLine>,
): Omit<LineAccess, 'fieldStates'> {
  const count = (value: unknown) => Math.trunc(Number(value)) || 0;
  if (setup.type === 'TLP') {
    if (count(line.siparismiktari)) return { locked: true, reason: 'Siparişe aktarılmış. Değiştirilemez!' };
    if (count(line.teklifmiktari)) return { locked: true, reason: 'Teklife aktarılmış. Değiştirilemez!' };
  }
  const promoted = isParameterOff(setup, 'scf.sif.promosyon.degistir') && hasRef(line._key_scf_promosyon);
  const transferred =
    (setup.type === 'FAT' || setup.type === 'IRS') &&
    hasRef(line._key_scf_siparis_kalemi) &&
    !isYes(setup.parameter('scf.siparis.aktarilansatirlaridegistirme'));
  if (promoted) return { locked: true, reason: 'Promosyon uygulanan satır değiştirilemez.' };
  if (transferred) return { locked: true, reason: 'Siparişten gelen satır değiştirilemez.' };
  if (setup.screenParams.aktarType !== 'TEK') return { locked: false };
  // The customer has agreed to the offer's prices. What was added to them is locked as well.
  return {
    locked: true,
    reason: hasRef(line._key_scf_teklif_kalemi)
      ? 'Tekliften gelen satır değiştirilemez.'
      : 'Tekliften yapılan belgede satır değiştirilemez: silip yeniden ekleyin.',
  };
}

/**
 * Returns which fields of a line are shown, locked or required for this user, and in `locked` whether he can't change
 * the line at all, with the `reason` to show him. Doesn't check whether the document is read-only.
 */
export function lineAccess(
  setup: DocumentSetup,
  line: Partial<AnyDocumentLine>,
  { mainCurrency }: DocumentSettings,
): LineAccess {
  const { type, turu, subKind } = setup;
  const discounts = mayChangeDiscounts(setup);
  const prices = mayChangePrices(setup);
  const taxes = mayChangeFooters(setup);
  const card = productOrServiceField(setup);
  const fieldStates: FieldStates = {};
  const setState = (names: string, state: FieldState) => {
    for (const name of names.split(' ')) fieldStates[name] = { ...fieldStates[name], ...state };
  };

  setState('kalemturu kdvtevkifatkodu kdvtevkifatorani', { locked: true });
  setState('_key_kalemturu _key_scf_stokkart', { required: true, clearable: false });
  setState('indirim1 indirim2 indirim3 indirim4 indirim5 indirimtutari indirimtoplam', {
    locked: !discounts,
  });
  // The discount's amount is without VAT even if the price includes it.
  if (line.kdvdurumu === 'D') setState('indirimtutari', { title: 'İndirim Tutarı (KDV hariç)' });
  setState('kdvtutari', { locked: !discounts || !taxes });
  setState('birimfiyati tutari', { locked: !prices });
  // These hold the same price in another currency or unit.
  if (!prices) setState('yerelbirimfiyati anabirimfiyati', { locked: true });
  setState('_key_sis_doviz', { locked: !taxes });
  setState('dovizkuru', {
    locked: !mayChangeExchangeRate(setup) || sameKey(keyOf(line._key_sis_doviz), mainCurrency),
  });
  if (['SIP', 'TEK', 'IRS', 'FAT'].includes(type)) setState('kdvdurumu kdv', { locked: !taxes });
  if (type === 'SIP' || type === 'TEK') setState('kdvtevkifatorani', { locked: !taxes });
  setState('ovorantutari ovtutartutari ovtutartutari2 ovtoplamtutari ovkdvoran ovkdvtutar ovmanuel', {
    locked: !taxes,
  });

  for (let n = 1; n <= 5; n++)
    setState(`ozelalan${n}`, {
      shown: !subKind?.priceDifference && isYes(setup.parameter(`scf.sif.özelalan.${n}.kullan`)),
    });
  if (type === 'MAL' && (turu === '10' || turu === '11')) setState('miktar', { shown: false });
  if (subKind?.priceDifference) setState('_key_scf_kalem_birimleri miktar birimfiyati', { shown: false });
  if (!(type === 'SIP' && subKind?.side === 'S')) setState('rezervasyon', { shown: false });
  if (isYes(line._key_scf_fiyatkart?.siffiyatdegistir))
    setState('birimfiyati yerelbirimfiyati anabirimfiyati kdv kdvdurumu tutari', { locked: true });

  const service = subKind?.service || (!!line.kalemturu && line.kalemturu !== 'MLZM');
  setState(
    card,
    service
      ? { lookupScreen: 'scf2800', lookupField: 'hizmetkartkodu', title: 'Hizmet Kodu' }
      : { lookupScreen: 'scf2300', lookupField: 'stokkartkodu', title: 'Stok Kodu' },
  );
  const units = '_key_scf_kalem_birimleri';
  if (line.m_seriler?.length) setState(`${units} _key_kalemturu _key_scf_stokkart`, { locked: true });
  else if (line.m_varyantlar?.length)
    setState(`miktar ${units} _key_kalemturu _key_scf_stokkart`, { locked: true });
  // A returned line keeps the product that was sold.
  if ((type === 'SIP' && Number(line.sevkedilenmiktar) > 0) || hasRef(line[returnedLineField(setup)]))
    setState('_key_kalemturu _key_scf_stokkart', { locked: true });
  if (!maySeeAmounts(setup)) setState(LINE_AMOUNT_FIELDS.join(' '), { shown: false });

  return { fieldStates, ...(setup.linesLocked ? { locked: true } : lineLockOf(setup, line)) };
}

/** Returns a state that locks all fields of these pages except the `unlocked` ones, which it unlocks. */
export const lockAllExcept = (pages: Page[], unlocked: string[]): FieldStates =>
  Object.fromEntries(
    pages
      .flatMap(page => page.alanlar)
      .map(({ fieldname }) => fieldname.slice(fieldname.indexOf('.') + 1))
      .map(name => [name, { locked: !unlocked.includes(name) }]),
  );

interface QuantityWarning {
  text: string;
  /** It has to be confirmed in a dialog. Otherwise it is a message. */
  isDialog: boolean;
}

/**
 * Returns the parameter that says what happens if more is delivered than was ordered: "2" shows a message, "3" a
 * dialog, or refuses scanned codes.
 */
export const quantityCheckParameter = ({ subKind }: Pick<DocumentSetup, 'subKind'>): string =>
  `scf.siparis.bekleyenmiktar${subKind?.side === 'S' ? 'satis' : 'alim'}kontrol`;

/**
 * Returns what to warn of if the user enters more or less than is still expected, for a line that came by scanning an
 * order. [] if the company doesn't want that, and for all other lines. The caller shows it; the quantity is sent all
 * the same.
 */
export function orderedQuantityWarnings(
  setup: DocumentSetup,
  line: Partial<AnyDocumentLine>,
  entered: unknown,
): QuantityWarning[] {
  const pending = toBig(line.siparismiktar);
  const quantity = toBig(entered);
  const side = setup.subKind?.side;
  if (String(line.siparisbarkod) !== '1' || !pending?.gt(0) || !quantity || !side) return [];
  if (setup.type !== 'FAT' && setup.type !== 'IRS') return [];
  const loudKind = setup.parameter('scf.siparis.bekleyenmiktaralimkontroluyarituru');
  const more = quantityCheckParameter(setup);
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
    const answer = setup.parameter(parameter);
    if (!applies || (answer !== '2' && answer !== '3')) return [];
    return [
      {
        text: `${translate._(text)}(${productOrServiceOf(line).aciklama ?? ''})`,
        isDialog: answer === '3' && loudKind !== '0',
      },
    ];
  });
}
