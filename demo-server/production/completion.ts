/**
 * Realised quantities of work orders and production orders, and the material slips that are stored when they are
 * completed.
 */
import { methods as names } from '../../src/core/methods.ts';
import { type Area, type CallContext, type Db, type Reply, type Row, refusal } from '../core.ts';
import { big, toDecimal, unitFactor } from '../documents/amounts.ts';
import { unitList, unitOf } from '../documents/cards.ts';
import { changeLineField, createLine, setQuantityFromDetails } from '../documents/documentLines.ts';
import { findSession, openSession, setHeaderField } from '../documents/openDocuments.ts';
import { saveOrDiscard } from '../documents/saveDocument.ts';
import { keyOf } from '../json.ts';
import { lineKinds } from './seedProduction.ts';

const WORK_ORDERS = 'ure_is_emri';
const PRODUCTION_ORDERS = 'ure_uretim_emri';
const stateNames: Record<string, string> = {
  '1': 'planlandı',
  '2': 'başlatıldı',
  '3': 'tamamlandı',
  '4': 'iptal edildi',
};
/** The states that each state can change into. */
const nextStates: Record<string, string> = { '1': '234', '2': '34', '3': '2', '4': '2' };
const lineKindNames = [
  ['1', '+ Çıkan'],
  ['2', '- Giren'],
  ['3', '- Fire'],
  ['4', '+ Çıkan (Yan)'],
];

/** Returns the work orders of a production order. */
export const workOrdersOf = (db: Db, order: Row): Row[] =>
  db.table(WORK_ORDERS).filter(row => row._key_ure_uretim_emri === order._key);

/** Returns the work order or production order with this key. Throws a refusal if there is none. */
function requireOrder(db: Db, key: unknown): Row {
  const row = db.find(key);
  if (!row || !(db.table(WORK_ORDERS).includes(row) || db.table(PRODUCTION_ORDERS).includes(row)))
    throw refusal('Emir bulunamadı.');
  return row;
}

/** Returns a product's units, each with its factor to the main one, and then the key of the chosen one. */
const unitsWithFactors = (db: Db, card: Row | undefined, chosen: unknown): unknown[] => {
  const pairs = unitList(db, card, chosen);
  return pairs.map((pair, i) =>
    Array.isArray(pair) ? [...pair, toDecimal(unitFactor(card?.m_birimler[i]))] : pair,
  );
};

/** Returns a work order's line as the app gets it: with its product, cost centre and units. */
export function lineForReply(db: Db, work: Row, line: Row): Row {
  const card = db.find(line._key_scf_stokkart);
  const centre = db.find(line._key_muh_masrafmerkezi);
  return {
    ...line,
    _key_ure_is_emri: work._key,
    stokkodu: card?.stokkartkodu ?? '',
    stokaciklama: card?.aciklama ?? '',
    takip: card?.takip ?? '-',
    ozelalanf: card?.ozelalanf ?? '',
    masrafmerkezikodu: centre?.kodu ?? '',
    masrafmerkeziaciklama: centre?.aciklama ?? '',
    _key_scf_stokkart_birimleri_plan: unitsWithFactors(db, card, line._key_scf_stokkart_birimleri_plan),
    _key_scf_stokkart_birimleri_gercek: unitsWithFactors(db, card, line._key_scf_stokkart_birimleri_gercek),
  };
}

/** Answers an order with the planned and realised quantities of its lines. */
function readCompletion({ params }: Row, { db }: CallContext): Reply {
  const order = requireOrder(db, params._key);
  const { m_kalemler, m_satislar, ...head } = order;
  if (params.turu === 'ISEMRI')
    return {
      result: {
        ...head,
        uretimemrikodu: db.find(order._key_ure_uretim_emri)?.uretimemrikodu ?? '',
        __kalemler: m_kalemler.map((line: Row) => lineForReply(db, order, line)),
      },
    };
  const lines = workOrdersOf(db, order).flatMap(work =>
    work.m_kalemler.map((line: Row) => lineForReply(db, work, line)),
  );
  const __kalemler = lines.map(line => ({ ...line, kalemturu: [...lineKindNames, line.kalemturu] }));
  // Serials and lots can only be entered for work orders that aren't completed yet.
  const __kalemlerIsEmri = lines.filter(line => db.find(line._key_ure_is_emri)!.durum !== '3');
  return { result: { ...head, isemrikodu: '', __kalemler, __kalemlerIsEmri } };
}

/**
 * Stores what was really made and used. Lines without a key are added, those in `_delKalemler` are deleted. It refuses
 * completed orders.
 */
function saveRealisedQuantities({ kart }: Row, { db }: CallContext): Reply {
  const order = requireOrder(db, kart._key);
  if (order.durum === '3') throw refusal('Tamamlanmış emir değiştirilemez.');
  const works = kart.turu === 'ISEMRI' ? [order] : workOrdersOf(db, order);
  for (const line of kart.__kalemler) {
    const card = db.find(line._key_scf_stokkart);
    if (!card) throw refusal('Stok seçilmemiş kalem var.');
    if (big(line.miktar_gercek).lt(0)) throw refusal(`${card.aciklama}: miktar sıfırdan küçük olamaz.`);
  }
  const gone = new Set((kart._delKalemler ?? []).map(keyOf));
  for (const work of works) work.m_kalemler = work.m_kalemler.filter((line: Row) => !gone.has(line._key));
  for (const { _key, ...line } of kart.__kalemler) {
    const values = Object.fromEntries(
      Object.entries(line).map(([name, value]) => [name, name.startsWith('_key') ? keyOf(value) : value]),
    );
    const known = works.flatMap(work => work.m_kalemler as Row[]).find(one => one._key === keyOf(_key));
    if (known) Object.assign(known, values);
    else {
      const work = works.find(one => one._key === values._key_ure_is_emri) ?? works[0];
      if (!work) throw refusal('Üretim emrinin iş emri yok.');
      work.m_kalemler.push({ ...values, _key: db.nextKey() });
    }
  }
  for (const work of works) db.indexRow(work);
  return { msg: 'Gerçekleşen miktarlar kaydedildi.' };
}

/** Returns the refusal of serials or lots that don't add up to the line's quantity. The caller throws it. */
const wrongSerialQuantity = (card: Row) =>
  refusal(`${card.aciklama}: seri-lot miktarı, gerçekleşen miktara eşit değil.`);

/**
 * Stores one material slip for what a work order has moved in one way, and returns its key. Undefined if nothing was
 * moved.
 */
function addMaterialSlip(
  work: Row,
  turu: string,
  lines: Row[],
  serials: Row[],
  kart: Row,
  ctx: CallContext,
): bigint | undefined {
  const moved = lines.filter(line => big(line.miktar_gercek).gt(0));
  if (!moved.length) return undefined;
  const { _key } = openSession({ sifType: 'MAL', sifTur: turu }, ctx).result as Row;
  const session = findSession({ tsifm_key: _key }, ctx);
  const { doc } = session;
  setHeaderField(session, '_key_sis_depo', moved[0]!._key_sis_depo, ctx);
  Object.assign(doc, {
    tarih: kart.tarih_sarf || ctx.today(),
    aciklama: work.isemrikodu,
    _key_ure_is_emri: work._key,
  });
  for (const from of moved) {
    const card = ctx.db.find(from._key_scf_stokkart)!;
    const line = createLine(session, card, unitOf(card, from._key_scf_stokkart_birimleri_gercek)?._key, ctx);
    if (card.takip === 'S' || card.takip === 'L') {
      let open = big(from.anamiktar_gercek);
      for (const one of serials.filter(({ _key_scf_stokkart: key }) => keyOf(key) === card._key)) {
        const taken = one.miktar.lt(open) ? one.miktar : open;
        open = open.minus(taken);
        one.miktar = one.miktar.minus(taken);
        one.card = card;
        if (taken.gt(0))
          line.m_seriler.push({
            _key: ctx.db.nextKey(),
            _key_scf_serilot: keyOf(one._key),
            numarasi: one.numarasi,
            turu: card.takip,
            miktar: toDecimal(taken),
          });
      }
      setQuantityFromDetails(session, line, ctx);
      if (open.gt(0)) throw wrongSerialQuantity(card);
    } else changeLineField(session, line, 'miktar', from.miktar_gercek, ctx);
    doc.m_kalemler.push(line);
  }
  return saveOrDiscard({ tsifm_key: _key, islem_tipi: 'tsifm_save', params: {} }, ctx).key as bigint;
}

/** Stores all material slips of the completed work orders. If one of them is refused, none is stored. */
function addMaterialSlips(works: Row[], kart: Row, ctx: CallContext) {
  const serials: Row[] = (kart.__serilotlar ?? []).map((one: Row) => ({ ...one, miktar: big(one.miktar) }));
  const slips = ctx.db.table('scf_malzeme_fisi');
  const before = new Set(slips);
  const ways: [string, string[]][] = [
    ['3', [lineKinds.material]],
    [kart['fire.urg'] === 't' ? '2' : '4', [lineKinds.scrap]],
    ['2', [lineKinds.product, lineKinds.besides]],
  ];
  try {
    for (const work of works)
      for (const [turu, of] of ways)
        addMaterialSlip(
          work,
          turu,
          work.m_kalemler.filter((line: Row) => of.includes(line.kalemturu)),
          serials,
          kart,
          ctx,
        );
    const surplus = serials.find(one => one.card && one.miktar.gt(0));
    if (surplus) throw wrongSerialQuantity(surplus.card);
  } catch (error) {
    for (const slip of [...slips]) if (!before.has(slip)) ctx.db.remove('scf_malzeme_fisi', slip);
    throw error;
  }
}

/**
 * Changes the state of an order and its work orders. Completing stores their material slips, and reopening deletes
 * those again.
 */
function changeState(table: string, { kart }: Row, ctx: CallContext): Reply {
  const { db } = ctx;
  const order = requireOrder(db, kart._key);
  const durum = String(kart.durum);
  if (order.durum === durum) throw refusal(`Emir zaten ${stateNames[durum]}.`);
  if (!nextStates[order.durum]?.includes(durum)) throw refusal('Emir bu duruma getirilemez.');
  const works = table === WORK_ORDERS ? [order] : workOrdersOf(db, order);
  const moving = works.filter(work => nextStates[work.durum]?.includes(durum));
  // If all work orders were completed one by one, their slips are already stored.
  if (durum === '3' && moving.length) {
    const made = moving.some(work =>
      work.m_kalemler.some(
        (line: Row) => line.kalemturu === lineKinds.product && big(line.miktar_gercek).gt(0),
      ),
    );
    if (!made) throw refusal('Gerçekleşen mamül miktarı girilmemiş.');
    addMaterialSlips(moving, kart, ctx);
  }
  // Reopening deletes the slips that the completion had stored.
  if (order.durum === '3')
    for (const slip of [...db.table('scf_malzeme_fisi')])
      if (moving.some(work => work._key === slip._key_ure_is_emri)) db.remove('scf_malzeme_fisi', slip);
  for (const one of [order, ...moving]) one.durum = durum;
  return { key: order._key, msg: `${order.isemrikodu ?? order.uretimemrikodu} ${stateNames[durum]}.` };
}

export const completion: Pick<Area, 'methods'> = {
  methods: {
    [names.tamamlamaGetir]: readCompletion,
    ure_uretim_is_emri_tamamla: saveRealisedQuantities,
    ure_is_emri_durum_degistir: (args, ctx) => changeState(WORK_ORDERS, args, ctx),
    ure_uretim_emri_durum_degistir: (args, ctx) => changeState(PRODUCTION_ORDERS, args, ctx),
  },
};
