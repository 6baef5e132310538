import { ownBranch, warehouseIn, warehousesOf } from '@/core/data';
import { toJson } from '@/core/json';
import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import { methods, priceKinds } from '@/core/methods';
import { amount, Big } from '@/core/numbers';
import { showPrice } from '@/core/parameters';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import { BarcodeBar } from '@/framework/barcode/BarcodeBar';
import { readUnits } from '@/framework/form/cards';
import { defineForm, defineLineForm } from '@/framework/form/define';
import { sameNamed } from '@/framework/form/offered';
import { rateOf, SLIP_RATE } from '@/framework/form/rates';
import type { Form, Patch, Values } from '@/framework/form/types';
import { each } from '@/framework/form/vouchers';
import type { Io } from '@/framework/io';
import { COSTS } from '@/framework/records/amounts';
import { design } from '@/framework/rows/design';

const LINES = 'm_kalemler';
const PRODUCED = ['KK', 'MML', 'YMML'];

const UNIT = '_key_scf_stokkart_birimleri';
const choices = (units: Values[] | undefined): [any, string][] | undefined =>
  units?.map(unit => [unit._key, unit.birimkod]);

/** A unit arrives as a list of all units that ends with the chosen one. */
const fitted = (line: Values): Values => {
  const unit = line._key_scf_stokkart_birimleri;
  return Array.isArray(unit) ? { ...line, _key_scf_stokkart_birimleri: unit.at(-1) } : line;
};

/** What one piece costs: the materials with what is lost of them, and the percentage on top. */
export function unitPrice(lines: readonly Values[], quantity: unknown, percent: unknown): string | undefined {
  const many = amount(quantity);
  if (many.eq(0)) return undefined;
  const sum = lines.reduce<Big>(
    (all, line) => all.plus(amount(line.tutari).times(amount(line.fireorani).plus(100)).div(100)),
    new Big(0),
  );
  return sum.div(many).times(amount(percent).plus(100)).div(100).toFixed();
}

/** All that the materials of a stock depend on, with its words for the user. */
const ASKED = {
  miktar: 'Miktar',
  _key_scf_stokkart_birimleri: 'Birim',
  _key_sis_sube: 'Şube',
  _key_sis_depo: 'Depo',
  tarih: 'Tarih',
  fiyatturu: 'Fiyat Türü',
};
type Asked = Record<keyof typeof ASKED, string>;

const askedBy = (v: Values): Asked => ({
  miktar: amount(v.miktar).toFixed(),
  _key_scf_stokkart_birimleri: keyText(keyOf(v._key_scf_stokkart_birimleri)),
  _key_sis_sube: keyText(keyOf(v._key_sis_sube)),
  _key_sis_depo: keyText(keyOf(v._key_sis_depo)),
  tarih: String(v.tarih ?? '').slice(0, 10),
  fiyatturu: String(v.fiyatturu ?? ''),
});

/** What has changed since the materials were worked out, or the slip was stored with them. */
function changedSince(f: Form): string[] {
  const [before, now]: Asked[] = [f.v.$soruldu ?? askedBy(f.record), askedBy(f.v)];
  return Object.entries(ASKED).flatMap(([name, label]) =>
    before![name as keyof Asked] === now![name as keyof Asked] ? [] : label,
  );
}

const worthOf = (lines: readonly Values[]): string =>
  lines.map(line => `${keyText(keyOf(line._key_scf_stokkart))} ${amount(line.tutari).toFixed()}`).join();

/** The server works the materials out. Without its answer the lines that are there stay. */
async function compute(
  f: Form,
  io: Io,
  stock = keyOf(f.v._key_scf_stokkart),
  more: Values = {},
): Promise<Patch | undefined> {
  const v = { ...f.v, ...more };
  if (!hasKey(stock) || amount(v.miktar).lte(0)) {
    io.say('Önce ana malzemeyi ve miktarı girin.');
    return undefined;
  }
  const result = resultOf(
    await io.call(methods.uretimFisiFiyat, {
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
  const lines = result.m_kalemler.map(fitted);
  return {
    lines: { [LINES]: lines },
    set: {
      hesaplananfiyat: unitPrice(lines, v.miktar, v.fiyatyuzde),
      $hesaplanan: keyText(stock),
      $tutarlar: worthOf(lines),
      $soruldu: askedBy(v),
      $bekleyen: undefined,
    },
  };
}

const CORRECTED = 'Düzelttiğiniz fiyatlar silinir.';

/** Somebody has set prices of his own. Of a stored slip nobody knows it. */
const isCorrected = (f: Form): boolean =>
  f.lines(LINES).length > 0 && f.v.$tutarlar !== worthOf(f.lines(LINES));

async function press(f: Form, io: Io): Promise<Patch | undefined> {
  const text = `Malzemeler yeniden hesaplansın mı? ${CORRECTED}`;
  const mayGo = !isCorrected(f) || (await io.ask('Hesapla', text, ['Hesapla', 'Vazgeç'])) === 'Hesapla';
  const done = mayGo ? await compute(f, io) : undefined;
  // What has come of it stands further down, and on another tab.
  if (done?.set) {
    const count = done.lines![LINES]!.length;
    const text = seesCosts(f)
      ? `${translate._('malzeme hesaplandı. Birim fiyat:')} ${showPrice(done.set.hesaplananfiyat)}`
      : translate._('malzeme hesaplandı.');
    io.say(`${count} ${text}`, 'Success');
  }
  return done;
}

/** Nobody has worked the materials out: the slip would take nothing out of stock. */
const lacksMaterials = (f: Form): boolean =>
  f.mode === 'New' && !f.lines(LINES).length && !hasKey(f.v.$hesaplanan);

/** Just before the save: what is produced and what it is made of belong together. */
async function match(f: Form, io: Io): Promise<Patch | undefined> {
  if (lacksMaterials(f)) return compute(f, io);
  const changed = changedSince(f);
  if (!f.lines(LINES).length || !changed.length) return undefined;
  const text = `Malzemeler buna göre yeniden hesaplansın mı? ${isCorrected(f) ? CORRECTED : ''}`.trim();
  const answer = await io.ask(`${changed.join(', ')} Değişti`, text, ['Hesapla', 'Hayır']);
  const now = askedBy(f.v);
  if (answer === 'Hayır') return { set: { $soruldu: now, $bekleyen: undefined } };
  const computed = answer ? await compute(f, io) : undefined;
  return computed ?? { set: { $bekleyen: now } };
}

/** Another main material has other units, another usual place, and is made of other things. */
async function material(f: Form, io: Io, stock: unknown, card?: Values, unit?: unknown): Promise<Patch> {
  const units = await readUnits(stock, io);
  const [first] = units ?? [];
  const read = units?.find(one => sameKey(one._key, unit));
  const set: Values = {
    ...(card && { _key_scf_stokkart: card }),
    $birimler: units,
    [UNIT]: card
      ? (read ?? first)?._key
      : sameNamed(f.v[UNIT], choices(f.v.$birimler), choices(units), first?._key),
    ...(hasKey(first?._alt_key_sis_sube) && { _key_sis_sube: first!._alt_key_sis_sube }),
    ...(hasKey(first?._alt_key_sis_depo) && { _key_sis_depo: first!._alt_key_sis_depo }),
  };
  return { set, later: f.lines(LINES).length ? compute(f, io, stock, set) : undefined };
}

const PRICES = ['birimfiyati', 'yerelbirimfiyati', 'tutari'];
/** The price of what is made tells what its materials were bought for. */
const seesCosts = (f: Form): boolean => COSTS.every(f.may);

/** What was produced: its materials and its price come from the recipe. */
export const Scf2751 = defineForm({
  code: 'Scf2751',
  lead: ['_key_scf_stokkart', 'miktar', UNIT],
  title: 'Üretim Fişi',
  template: ['scf2751', 'SHS'],
  api: 'scf_uretim_fisi',
  clears: ['fisno'],
  scan: { page: 'Genel', bar: BarcodeBar, modes: ['123B'], quantity: false },
  first: f => ({
    tarih: f.my.day,
    _key_sis_sube: ownBranch(),
    _key_sis_depo: warehouseIn(ownBranch()),
    fiyatturu: f.par('scf.fiyat.uretimfisi') ?? priceKinds[0]![0],
  }),
  look: f => ({
    _key_scf_stokkart_birimleri: { choices: choices(f.v.$birimler) },
    _key_sis_sube: { show: true, must: true },
    _key_sis_depo: { show: true, must: true, choices: warehousesOf(f.v._key_sis_sube) },
    fiyatturu: { choices: priceKinds },
    hesaplananfiyat: { lock: true, ...(seesCosts(f) ? {} : { show: false }) },
  }),
  rules: [
    {
      // If they couldn't be read, a save needs them: the stock would go by the quantity from before, or no unit could be chosen.
      on: ['open', 'missing', 'press:malzemeler'],
      run: async (f, io) =>
        f.v.$birimler ? undefined : { set: { $birimler: await readUnits(keyOf(f.v._key_scf_stokkart), io) } },
    },
    // Prices have changed since.
    { on: 'open', run: (f, io) => (f.copy ? compute(f, io) : undefined) },
    {
      on: '_key_scf_stokkart',
      async run(f, io, { value }) {
        const patch = await material(f, io, keyOf(value));
        // A unit of other goods is replaced even if it was picked since; the rest gives way to what was typed.
        return { set: { [UNIT]: patch.set![UNIT] }, anew: true, later: Promise.resolve(patch) };
      },
    },
    {
      on: '_key_sis_sube',
      run: (f, _, { value }) => ({
        set: { _key_sis_depo: warehouseIn(value, f.v._key_sis_depo) ?? null },
      }),
    },
    { on: 'press:hesapla', run: press },
    {
      on: [LINES, 'miktar', 'fiyatyuzde'],
      by: 'form',
      run(f) {
        const price = f.lines(LINES).length && unitPrice(f.lines(LINES), f.v.miktar, f.v.fiyatyuzde);
        return price ? { set: { hesaplananfiyat: price } } : undefined;
      },
    },
    { on: 'press:malzemeler', run: match },
    {
      on: 'scan',
      async run(f, io, { value }) {
        const args = { barkodtipi: 'BARKOD', barkodlist: [value.no] };
        const found = resultOf(await io.call(methods.barkodOku, args));
        const { stokkart: card, _key_secilibirim: unit } = found?.[0] ?? {};
        if (PRODUCED.includes(card?.stokkartturu)) {
          const { _key, stokkartkodu, aciklama } = card;
          return material(f, io, _key, { _key, stokkartkodu, aciklama }, unit);
        }
        if (found) io.say(card ? 'scf03730' : 'Barkod bulunamadı');
        return undefined;
      },
    },
  ],
  buttons: [{ key: 'hesapla', text: 'Hesapla' }],
  whole: [[LINES, '_key_scf_stokkart', ...Object.keys(ASKED), 'fiyatyuzde', 'hesaplananfiyat'].join(' ')],
  tabs: [
    {
      tag: LINES,
      form: 'Scf2751Kalemler',
      add: false,
      computed: true,
      hidden: Object.fromEntries(COSTS.map(right => [right, PRICES])),
      send: 'all',
      card: design(
        ['_key_scf_stokkart.stokkartkodu black 14 left 6', '_key_sis_sube.subeadi #FF6D00 14 left 1'],
        ['_key_sis_depo.depoadi #FF6D00 14 left 1', 'kullanilacak #666666 14 right 1 para'],
        ['_key_scf_stokkart.aciklama black 14 left 4', 'tutari #2D62AC 14 right 3 para'],
      ),
    },
  ],
  checks: [
    'must',
    f =>
      f.lines(LINES).length &&
      (f.v.$hesaplanan ?? keyText(keyOf(f.record._key_scf_stokkart))) !==
        keyText(keyOf(f.v._key_scf_stokkart))
        ? 'Kalemler başka bir malzemenin. Kaydetmeden önce «Hesapla» düğmesine basın.'
        : undefined,
    'press:malzemeler',
    async (f, io) => {
      if (!lacksMaterials(f)) return undefined;
      const text = 'Malzemeler hesaplanamadı. Fiş malzemesiz kaydedilsin mi?';
      return (await io.ask('Malzeme Yok', text, ['Vazgeç', 'Kaydet'])) === 'Kaydet' ? undefined : true;
    },
    f =>
      f.v.$bekleyen && toJson(f.v.$bekleyen) === toJson(askedBy(f.v))
        ? 'Malzemeler yeniden hesaplanmadı, fiş kaydedilmedi.'
        : undefined,
  ],
  send(body, f) {
    const units: Values[] = f.v.$birimler ?? [];
    const unit = units.find(one => sameKey(one._key, keyOf(f.v._key_scf_stokkart_birimleri)));
    return unit ? { ...body, anamiktar: amount(unit.carpan).times(amount(f.v.miktar)).toFixed() } : body;
  },
});

/** One material of it: its price can be corrected. */
export const Scf2751Kalemler = defineLineForm({
  code: 'Scf2751Kalemler',
  pages(pages) {
    // The server shows some numbers a second time, under a name of their own: here the number itself is shown.
    for (const page of pages) {
      for (const one of page.alanlar) one.fieldname = one.fieldname.replace('.__private.', '.');
      page.alanlar = page.alanlar.filter(
        (one, at, all) => all.findIndex(other => other.fieldname === one.fieldname) === at,
      );
    }
  },
  look: f => ({
    ...(seesCosts(f) ? {} : each(PRICES.join(' '), { show: false })),
    miktar: { lock: true },
    ...(seesCosts(f) && { tutari: { lock: true }, yerelbirimfiyati: { lock: true } }),
    dovizkuru: { must: true },
    _key_scf_stokkart_birimleri: { choices: choices(f.v.$birimler) },
    _key_sis_depo: { choices: warehousesOf(f.v._key_sis_sube) },
  }),
  whole: [`birimfiyati yerelbirimfiyati tutari miktar ${SLIP_RATE}`],
  rules: [
    {
      on: 'open',
      run: async (f, io) => ({ set: { $birimler: await readUnits(keyOf(f.v._key_scf_stokkart), io) } }),
    },
    rateOf('_key_sis_doviz', 'dovizkuru', { day: f => f.my.today }),
    {
      on: ['birimfiyati', 'dovizkuru'],
      by: 'form',
      run(f) {
        const local = amount(f.v.birimfiyati).times(amount(f.v.dovizkuru));
        return {
          set: { yerelbirimfiyati: local.toFixed(), tutari: local.times(amount(f.v.miktar)).toFixed() },
        };
      },
    },
  ],
});
