/** Service forms while they are edited. Each belongs to the login that opened it, and is lost when that ends. */
import {
  type CallContext,
  type Db,
  decimal,
  failure,
  type Method,
  type Row,
  refusal,
  timeOf,
} from '../core.ts';
import { big, computeLine, toDecimal, unitFactor } from '../documents/amounts.ts';
import {
  cardCodeOf,
  findCode,
  findVariantByCode,
  linkedCard,
  linkedRecord,
  shortLinkedRecord,
  unitList,
  unitOf,
} from '../documents/cards.ts';
import { createLineVariant } from '../documents/documentLines.ts';
import { variantForReply } from '../documents/openDocuments.ts';
import { keyOf } from '../json.ts';
import { branchesOf, rateOf } from '../system/company.ts';
import { createServiceLine, sumAmounts } from './seedService.ts';

/** A service form that is being edited. */
interface OpenForm {
  /** Key under which the app changes it; not that of the stored form. */
  key: bigint;
  /** The stored form; undefined for a new one. */
  stored?: Row;
  /** The form as edited so far. */
  doc: Row;
  /** Lines that are being edited, each with what it was before. */
  linesBefore: Map<Row, Row>;
}

const FORM = 'shy_servisformu';
const LINES = 'm_malzemehizmet';
const LISTS = ['m_sorunlar', 'm_yapilanislemler', 'm_alinanhizmetler'];

/** Returns the caller's open forms by their keys. */
function openFormsOf({ login }: CallContext): Map<bigint, OpenForm> {
  if (!login.state.has('shy')) login.state.set('shy', new Map());
  return login.state.get('shy');
}
/** Returns the open form that a request names. Throws a failure if it isn't open (any more). */
function requireOpenForm(args: Row, ctx: CallContext): OpenForm {
  const open = openFormsOf(ctx).get(keyOf(args.shy_key));
  if (!open) throw failure('Servis formu oturumu bulunamadı. Formu yeniden açınız.');
  return open;
}
/** Returns the material line that a request names. Throws a refusal if there is none. */
function requireLine({ doc }: OpenForm, { kalem_index }: Row): Row {
  const line = doc[LINES][Number(kalem_index)];
  if (!line) throw refusal('Kalem bulunamadı.');
  return line;
}

/** Returns an empty form with its default values. */
function createEmptyForm(ctx: CallContext): Row {
  const { db } = ctx;
  const [branch] = branchesOf(db, ctx.user);
  const columns = Object.keys(db.table(FORM)[0] ?? {}).filter(name => !/^_(key|cdate|date|user)$/.test(name));
  return {
    ...Object.fromEntries(columns.map(name => [name, name.startsWith('_key') ? 0n : ''])),
    durum: 'A',
    kilitli: 'H',
    oncelik: '1',
    garantikapsaminda: 'f',
    giristarihi: ctx.today(),
    girissaati: timeOf(ctx.now()),
    _key_sis_sube: branch!._key,
    _key_sis_depo: branch!.depolar[0]._key,
    _key_sis_depo_kullanilan: branch!.depolar[0]._key,
    ...Object.fromEntries([...LISTS, LINES].map(name => [name, []])),
  };
}

const serialsForReply = (line: Row, { db }: CallContext) =>
  (line.serikeys ?? []).map((key: unknown) => ({ _key: keyOf(key), numarasi: db.find(key)?.numarasi ?? '' }));

/** Returns a material line as the app gets it, with its linked records. */
const lineForReply = (line: Row, ctx: CallContext): Row => ({
  ...line,
  _key_kalemturu: linkedCard(ctx.db, line._key_kalemturu),
  _key_scf_kalem_birimleri: unitList(ctx.db, ctx.db.find(line._key_kalemturu), line._key_scf_kalem_birimleri),
  _key_sis_doviz: shortLinkedRecord(ctx.db, line._key_sis_doviz),
  serikeys: serialsForReply(line, ctx),
  m_varyantlar: line.m_varyantlar.map((row: Row) => variantForReply(row, ctx.db)),
});
const linesForReply = ({ doc }: OpenForm, ctx: CallContext) =>
  doc[LINES].map((line: Row) => lineForReply(line, ctx));

/** Returns the users with these keys, as the app gets them. */
const usersForReply = (text: unknown, { db }: CallContext) =>
  String(text ?? '')
    .split(',')
    .map(key => linkedRecord(db, key))
    .filter(Boolean);

/** Returns an invoice's line with the code and name of what was bought. 0 if there is no such line. */
function invoiceLineForReply(db: Db, key: unknown): Row | 0 {
  const line = linkedRecord(db, key);
  const card = line && db.find(line._key_kalemturu);
  return line && { ...line, kartkodu: card ? cardCodeOf(card) : '', kartaciklama: card ? card.aciklama : '' };
}

/** Returns an open form as the app gets it, with its linked records and totals. */
function formForReply(open: OpenForm, ctx: CallContext): Row {
  const { db } = ctx;
  const { doc } = open;
  const shown: Row = { ...doc };
  for (const [name, value] of Object.entries(doc))
    if (name.startsWith('_key_') && !Array.isArray(value)) shown[name] = linkedRecord(db, value);
  for (const name of LISTS)
    shown[name] = doc[name].map((line: Row) =>
      Object.fromEntries(
        Object.entries(line).map(([field, value]) => [
          field,
          field === '_key_scf_fatura_kalemi'
            ? invoiceLineForReply(db, value)
            : field.startsWith('_key_')
              ? linkedRecord(db, value)
              : value,
        ]),
      ),
    );
  return {
    ...shown,
    adres1: linkedRecord(db, doc.adres1) || '',
    seribilgi: db.find(db.find(doc._key_scf_serilot)?._key_kalemturu)?.aciklama ?? '',
    takipcikullanicikeys: usersForReply(doc.takipcikullanicikeys, ctx),
    ilgilikullanicikeys: usersForReply(doc.ilgilikullanicikeys, ctx),
    malzemetutari: sumAmounts(doc[LINES], 'MLZM'),
    hizmettutari: sumAmounts(doc[LINES], 'HZMT'),
    [LINES]: linesForReply(open, ctx),
    _key: open.key,
  };
}

/**
 * Sets the customer with his address and phone numbers. Returns the question whether to go on if he already has an open
 * form, until the request answers it; else [].
 */
function setAccount({ doc, stored }: OpenForm, key: bigint, params: Row, { db }: CallContext): Row[] {
  const asked = 'acikform.cari';
  const account = params?.[asked] === false ? undefined : db.find(key);
  const address = account?.m_adresler?.find((row: Row) => row.anaadres === '1') ?? account?.m_adresler?.[0];
  const from = { ...account, ...address };
  Object.assign(doc, {
    _key_scf_carikart: account?._key ?? 0n,
    adres1: address?._key ?? 0n,
    _key_sis_sehirler: address?._key_sis_sehirler ?? 0n,
  });
  for (const name of [
    'adres2',
    'adres3',
    'ilce',
    'telefon',
    'telefon1',
    'telefon2',
    'ceptel',
    'eposta',
    'fax',
  ])
    doc[name] = from[name] ?? '';
  doc.ilgilikisi = account?.m_yetkililer?.[0]?.adsoyad ?? '';
  const waiting = db
    .table(FORM)
    .find(row => row !== stored && row.durum === 'A' && key && row._key_scf_carikart === key);
  return waiting && params?.[asked] === undefined
    ? [{ [asked]: `Müşterinin açık servis formu var: ${waiting.fisno}. Yeni form açılsın mı?` }]
    : [];
}

/** Returns a device's warranty, as its last form has it and if it hasn't ended since. {} for a device without forms. */
function warrantyOf(device: bigint, { db, today }: CallContext): Row {
  const last = db.table(FORM).findLast(row => device && row._key_scf_serilot === device);
  const isCovered = last?.garantikapsaminda === 't' && last.bitistarihi >= today();
  return last ? { garantikapsaminda: isCovered ? 't' : 'f', bitistarihi: last.bitistarihi } : {};
}

/**
 * Adds a product or service and returns its line. If a line has it already, without serials and variants, its quantity
 * grows.
 */
function addMaterial(open: OpenForm, card: Row, unit: unknown, amount: unknown, { db }: CallContext): Row {
  const { doc } = open;
  const there = doc[LINES].find(
    (line: Row) =>
      line._key_kalemturu === card._key &&
      unitOf(card, line._key_scf_kalem_birimleri) === unitOf(card, unit) &&
      !line.serikeys.length &&
      !line.m_varyantlar.length &&
      card.takip !== 'S',
  );
  if (there) {
    there.miktar = toDecimal(big(there.miktar).plus(big(amount)));
    return computeLine(there, 'miktar', unitFactor(unitOf(card, there._key_scf_kalem_birimleri)));
  }
  const line = createServiceLine(db, card, unit, String(amount || 1), doc._key_sis_depo_kullanilan);
  doc[LINES].push(line);
  return line;
}

/** Sets a line's quantity to the sum of its variants, and its price to their average. Returns the line. */
function setQuantityFromVariants(line: Row, { db }: CallContext): Row {
  const sum = (value: (row: Row) => ReturnType<typeof big>) =>
    line.m_varyantlar.reduce((all: ReturnType<typeof big>, row: Row) => all.plus(value(row)), big(0));
  const count = sum(row => big(row.miktar));
  const cost = sum(row => big(row.miktar).times(big(row.birimfiyati)));
  line.miktar = toDecimal(count);
  if (count.gt(0)) line.birimfiyati = toDecimal(cost.div(count));
  return computeLine(
    line,
    'miktar',
    unitFactor(unitOf(db.find(line._key_kalemturu), line._key_scf_kalem_birimleri)),
  );
}

function addMaterialWithVariants(
  { doc }: OpenForm,
  card: Row,
  unit: unknown,
  variants: Row[],
  ctx: CallContext,
) {
  const line = createServiceLine(ctx.db, card, unit, '0', doc._key_sis_depo_kullanilan);
  line.m_varyantlar = variants.map(one => createLineVariant(line, one, ctx));
  doc[LINES].push(setQuantityFromVariants(line, ctx));
}

/** Adds what was scanned. Returns undefined, or the reason why it couldn't be added. */
function addScannedCode(open: OpenForm, kind: string, row: Row, ctx: CallContext): string | undefined {
  const { db } = ctx;
  const code = String(row.no ?? '').trim();
  if (kind === 'serilot') {
    const serial = db
      .table('scf_serilot')
      .find(one => one.numarasi === code && one.turu === (row.turu ?? 'S'));
    const card = db.find(serial?._key_kalemturu);
    if (!serial || !card) return `Seri ya da lot bulunamadı: ${code}`;
    if (open.doc[LINES].some((line: Row) => line.serikeys.includes(serial._key)))
      return `${code} zaten eklenmiş.`;
    const line = addMaterial(open, card, 0n, row.miktar, ctx);
    Object.assign(line, { serikeys: [serial._key], serikeysnumaralar: code });
    return undefined;
  }
  if (kind === 'hizmet') {
    const service = db.table('scf_hizmetkart').find(one => one.hizmetkartkodu === code);
    if (!service) return `Hizmet bulunamadı: ${code}`;
    addMaterial(open, service, undefined, row.miktar, ctx);
    return undefined;
  }
  const found = findCode(db, code);
  if (!found) return `Barkod bulunamadı: ${code}`;
  const many = big(row.miktar || 1)
    .times(found.quantity ?? 1)
    .toFixed();
  const variant = findVariantByCode(db, code)?.variant;
  if (variant) addMaterialWithVariants(open, found.card, 0n, [{ ...variant, miktar: many }], ctx);
  else addMaterial(open, found.card, found.unit._key, many, ctx);
  return undefined;
}

/** Stores an open form with its materials and closes it. Throws a refusal if it has no customer. */
function saveForm(open: OpenForm, params: Row, ctx: CallContext) {
  const { stored, doc } = open;
  if (!keyOf(params._key_scf_carikart ?? doc._key_scf_carikart)) throw refusal('Cari hesap seçilmelidir.');
  // The materials were sent line by line. What the app repeats of them in the save is ignored.
  const { [LINES]: _, m_silinecek_malzemehizmet: __, ...values } = params;
  const kart: Row = { ...(stored ? { _key: stored._key } : { ...doc, [LINES]: [] }), ...values };
  if (!stored) for (const name of LISTS) kart[name] = values[name] ?? [];
  const reply = ctx.call(`${FORM}_${stored ? 'guncelle' : 'ekle'}`, { kart });
  const row = ctx.db.find(reply.key)!;
  row[LINES] = doc[LINES];
  ctx.db.indexRow(row);
  openFormsOf(ctx).delete(open.key);
  return { result: { _key: row._key }, msg: `${row.fisno} numaralı servis formu kaydedildi.` };
}

/** Methods that open, change, save and discard a service form. */
export const openFormMethods: Record<string, Method> = {
  shy_getir(args, ctx) {
    const key = keyOf(args.shy_key);
    const there = openFormsOf(ctx).get(key);
    if (there) return { result: formForReply(there, ctx) };
    const row = key ? ctx.db.table(FORM).find(one => one._key === key) : undefined;
    if (key && !row) throw failure('Servis formu bulunamadı.');
    const copy = args.copy_mode === true;
    const doc = row ? structuredClone(row) : createEmptyForm(ctx);
    if (copy) for (const line of [...LISTS, LINES].flatMap(name => doc[name])) line._key = 0n;
    const open: OpenForm = {
      key: ctx.db.nextKey(),
      stored: copy ? undefined : row,
      doc: copy ? { ...doc, durum: 'A', kilitli: 'H' } : doc,
      linesBefore: new Map(),
    };
    openFormsOf(ctx).set(open.key, open);
    return { result: formForReply(open, ctx) };
  },
  shy_islem(args, ctx) {
    const open = requireOpenForm(args, ctx);
    if (args.islem_tipi === 'shy_save') return saveForm(open, args.params || {}, ctx);
    openFormsOf(ctx).delete(open.key);
    return {};
  },
  shy_degistir(args, ctx) {
    const open = requireOpenForm(args, ctx);
    const { veri_key: name, deger, params } = args;
    const questions = name === '_key_scf_carikart' ? setAccount(open, keyOf(deger), params, ctx) : [];
    if (name !== '_key_scf_carikart')
      open.doc[name] = name.startsWith('_key') || name === 'adres1' ? keyOf(deger) : deger;
    // Lines that are already there get the new warehouse, too.
    if (name === '_key_sis_depo_kullanilan')
      for (const line of open.doc[LINES]) line._key_sis_depo = open.doc[name];
    if (name === '_key_scf_serilot') Object.assign(open.doc, warrantyOf(open.doc[name], ctx));
    if (name === 'adres1') {
      const { adres2 = '', ilce = '', _key_sis_sehirler = 0n } = ctx.db.find(deger) ?? {};
      Object.assign(open.doc, { adres2, ilce, _key_sis_sehirler });
    }
    return { result: formForReply(open, ctx), ...(questions.length && { s_warnings: questions }) };
  },
  shy_malzemehizmet_ekle(args, ctx) {
    const open = requireOpenForm(args, ctx);
    for (const { key, birim_key, miktar, m_varyantlar } of args.mlzm_hizmet_list ?? []) {
      const card = ctx.db.find(key);
      if (!card?.m_birimler) throw refusal('Stok ya da hizmet kartı bulunamadı.');
      if (m_varyantlar?.length) addMaterialWithVariants(open, card, birim_key, m_varyantlar, ctx);
      else addMaterial(open, card, birim_key, miktar, ctx);
    }
    return {};
  },
  shy_malzemehizmet_degistir(args, ctx) {
    const open = requireOpenForm(args, ctx);
    const line = requireLine(open, args);
    const { veri_key: name, deger } = args;
    if (name === 'serikeys') line.serikeys = [deger].flat().filter(Boolean).map(keyOf);
    else if (name === '_key_kalemturu') {
      const card = ctx.db.find(deger);
      if (!card) throw refusal('Stok ya da hizmet kartı bulunamadı.');
      Object.assign(line, createServiceLine(ctx.db, card, 0n, line.miktar, line._key_sis_depo), {
        _key: line._key,
      });
    } else if (name.startsWith('_key')) line[name] = keyOf(deger);
    else line[name] = /^(miktar|birimfiyati|kdv|dovizkuru)$/.test(name) ? decimal(deger || 0) : deger;
    const unit = unitOf(ctx.db.find(line._key_kalemturu), line._key_scf_kalem_birimleri);
    if (name === '_key_sis_doviz') line.dovizkuru = rateOf(ctx.db, line[name]);
    if (name === '_key_scf_kalem_birimleri') line.birimfiyati = decimal(unit?.fiyat1 || 0);
    return { result: lineForReply(computeLine(line, name, unitFactor(unit)), ctx) };
  },
  shy_malzemehizmet_islem(args, ctx) {
    const open = requireOpenForm(args, ctx);
    const line = requireLine(open, args);
    const { linesBefore, doc } = open;
    if (args.islem_tipi === 'delete_line') doc[LINES] = doc[LINES].filter((one: Row) => one !== line);
    else if (args.islem_tipi === 'push_line') linesBefore.set(line, structuredClone(line));
    else {
      if (args.islem_tipi === 'pop_line') Object.assign(line, linesBefore.get(line));
      linesBefore.delete(line);
    }
    return { result: lineForReply(line, ctx) };
  },
  shy_malzemehizmet_detay_islem(args, ctx) {
    const open = requireOpenForm(args, ctx);
    const line = requireLine(open, args);
    const variant = line.m_varyantlar.find((one: Row) => one._key === keyOf(args.detay_index));
    if (!variant) throw refusal('Varyant bulunamadı.');
    if (args.islem_tipi === 'delete_line')
      line.m_varyantlar = line.m_varyantlar.filter((one: Row) => one !== variant);
    else for (const [name, value] of Object.entries(args.detay_value)) variant[name] = decimal(String(value));
    return { result: lineForReply(setQuantityFromVariants(line, ctx), ctx) };
  },
  shy_barkod_islem(args, ctx) {
    const open = requireOpenForm(args, ctx);
    const kind = String(args.islem_tipi);
    const errors = (args.barkod_seri_bilgisi ?? []).flatMap(
      (row: Row) => addScannedCode(open, kind, row, ctx) ?? [],
    );
    return { result: linesForReply(open, ctx), msg: '', errors, warnings: [], s_warnings: [] };
  },
};
