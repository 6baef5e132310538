import { data } from '@/core/data';
import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import { methods, priceKinds } from '@/core/methods';
import { amount, Big } from '@/core/numbers';
import { resultOf } from '@/core/webservice';
import { readUnits } from '@/framework/form/cards';
import { defineForm, defineLineForm } from '@/framework/form/define';
import { rateOf } from '@/framework/form/rates';
import type { Form, Patch, Values } from '@/framework/form/types';
import type { Io } from '@/framework/io';
import { design } from '@/framework/rows/design';

const LINES = 'm_kalemler';
const PRODUCED = ['KK', 'MML', 'YMML'];

const choices = (units: Values[] | undefined): [any, string][] | undefined =>
  units?.map(unit => [unit._key, unit.birimkod]);

const warehouses = (branch: unknown): [any, string][] | undefined =>
  data.subeler
    .find(one => sameKey(one._key, keyOf(branch)))
    ?.depolar.map(depot => [depot._key, depot.depoadi]);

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
      $hesaplananmiktar: v.miktar,
      $bekleyenmiktar: undefined,
    },
  };
}

/** Nobody has worked the materials out: the slip would take nothing out of stock. */
const lacksMaterials = (f: Form): boolean =>
  f.mode === 'New' && !f.lines(LINES).length && !hasKey(f.v.$hesaplanan);

/** Just before the save: what is produced and what it is made of belong together. */
async function match(f: Form, io: Io): Promise<Patch | undefined> {
  if (lacksMaterials(f)) return compute(f, io);
  const before = f.v.$hesaplananmiktar ?? f.record.miktar;
  if (!f.lines(LINES).length || amount(before).eq(amount(f.v.miktar))) return undefined;
  const text = 'Miktar değişti. Malzemeler yeni miktara göre hesaplansın mı?';
  const isWanted = (await io.ask('Miktar Değişti', text, ['Hesapla', 'Hayır'])) === 'Hesapla';
  const computed = isWanted ? await compute(f, io) : undefined;
  return computed ?? { set: { $bekleyenmiktar: isWanted ? f.v.miktar : undefined } };
}

/** Another main material has other units, another usual place, and is made of other things. */
async function material(f: Form, io: Io, stock: unknown, card?: Values): Promise<Patch | undefined> {
  const units = await readUnits(stock, io);
  const [first] = units ?? [];
  const set: Values = {
    ...(card && { _key_scf_stokkart: card }),
    $birimler: units,
    _key_scf_stokkart_birimleri: first?._key,
    ...(hasKey(first?._alt_key_sis_sube) && { _key_sis_sube: first!._alt_key_sis_sube }),
    ...(hasKey(first?._alt_key_sis_depo) && { _key_sis_depo: first!._alt_key_sis_depo }),
  };
  if (!f.lines(LINES).length) return { set };
  const computed = await compute(f, io, stock, set);
  return { ...computed, set: { ...set, ...computed?.set } };
}

/** What was produced: its materials and its price come from the recipe. */
export const Scf2751 = defineForm({
  code: 'Scf2751',
  title: 'Üretim Fişi',
  template: ['scf2751', 'SHS'],
  api: 'scf_uretim_fisi',
  clears: ['fisno'],
  scan: { page: 'Genel', modes: ['123B'], quantity: false },
  first: f => ({
    tarih: f.my.today,
    _key_sis_sube: f.my.branch,
    _key_sis_depo: data.ontanimli__key_sis_depo,
    fiyatturu: f.par('scf.fiyat.uretimfisi') ?? priceKinds[0]![0],
  }),
  look: f => ({
    _key_scf_stokkart_birimleri: { choices: choices(f.v.$birimler) },
    _key_sis_sube: { show: true },
    _key_sis_depo: { show: true, choices: warehouses(f.v._key_sis_sube) },
    fiyatturu: { choices: priceKinds },
    hesaplananfiyat: { lock: true },
  }),
  rules: [
    {
      on: 'open',
      async run(f, io) {
        const units = await readUnits(keyOf(f.v._key_scf_stokkart), io);
        const computed = f.copy ? await compute(f, io) : undefined;
        return { ...computed, set: { $birimler: units, ...computed?.set } };
      },
    },
    { on: '_key_scf_stokkart', run: (f, io, { value }) => material(f, io, keyOf(value)) },
    {
      on: '_key_sis_sube',
      run(f, _, { value }) {
        const there = warehouses(value) ?? [];
        const stays = there.some(([key]) => sameKey(key, keyOf(f.v._key_sis_depo)));
        return stays || !there.length ? undefined : { set: { _key_sis_depo: there[0]![0] } };
      },
    },
    { on: 'press:hesapla', run: (f, io) => compute(f, io) },
    { on: 'press:malzemeler', run: match },
    {
      on: 'scan',
      async run(f, io, { value }) {
        const args = { barkodtipi: 'BARKOD', barkodlist: [value.no] };
        const card = resultOf(await io.call(methods.barkodOku, args))?.[0]?.stokkart;
        if (!card) return undefined;
        if (PRODUCED.includes(card.stokkartturu)) {
          const { _key, stokkartkodu, aciklama } = card;
          return material(f, io, _key, { _key, stokkartkodu, aciklama });
        }
        io.say('scf03730');
        return undefined;
      },
    },
  ],
  buttons: [{ key: 'hesapla', text: 'Hesapla' }],
  tabs: [
    {
      tag: LINES,
      form: 'Scf2751Kalemler',
      add: false,
      send: 'all',
      card: design(
        ['_key_scf_stokkart.stokkartkodu black 14 left 6', '_key_sis_sube.subeadi #FF6D00 14 left 1'],
        ['_key_sis_depo.depoadi #FF6D00 14 left 1', 'kullanilacak #666666 14 right 1 para'],
      ),
    },
  ],
  checks: [
    'must',
    'press:malzemeler',
    async (f, io) => {
      if (!lacksMaterials(f)) return undefined;
      const text = 'Malzemeler hesaplanamadı. Fiş malzemesiz kaydedilsin mi?';
      return (await io.ask('Malzeme Yok', text, ['Vazgeç', 'Kaydet'])) === 'Kaydet' ? undefined : true;
    },
    f =>
      f.v.$bekleyenmiktar && f.v.$bekleyenmiktar === f.v.miktar
        ? 'Malzemeler yeni miktara göre hesaplanamadı, fiş kaydedilmedi.'
        : undefined,
    f =>
      f.lines(LINES).length &&
      (f.v.$hesaplanan ?? keyText(keyOf(f.record._key_scf_stokkart))) !==
        keyText(keyOf(f.v._key_scf_stokkart))
        ? 'Kalemler başka bir malzemenin. Kaydetmeden önce «Hesapla» düğmesine basın.'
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
    miktar: { lock: true },
    tutari: { lock: true },
    yerelbirimfiyati: { lock: true },
    dovizkuru: { must: true },
    _key_scf_stokkart_birimleri: { choices: choices(f.v.$birimler) },
    _key_sis_depo: { choices: warehouses(f.v._key_sis_sube) },
  }),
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
