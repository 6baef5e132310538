import { bookableWarehouses, defaultBranch, defaultWarehouseIn } from '@/core/data';
import { toJson } from '@/core/json';
import { hasKey, type Key, keyOf, keyText, sameKey } from '@/core/keys';
import { methods, priceKinds } from '@/core/methods';
import { Big, toBigOrZero } from '@/core/numbers';
import { formatPrice } from '@/core/parameters';
import type {
  BarcodeResult,
  ComputedMaterial,
  Product,
  ProductionSlip,
  ProductionSlipLine,
  ProductUnitRow,
} from '@/core/records/stock';
import type { Decimal, Linked } from '@/core/records/values';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { BarcodeBar } from '@/framework/barcode/BarcodeBar';
import { defineForm, defineLineForm } from '@/framework/form/defineForm';
import { keyOfSameName, selectedKey } from '@/framework/form/optionEntries';
import { fetchProductUnits } from '@/framework/form/productCards';
import { CURRENCY_AND_RATE, rateRule } from '@/framework/form/rates';
import type { Form, FormPatch, NewValues } from '@/framework/form/types';
import { statesFor } from '@/framework/form/vouchers';
import { COST_RIGHTS } from '@/framework/records/amountRights';
import { rowDesign } from '@/framework/rows/rowDesign';

const LINES_FIELD = 'm_kalemler';
/** Kinds of products (`stokkartturu`) that can be produced. */
const PRODUCED_KINDS: Product['stokkartturu'][] = ['KK', 'MML', 'YMML'];

const UNIT_FIELD = '_key_scf_stokkart_birimleri' satisfies keyof ProductionSlip;
/** Returns units as choices of a field: key and code, such as "ADET". Undefined if the units aren't known. */
const unitChoices = (units: readonly ProductUnitRow[] | undefined): [Key, string][] | undefined =>
  units?.map(unit => [unit._key, unit.birimkod]);

/** Returns a copy of a line of the server that has only the key of its unit, where the server sends all units. */
const withChosenUnit = (line: ComputedMaterial): NewValues<ProductionSlipLine> => ({
  ...line,
  _key_scf_stokkart_birimleri: selectedKey(line._key_scf_stokkart_birimleri),
});

/**
 * Returns what one produced piece costs, in the main currency and not rounded: the amounts of all materials, each with
 * its waste added (100 with 10 % waste counts 110), divided by the quantity, plus a percentage. "0" without materials,
 * undefined if the quantity is 0.
 */
export function computeUnitPrice(
  lines: readonly Pick<NewValues<ProductionSlipLine>, 'tutari' | 'fireorani'>[],
  producedQuantity: unknown,
  surchargePercent: unknown,
): Decimal | undefined {
  const quantity = toBigOrZero(producedQuantity);
  if (quantity.eq(0)) return undefined;
  const materialCosts = lines.reduce<Big>(
    (sum, line) => sum.plus(toBigOrZero(line.tutari).times(toBigOrZero(line.fireorani).plus(100)).div(100)),
    new Big(0),
  );
  return materialCosts.div(quantity).times(toBigOrZero(surchargePercent).plus(100)).div(100).toFixed();
}

/** The fields from which the server computes the materials, besides the product, with their labels. */
const MATERIAL_INPUTS = {
  miktar: 'Miktar',
  _key_scf_stokkart_birimleri: 'Birim',
  _key_sis_sube: 'Şube',
  _key_sis_depo: 'Depo',
  tarih: 'Tarih',
  fiyatturu: 'Fiyat Türü',
} satisfies { [F in keyof ProductionSlip]?: string };
type MaterialInputs = Record<keyof typeof MATERIAL_INPUTS, string>;

/**
 * Returns the values of the `MATERIAL_INPUTS` as texts that can be compared with `===`: keys in place of records, and
 * no trailing zeros. "" for a missing value, "0" for a missing quantity.
 */
const materialInputsOf = (v: NewValues<ProductionSlip>): MaterialInputs => ({
  miktar: toBigOrZero(v.miktar).toFixed(),
  _key_scf_stokkart_birimleri: keyText(keyOf(v._key_scf_stokkart_birimleri)),
  _key_sis_sube: keyText(keyOf(v._key_sis_sube)),
  _key_sis_depo: keyText(keyOf(v._key_sis_depo)),
  tarih: String(v.tarih ?? '').slice(0, 10),
  fiyatturu: String(v.fiyatturu ?? ''),
});

/**
 * Returns the labels of the `MATERIAL_INPUTS` that have changed since the materials were computed or stored, such as
 * ["Miktar"]. [] if they are the same; another product doesn't count.
 */
function changedInputs(form: Form<ProductionSlip>): string[] {
  const [before, now]: MaterialInputs[] = [
    form.values.$soruldu ?? materialInputsOf(form.record),
    materialInputsOf(form.values),
  ];
  return Object.entries(MATERIAL_INPUTS).flatMap(([name, label]) =>
    before![name as keyof MaterialInputs] === now![name as keyof MaterialInputs] ? [] : label,
  );
}

/** Returns the keys of all materials with their amounts as one text, to compare them: "17 12.5,18 3". */
const amountsText = (lines: readonly NewValues<ProductionSlipLine>[]): string =>
  lines.map(line => `${keyText(keyOf(line._key_scf_stokkart))} ${toBigOrZero(line.tutari).toFixed()}`).join();

/**
 * Lets the server compute the materials of the product from its recipe, without storing anything. Returns a patch that
 * replaces the form's lines and sets the unit price. Undefined, after telling the user why, if product or quantity are
 * missing, or the server refuses or doesn't answer. `productKey`, `changes`: product and values that count in place of
 * the form's.
 */
async function fetchMaterials(
  form: Form<ProductionSlip>,
  app: AppServices,
  {
    productKey = keyOf(form.values._key_scf_stokkart),
    changes = {},
  }: { productKey?: unknown; changes?: NewValues<ProductionSlip> } = {},
): Promise<FormPatch<ProductionSlip> | undefined> {
  const v = { ...form.values, ...changes };
  if (!hasKey(productKey) || toBigOrZero(v.miktar).lte(0)) {
    app.showMessage('Önce ana malzemeyi ve miktarı girin.');
    return undefined;
  }
  const result = resultOf(
    await app.callServer<{ m_kalemler: ComputedMaterial[] }>(methods.uretimFisiFiyat, {
      kart: {
        tarih: v.tarih,
        miktar: v.miktar,
        _key_scf_stokkart: productKey,
        _key_scf_stokkart_birimleri: keyOf(v._key_scf_stokkart_birimleri),
        _key_sis_depo: keyOf(v._key_sis_depo),
        _key_sis_sube: keyOf(v._key_sis_sube),
        fiyat: v.fiyatturu,
        __recetedeposunukullan: false,
      },
    }),
  );
  if (!Array.isArray(result?.m_kalemler)) return undefined;
  const lines = result.m_kalemler.map(withChosenUnit);
  return {
    lines: { [LINES_FIELD]: lines },
    set: {
      hesaplananfiyat: computeUnitPrice(lines, v.miktar, v.fiyatyuzde),
      $hesaplanan: keyText(productKey),
      $tutarlar: amountsText(lines),
      $soruldu: materialInputsOf(v),
      $bekleyen: undefined,
    },
  };
}

const PRICES_WILL_BE_LOST = 'Düzelttiğiniz fiyatlar silinir.';

/**
 * Returns whether the user may have corrected prices of materials, which a new computation would replace. Always true
 * for a stored slip with materials, as nobody knows there; false without materials.
 */
const hasCorrectedPrices = (form: Form<ProductionSlip>): boolean =>
  form.lines(LINES_FIELD).length > 0 && form.values.$tutarlar !== amountsText(form.lines(LINES_FIELD));

/**
 * Lets the server compute the materials again when the user has pressed the button for it, and tells him how many there
 * are and, if he may see costs, the unit price. Asks before, if his corrected prices would be lost. Returns the patch
 * with the new lines; undefined if he says no or that isn't possible, after telling him why.
 */
async function confirmAndFetchMaterials(
  form: Form<ProductionSlip>,
  app: AppServices,
): Promise<FormPatch<ProductionSlip> | undefined> {
  const text = `Malzemeler yeniden hesaplansın mı? ${PRICES_WILL_BE_LOST}`;
  const mayReplace =
    !hasCorrectedPrices(form) || (await app.askUser('Hesapla', text, ['Hesapla', 'Vazgeç'])) === 'Hesapla';
  const patch = mayReplace ? await fetchMaterials(form, app) : undefined;
  // The price is further down in the form, and the materials are on another tab.
  if (patch?.set) {
    const count = patch.lines![LINES_FIELD]!.length;
    const text = maySeeCosts(form)
      ? `${translate._('malzeme hesaplandı. Birim fiyat:')} ${formatPrice(patch.set.hesaplananfiyat)}`
      : translate._('malzeme hesaplandı.');
    app.showMessage(`${count} ${text}`, 'Success');
  }
  return patch;
}

/**
 * Returns whether a new slip has no materials because they weren't computed yet: saved like that, it would take nothing
 * out of stock. False if the recipe has none, or for a stored slip.
 */
const lacksMaterials = (form: Form<ProductionSlip>): boolean =>
  form.mode === 'New' && !form.lines(LINES_FIELD).length && !hasKey(form.values.$hesaplanan);

/**
 * Makes sure before a save that the materials fit the slip, and returns the patch for that; undefined if there is
 * nothing to change. A new slip without materials gets them without a question. If the quantity or another input has
 * changed, asks the user whether to compute them again: after a no the old ones stay. If he leaves the question, or the
 * server doesn't answer, the patch sets `$bekleyen`, which keeps the slip from being saved.
 */
async function updateMaterialsBeforeSave(
  form: Form<ProductionSlip>,
  app: AppServices,
): Promise<FormPatch<ProductionSlip> | undefined> {
  if (lacksMaterials(form)) return fetchMaterials(form, app);
  const changed = changedInputs(form);
  if (!form.lines(LINES_FIELD).length || !changed.length) return undefined;
  const text =
    `Malzemeler buna göre yeniden hesaplansın mı? ${hasCorrectedPrices(form) ? PRICES_WILL_BE_LOST : ''}`.trim();
  const answer = await app.askUser(`${changed.join(', ')} Değişti`, text, ['Hesapla', 'Hayır']);
  const now = materialInputsOf(form.values);
  if (answer === 'Hayır') return { set: { $soruldu: now, $bekleyen: undefined } };
  const computed = answer ? await fetchMaterials(form, app) : undefined;
  return computed ?? { set: { $bekleyen: now } };
}

/**
 * Asks the server for what another product changes in the slip, and returns that as a patch: its units, its usual
 * branch and warehouse if it has any and, only if the slip has materials already, new ones as soon as the server has
 * computed them. The unit stays if the product has one of the same name, else it is the main one. `scanned`: the
 * product's record and unit, if the user has scanned its barcode.
 */
async function fetchChangesForProduct(
  form: Form<ProductionSlip>,
  app: AppServices,
  productKey: unknown,
  scanned?: { product: Linked<Product>; unitKey: unknown },
): Promise<FormPatch<ProductionSlip>> {
  const units = await fetchProductUnits(productKey, app);
  const [firstUnit] = units ?? [];
  const scannedUnit = scanned && units?.find(unit => sameKey(unit._key, scanned.unitKey));
  const set: NewValues<ProductionSlip> = {
    ...(scanned && { _key_scf_stokkart: scanned.product }),
    $birimler: units,
    [UNIT_FIELD]: scanned
      ? (scannedUnit ?? firstUnit)?._key
      : keyOfSameName(
          form.values[UNIT_FIELD],
          unitChoices(form.values.$birimler),
          unitChoices(units),
          firstUnit?._key,
        ),
    ...(hasKey(firstUnit?._alt_key_sis_sube) && { _key_sis_sube: firstUnit!._alt_key_sis_sube }),
    ...(hasKey(firstUnit?._alt_key_sis_depo) && { _key_sis_depo: firstUnit!._alt_key_sis_depo }),
  };
  return {
    set,
    later: form.lines(LINES_FIELD).length
      ? fetchMaterials(form, app, { productKey, changes: set })
      : undefined,
  };
}

/** Fields of a material that tell what it costs. */
const PRICE_FIELDS: (keyof ProductionSlipLine)[] = ['birimfiyati', 'yerelbirimfiyati', 'tutari'];
/** Returns whether the user may see what materials cost, and so the price of what is made of them. */
const maySeeCosts = (form: Form<ProductionSlip>): boolean => COST_RIGHTS.every(form.hasRight);

/**
 * Users enter here what was produced. The server computes materials and price from the recipe. Values of the form
 * itself:
 *
 * - `$birimler`: the product's units;
 * - `$hesaplanan`: key of the product whose materials were computed;
 * - `$soruldu`: the `MaterialInputs` from which they were computed, or that the user has accepted for them;
 * - `$tutarlar`: the `amountsText` of the computed materials;
 * - `$bekleyen`: the `MaterialInputs` with which the slip can't be saved, as the materials don't fit them.
 */
export const ProductionSlipForm = defineForm<ProductionSlip>({
  code: 'Scf2751',
  leadingFields: ['_key_scf_stokkart', 'miktar', UNIT_FIELD],
  title: 'Üretim Fişi',
  template: ['scf2751', 'SHS'],
  api: 'scf_uretim_fisi',
  emptiedInCopy: ['fisno'],
  barcodeBar: { page: 'Genel', bar: BarcodeBar, modes: ['123B'], quantity: false },
  initialValues: form => ({
    tarih: form.defaults.bookingDay,
    _key_sis_sube: defaultBranch(),
    _key_sis_depo: defaultWarehouseIn(defaultBranch()),
    fiyatturu: form.parameter('scf.fiyat.uretimfisi') ?? priceKinds[0]![0],
  }),
  fieldStates: form => ({
    _key_scf_stokkart_birimleri: { choices: unitChoices(form.values.$birimler) },
    _key_sis_sube: { shown: true, required: true },
    _key_sis_depo: { shown: true, required: true, choices: bookableWarehouses(form.values._key_sis_sube) },
    fiyatturu: { choices: priceKinds },
    hesaplananfiyat: { locked: true, ...(maySeeCosts(form) ? {} : { shown: false }) },
  }),
  rules: [
    {
      // If the units couldn't be read at first, they are read before a save. It needs them for the quantity in the main
      // unit.
      on: ['open', 'missing', 'press:malzemeler'],
      run: async (form, app) =>
        form.values.$birimler
          ? undefined
          : { set: { $birimler: await fetchProductUnits(keyOf(form.values._key_scf_stokkart), app) } },
    },
    // A copy gets today's prices.
    { on: 'open', run: (form, app) => (form.isCopy ? fetchMaterials(form, app) : undefined) },
    {
      on: '_key_scf_stokkart',
      async run(form, app, { value }) {
        const patch = await fetchChangesForProduct(form, app, keyOf(value));
        // The unit of another product is replaced even if the user has picked it meanwhile. His other values stay.
        return {
          set: { [UNIT_FIELD]: patch.set![UNIT_FIELD] },
          overridesUser: true,
          later: Promise.resolve(patch),
        };
      },
    },
    {
      on: '_key_sis_sube',
      run: (form, _, { value }) => ({
        set: { _key_sis_depo: defaultWarehouseIn(value, form.values._key_sis_depo) ?? null },
      }),
    },
    { on: 'press:hesapla', run: confirmAndFetchMaterials },
    {
      on: [LINES_FIELD, 'miktar', 'fiyatyuzde'],
      alsoRunsFor: 'form',
      run(form) {
        const price =
          form.lines(LINES_FIELD).length &&
          computeUnitPrice(form.lines(LINES_FIELD), form.values.miktar, form.values.fiyatyuzde);
        return price ? { set: { hesaplananfiyat: price } } : undefined;
      },
    },
    { on: 'press:malzemeler', run: updateMaterialsBeforeSave },
    {
      on: 'scan',
      async run(form, app, { value }) {
        const args = { barkodtipi: 'BARKOD', barkodlist: [value.no] };
        const results = resultOf(await app.callServer<BarcodeResult[]>(methods.barkodOku, args));
        const { stokkart: card, _key_secilibirim: unitKey } = results?.[0] ?? {};
        if (card && PRODUCED_KINDS.includes(card.stokkartturu)) {
          const { _key, stokkartkodu, aciklama } = card;
          const product = { _key, stokkartkodu, aciklama };
          return fetchChangesForProduct(form, app, _key, { product, unitKey });
        }
        if (results) app.showMessage(card ? 'scf03730' : 'Barkod bulunamadı');
        return undefined;
      },
    },
  ],
  buttons: [{ key: 'hesapla', text: 'Hesapla' }],
  mergeTogether: [
    [LINES_FIELD, '_key_scf_stokkart', ...Object.keys(MATERIAL_INPUTS), 'fiyatyuzde', 'hesaplananfiyat'].join(
      ' ',
    ),
  ],
  tabs: [
    {
      linesField: LINES_FIELD,
      lineForm: 'Scf2751Kalemler',
      mayAdd: false,
      isComputed: true,
      hiddenWithoutRight: Object.fromEntries(COST_RIGHTS.map(right => [right, PRICE_FIELDS])),
      linesToSend: 'all',
      card: rowDesign(
        ['_key_scf_stokkart.stokkartkodu black 14 left 6', '_key_sis_sube.subeadi #FF6D00 14 left 1'],
        ['_key_sis_depo.depoadi #FF6D00 14 left 1', 'kullanilacak #666666 14 right 1 para'],
        ['_key_scf_stokkart.aciklama black 14 left 4', 'tutari #2D62AC 14 right 3 para'],
      ),
    },
  ],
  saveChecks: [
    'requiredFields',
    form =>
      form.lines(LINES_FIELD).length &&
      (form.values.$hesaplanan ?? keyText(keyOf(form.record._key_scf_stokkart))) !==
        keyText(keyOf(form.values._key_scf_stokkart))
        ? 'Kalemler başka bir malzemenin. Kaydetmeden önce «Hesapla» düğmesine basın.'
        : undefined,
    'press:malzemeler',
    async (form, app) => {
      if (!lacksMaterials(form)) return undefined;
      const text = 'Malzemeler hesaplanamadı. Fiş malzemesiz kaydedilsin mi?';
      return (await app.askUser('Malzeme Yok', text, ['Vazgeç', 'Kaydet'])) === 'Kaydet' ? undefined : true;
    },
    form =>
      form.values.$bekleyen && toJson(form.values.$bekleyen) === toJson(materialInputsOf(form.values))
        ? 'Malzemeler yeniden hesaplanmadı, fiş kaydedilmedi.'
        : undefined,
  ],
  prepareBody(body, form) {
    const units: ProductUnitRow[] = form.values.$birimler ?? [];
    const unit = units.find(one => sameKey(one._key, keyOf(form.values._key_scf_stokkart_birimleri)));
    return unit
      ? { ...body, anamiktar: toBigOrZero(unit.carpan).times(toBigOrZero(form.values.miktar)).toFixed() }
      : body;
  },
});

/** Users see a material of a production slip here, and can correct its price. */
export const ProductionSlipLineForm = defineLineForm<ProductionSlipLine, ProductionSlip>({
  code: 'Scf2751Kalemler',
  adaptPages(pages) {
    // The template has some numbers twice, once as `__private`. Only one of them is shown, with the number's own name.
    for (const page of pages) {
      for (const one of page.alanlar) one.fieldname = one.fieldname.replace('.__private.', '.');
      page.alanlar = page.alanlar.filter(
        (one, at, all) => all.findIndex(other => other.fieldname === one.fieldname) === at,
      );
    }
  },
  fieldStates: form => ({
    ...(maySeeCosts(form) ? {} : statesFor(PRICE_FIELDS.join(' '), { shown: false })),
    miktar: { locked: true },
    ...(maySeeCosts(form) && { tutari: { locked: true }, yerelbirimfiyati: { locked: true } }),
    dovizkuru: { required: true },
    _key_scf_stokkart_birimleri: { choices: unitChoices(form.values.$birimler) },
    _key_sis_depo: { choices: bookableWarehouses(form.values._key_sis_sube) },
  }),
  mergeTogether: [`birimfiyati yerelbirimfiyati tutari miktar ${CURRENCY_AND_RATE}`],
  rules: [
    {
      on: 'open',
      run: async (form, app) => ({
        set: { $birimler: await fetchProductUnits(keyOf(form.values._key_scf_stokkart), app) },
      }),
    },
    rateRule('_key_sis_doviz', 'dovizkuru', { day: form => form.defaults.today }),
    {
      on: ['birimfiyati', 'dovizkuru'],
      alsoRunsFor: 'form',
      run(form) {
        const localPrice = toBigOrZero(form.values.birimfiyati).times(toBigOrZero(form.values.dovizkuru));
        return {
          set: {
            yerelbirimfiyati: localPrice.toFixed(),
            tutari: localPrice.times(toBigOrZero(form.values.miktar)).toFixed(),
          },
        };
      },
    },
  ],
});
