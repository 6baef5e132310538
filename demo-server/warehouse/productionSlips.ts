/** Production slips: the materials that a recipe takes, and their prices. */
import { methods as names, priceKinds } from '../../src/core/methods.ts';
import { type Area, type CallContext, type Db, decimal, type Row, refusal } from '../core.ts';
import { big, toDecimal, unitFactor } from '../documents/amounts.ts';
import { linkedCard, linkedRecord, unitList, unitName, unitOf } from '../documents/cards.ts';
import { keyOf } from '../json.ts';
import { addProduct } from '../stock/seedProducts.ts';

const SLIPS = 'scf_uretim_fisi';

/** Products that the company makes: code, quantity and lost percentage of each material that one piece takes. */
const recipes: Record<
  string,
  { name: string; kind: string; takes: [code: string, amount: number, lost: number][] }
> = {
  'MML-KAHVALTI': {
    name: 'Kahvaltı Kolisi',
    kind: 'KK',
    takes: [
      ['GDA-019', 1, 0],
      ['GDA-028', 1, 0],
      ['GDA-031', 0.5, 5],
      ['OZL-POSET', 1, 10],
    ],
  },
  'MML-OFIS': {
    name: 'Ofis Başlangıç Seti',
    kind: 'MML',
    takes: [
      ['KRT-001', 3, 0],
      ['KRT-004', 5, 2],
      ['KRT-007', 1, 0],
    ],
  },
};

/** Returns one of a unit's ten prices; the kinds above 10 get the tenth. */
const unitPriceOf = (unit: Row, kind: unknown) => {
  // A missing, zero or unreadable kind counts as 1. So "3" reads fiyat3, "12" reads fiyat10 and an
  // empty choice reads fiyat1.
  const number = Number(kind) || 1;
  // Average cost and last purchase price are close to the tenth price, which the company pays itself.
  return big(unit[`fiyat${Math.min(number, 10)}`]);
};

/**
 * Answers the materials that a product's recipe takes for the wanted quantity, with their prices. Throws a refusal if
 * there is no recipe.
 */
function computeMaterials({ kart }: Row, { db }: CallContext) {
  const main = db.find(kart._key_scf_stokkart);
  // Recipes are found by the product's code, not its key. An unknown product has no code and ends
  // in the same refusal, with "Stok" in place of its name.
  const recipe = recipes[main?.stokkartkodu];
  if (!recipe) throw refusal(`${main?.aciklama ?? 'Stok'}: reçetesi yok.`);
  // Recipes count per piece, so the quantity is first multiplied by the factor of the slip's unit.
  // With a factor of 12, a quantity of 2 takes materials for 24 pieces.
  const amount = big(kart.miktar).times(unitFactor(unitOf(main, kart._key_scf_stokkart_birimleri)));
  if (amount.lte(0)) throw refusal('Miktar sıfırdan büyük olmalıdır.');
  const lines = recipe.takes.map(([code, many, lost]) => {
    // Every code in recipes must belong to a stored card with at least one unit. Otherwise the
    // next line throws an ordinary error instead of a refusal.
    const card = db.table('scf_stokkart').find(row => row.stokkartkodu === code)!;
    const unit = card.m_birimler[0];
    const price = unitPriceOf(unit, kart.fiyat);
    // The loss raises only kullanilacak, not miktar or tutari. Ten pieces of MML-KAHVALTI take 10
    // × 0.5 = 5 of GDA-031, and with 5 percent lost 5 × 105 / 100 = 5.25 are used, while tutari is
    // 5 times the price.
    const taken = amount.times(many);
    return {
      _key_scf_stokkart: linkedCard(db, card._key),
      _key_scf_stokkart_birimleri: unitList(db, card, unit._key),
      _key_sis_sube: linkedRecord(db, kart._key_sis_sube),
      _key_sis_depo: linkedRecord(db, kart._key_sis_depo),
      _key_sis_doviz: linkedRecord(db, db.lira),
      miktar: toDecimal(taken),
      kullanilacak: toDecimal(taken.times(100 + lost).div(100)),
      fireorani: decimal(lost),
      dovizkuru: decimal(1),
      birimfiyati: toDecimal(price),
      yerelbirimfiyati: toDecimal(price),
      tutari: toDecimal(taken.times(price)),
    };
  });
  return { result: { m_kalemler: lines } };
}

export const productionSlips: Pick<Area, 'methods' | 'computedLists' | 'forms' | 'columnTitles'> = {
  methods: { [names.uretimFisiFiyat]: computeMaterials },
  computedLists: {
    // Adds the names behind the slip's keys to each row, so that the list can show, filter and
    // sort them as plain columns. A missing product, branch or warehouse gives an empty text.
    [`${SLIPS}_listele`]: (_, { db }) =>
      db.table(SLIPS).map(row => {
        const card = db.find(row._key_scf_stokkart);
        const unit = unitOf(card, row._key_scf_stokkart_birimleri);
        return {
          ...row,
          stokkartkodu: card?.stokkartkodu ?? '',
          stokaciklama: card?.aciklama ?? '',
          birimadi: unitName(db, unit),
          firmaadi: 'Yelduran Grup',
          sube: db.find(row._key_sis_sube)?.subeadi ?? '',
          depo: db.find(row._key_sis_depo)?.depoadi ?? '',
        };
      }),
  },
  forms: {
    scf2751: [
      SLIPS,
      {
        Genel: `*fisno# *tarih saat *_key_scf_stokkart *miktar *_key_scf_stokkart_birimleri _key_sis_sube _key_sis_depo
          fiyatturu fiyatyuzde hesaplananfiyat aciklama`,
        'm_kalemler:scf_uretim_fisi_kalemi Kalemler': `!_key_scf_stokkart miktar _key_scf_stokkart_birimleri _key_sis_sube _key_sis_depo
          _key_sis_doviz dovizkuru birimfiyati yerelbirimfiyati !tutari !fireorani !kullanilacak`,
      },
    ],
  },
  columnTitles: `
    _key_scf_stokkart_birimleri  Birim              combo
    fiyatturu                    Fiyat Türü         ${priceKinds.map(pair => pair.join('=')).join('|')}
    fiyatyuzde                   Fiyat Yüzde        numeric:2
    hesaplananfiyat              Hesaplanan Fiyat   numeric
    fireorani                    Fire Oranı
    kullanilacak                 Kullanılacak       numeric
    yerelbirimfiyati             Yerel Birim Fiyatı  numeric
    birimfiyati                  Birim Fiyatı       numeric
  `,
};

/** Stores two products that the company makes, and a production slip for each. */
export function seedProductionSlips(db: Db) {
  // Both slips are placed in the first warehouse and in the branch that this warehouse belongs to,
  // so the two keys agree.
  const [place] = db.table('sis_depo') as [Row];
  const user = db.table('sis_kullanici')[0]!;
  // The outer entries() adds the position, which sets the product's number, the slip number and
  // the day: the first recipe gets UR000001 three days back, the second UR000002 four days back.
  for (const [at, [code, { name, kind }]] of Object.entries(recipes).entries()) {
    const values = { stokkartkodu: code, aciklama: name, stokkartturu: kind };
    const card = addProduct(db, 200 + at, values, 480 + at * 200, 20);
    const kart = {
      miktar: decimal(10),
      _key_scf_stokkart: card._key,
      _key_scf_stokkart_birimleri: card.m_birimler[0]._key,
      _key_sis_sube: place._key_sis_sube,
      _key_sis_depo: place._key,
    };
    // The product has to be stored by now, because computeMaterials finds it by key. Only db is
    // given as context, so this call breaks if that function begins to use anything else from it.
    // Price kind "1" must agree with the fiyatturu stored below.
    const { m_kalemler } = computeMaterials({ kart: { ...kart, fiyat: '1' } }, { db } as CallContext).result;
    // As tutari leaves out the loss, it is added here: a line of 50 with 10 percent lost costs 55.
    const cost = m_kalemler.reduce(
      (sum, line) =>
        sum.plus(
          big(line.tutari)
            .times(100 + Number(line.fireorani))
            .div(100),
        ),
      big(0),
    );
    // The cost is divided by 10 to get the price of one piece, so that number, miktar and
    // anamiktar must change together. The computed lines carry linked records for a client, and
    // these are turned back into keys before they are stored.
    db.add(SLIPS, {
      ...kart,
      fisno: `UR00000${at + 1}`,
      tarih: db.day(-3 - at),
      saat: '10:30:00',
      durum: 'A',
      anamiktar: '10',
      fiyatturu: '1',
      fiyatyuzde: decimal(0),
      hesaplananfiyat: toDecimal(cost.div(10)),
      aciklama: '',
      _user: user._key,
      m_kalemler: m_kalemler.map(line => ({
        ...line,
        ...Object.fromEntries(
          ['_key_scf_stokkart', '_key_sis_sube', '_key_sis_depo', '_key_sis_doviz'].map(field => [
            field,
            keyOf((line as Row)[field]?._key),
          ]),
        ),
        _key_scf_stokkart_birimleri: keyOf(line._key_scf_stokkart_birimleri.at(-1)),
      })),
    });
  }
}
