import { bookableWarehouses, defaultBranch, defaultWarehouseIn } from '@/core/data';
import { toJson } from '@/core/json';
import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import { methods, priceKinds } from '@/core/methods';
import { Big, toBigOrZero } from '@/core/numbers';
import { formatPrice } from '@/core/parameters';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { BarcodeBar } from '@/framework/barcode/BarcodeBar';
import { defineForm, defineLineForm } from '@/framework/form/defineForm';
import { keyOfSameName } from '@/framework/form/optionEntries';
import { fetchProductUnits } from '@/framework/form/productCards';
import { CURRENCY_AND_RATE, rateRule } from '@/framework/form/rates';
import type { Form, FormPatch, Values } from '@/framework/form/types';
import { statesFor } from '@/framework/form/vouchers';
import { COST_RIGHTS } from '@/framework/records/amountRights';
import { rowDesign } from '@/framework/rows/rowDesign';

const LINES_FIELD = 'm_kalemler';
const PRODUCED_KINDS = ['KK', 'MML', 'YMML'];

const UNIT = '_key_scf_stokkart_birimleri';
const unitChoices = (units: Values[] | undefined): [any, string][] | undefined =>
  units?.map(unit => [unit._key, unit.birimkod]);

/** A unit arrives as a list of all units that ends with the chosen one. */
const withChosenUnit = (line: Values): Values => {
  const unit = line._key_scf_stokkart_birimleri;
  return Array.isArray(unit) ? { ...line, _key_scf_stokkart_birimleri: unit.at(-1) } : line;
};

/** What one piece costs: the materials with what is lost of them, and the percentage on top. */
export function computeUnitPrice(
  lines: readonly Values[],
  quantity: unknown,
  percent: unknown,
): string | undefined {
  const many = toBigOrZero(quantity);
  if (many.eq(0)) return undefined;
  const sum = lines.reduce<Big>(
    (all, line) => all.plus(toBigOrZero(line.tutari).times(toBigOrZero(line.fireorani).plus(100)).div(100)),
    new Big(0),
  );
  return sum.div(many).times(toBigOrZero(percent).plus(100)).div(100).toFixed();
}

/** All that the materials of a stock depend on, with its words for the user. */
const MATERIAL_INPUTS = {
  miktar: 'Miktar',
  _key_scf_stokkart_birimleri: 'Birim',
  _key_sis_sube: 'Şube',
  _key_sis_depo: 'Depo',
  tarih: 'Tarih',
  fiyatturu: 'Fiyat Türü',
};
type MaterialInputs = Record<keyof typeof MATERIAL_INPUTS, string>;

const materialInputsOf = (v: Values): MaterialInputs => ({
  miktar: toBigOrZero(v.miktar).toFixed(),
  _key_scf_stokkart_birimleri: keyText(keyOf(v._key_scf_stokkart_birimleri)),
  _key_sis_sube: keyText(keyOf(v._key_sis_sube)),
  _key_sis_depo: keyText(keyOf(v._key_sis_depo)),
  tarih: String(v.tarih ?? '').slice(0, 10),
  fiyatturu: String(v.fiyatturu ?? ''),
});

/** What has changed since the materials were worked out, or the slip was stored with them. */
function changedInputs(form: Form): string[] {
  const [before, now]: MaterialInputs[] = [
    form.values.$soruldu ?? materialInputsOf(form.record),
    materialInputsOf(form.values),
  ];
  return Object.entries(MATERIAL_INPUTS).flatMap(([name, label]) =>
    before![name as keyof MaterialInputs] === now![name as keyof MaterialInputs] ? [] : label,
  );
}

const amountsText = (lines: readonly Values[]): string =>
  lines.map(line => `${keyText(keyOf(line._key_scf_stokkart))} ${toBigOrZero(line.tutari).toFixed()}`).join();

/** The server works the materials out. Without its answer the lines that are there stay. */
async function fetchMaterials(
  form: Form,
  app: AppServices,
  stock = keyOf(form.values._key_scf_stokkart),
  more: Values = {},
): Promise<FormPatch | undefined> {
  const v = { ...form.values, ...more };
  if (!hasKey(stock) || toBigOrZero(v.miktar).lte(0)) {
    app.showMessage('Önce ana malzemeyi ve miktarı girin.');
    return undefined;
  }
  const result = resultOf(
    await app.callServer(methods.uretimFisiFiyat, {
      kart: {
        tarih: v.tarih,
        miktar: v.miktar,
        _key_scf_stokkart: stock,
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
      $hesaplanan: keyText(stock),
      $tutarlar: amountsText(lines),
      $soruldu: materialInputsOf(v),
      $bekleyen: undefined,
    },
  };
}

const PRICES_WILL_BE_LOST = 'Düzelttiğiniz fiyatlar silinir.';

/** Somebody has set prices of his own. Of a stored slip nobody knows it. */
const hasCorrectedPrices = (form: Form): boolean =>
  form.lines(LINES_FIELD).length > 0 && form.values.$tutarlar !== amountsText(form.lines(LINES_FIELD));

async function confirmAndFetchMaterials(form: Form, app: AppServices): Promise<FormPatch | undefined> {
  const text = `Malzemeler yeniden hesaplansın mı? ${PRICES_WILL_BE_LOST}`;
  const mayGo =
    !hasCorrectedPrices(form) || (await app.askUser('Hesapla', text, ['Hesapla', 'Vazgeç'])) === 'Hesapla';
  const done = mayGo ? await fetchMaterials(form, app) : undefined;
  // What has come of it stands further down, and on another tab.
  if (done?.set) {
    const count = done.lines![LINES_FIELD]!.length;
    const text = maySeeCosts(form)
      ? `${translate._('malzeme hesaplandı. Birim fiyat:')} ${formatPrice(done.set.hesaplananfiyat)}`
      : translate._('malzeme hesaplandı.');
    app.showMessage(`${count} ${text}`, 'Success');
  }
  return done;
}

/** Nobody has worked the materials out: the slip would take nothing out of stock. */
const lacksMaterials = (form: Form): boolean =>
  form.mode === 'New' && !form.lines(LINES_FIELD).length && !hasKey(form.values.$hesaplanan);

/** Just before the save: what is produced and what it is made of belong together. */
async function updateMaterialsBeforeSave(form: Form, app: AppServices): Promise<FormPatch | undefined> {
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

/** Another main material has other units, another usual place, and is made of other things. */
async function changeProduct(
  form: Form,
  app: AppServices,
  stock: unknown,
  card?: Values,
  unit?: unknown,
): Promise<FormPatch> {
  const units = await fetchProductUnits(stock, app);
  const [first] = units ?? [];
  const read = units?.find(one => sameKey(one._key, unit));
  const set: Values = {
    ...(card && { _key_scf_stokkart: card }),
    $birimler: units,
    [UNIT]: card
      ? (read ?? first)?._key
      : keyOfSameName(form.values[UNIT], unitChoices(form.values.$birimler), unitChoices(units), first?._key),
    ...(hasKey(first?._alt_key_sis_sube) && { _key_sis_sube: first!._alt_key_sis_sube }),
    ...(hasKey(first?._alt_key_sis_depo) && { _key_sis_depo: first!._alt_key_sis_depo }),
  };
  return { set, later: form.lines(LINES_FIELD).length ? fetchMaterials(form, app, stock, set) : undefined };
}

const PRICE_FIELDS = ['birimfiyati', 'yerelbirimfiyati', 'tutari'];
/** The price of what is made tells what its materials were bought for. */
const maySeeCosts = (form: Form): boolean => COST_RIGHTS.every(form.hasRight);

/** What was produced: its materials and its price come from the recipe. */
export const ProductionSlipForm = defineForm({
  code: 'Scf2751',
  leadingFields: ['_key_scf_stokkart', 'miktar', UNIT],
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
      // If they couldn't be read, a save needs them: the stock would go by the quantity from before, or no unit could be chosen.
      on: ['open', 'missing', 'press:malzemeler'],
      run: async (form, app) =>
        form.values.$birimler
          ? undefined
          : { set: { $birimler: await fetchProductUnits(keyOf(form.values._key_scf_stokkart), app) } },
    },
    // Prices have changed since.
    { on: 'open', run: (form, app) => (form.isCopy ? fetchMaterials(form, app) : undefined) },
    {
      on: '_key_scf_stokkart',
      async run(form, app, { value }) {
        const patch = await changeProduct(form, app, keyOf(value));
        // A unit of other goods is replaced even if it was picked since; the rest gives way to what was typed.
        return { set: { [UNIT]: patch.set![UNIT] }, overridesUser: true, later: Promise.resolve(patch) };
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
        const found = resultOf(await app.callServer(methods.barkodOku, args));
        const { stokkart: card, _key_secilibirim: unit } = found?.[0] ?? {};
        if (PRODUCED_KINDS.includes(card?.stokkartturu)) {
          const { _key, stokkartkodu, aciklama } = card;
          return changeProduct(form, app, _key, { _key, stokkartkodu, aciklama }, unit);
        }
        if (found) app.showMessage(card ? 'scf03730' : 'Barkod bulunamadı');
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
    const units: Values[] = form.values.$birimler ?? [];
    const unit = units.find(one => sameKey(one._key, keyOf(form.values._key_scf_stokkart_birimleri)));
    return unit
      ? { ...body, anamiktar: toBigOrZero(unit.carpan).times(toBigOrZero(form.values.miktar)).toFixed() }
      : body;
  },
});

/** One material of it: its price can be corrected. */
export const ProductionSlipLineForm = defineLineForm({
  code: 'Scf2751Kalemler',
  adaptPages(pages) {
    // The server shows some numbers a second time, under a name of their own: here the number itself is shown.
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
        const local = toBigOrZero(form.values.birimfiyati).times(toBigOrZero(form.values.dovizkuru));
        return {
          set: {
            yerelbirimfiyati: local.toFixed(),
            tutari: local.times(toBigOrZero(form.values.miktar)).toFixed(),
          },
        };
      },
    },
  ],
});
