/**
 * Promotions: a certain quantity of a product earns gifts to choose from (`hediyeturu` 0) or a better price. `hediyekat` says how often the
 * condition is met.
 */
import { type CallContext, type Reply, type Row, refusal } from '../core.ts';
import { keyOf } from '../json.ts';
import { big, toDecimal } from './amounts.ts';
import { unitOf } from './cards.ts';
import { createLine, requireCard, requireLine } from './documentLines.ts';
import {
  findSession,
  footersForReply,
  linesForReply,
  recomputeLine,
  type Session,
  updateTotals,
  zero,
} from './openDocuments.ts';

/** Returns the lines that count for a promotion: without gifts, and without what has earned one already. */
const qualifyingLines = ({ doc, kind }: Session, promotion: Row): Row[] =>
  doc.m_kalemler.filter(
    (line: Row) =>
      line[kind.cardField] === promotion._key_scf_stokkart &&
      !line._key_scf_promosyon &&
      !line.promosyonkazandi &&
      !line.hediye,
  );

/** Returns how often the condition of a promotion is met; 0 if it isn't. */
const timesEarned = (session: Session, promotion: Row): number =>
  qualifyingLines(session, promotion)
    .reduce((sum, line) => sum.plus(big(line.anamiktar)), big(0))
    .div(big(promotion.sartmiktari || 1))
    .round(0, 0)
    .toNumber();

/** Answers `tsifm_promosyon_listele`: returns the promotions that the document has earned. */
export function listPromotions(args: Row, ctx: CallContext): Reply {
  const session = findSession(args, ctx);
  const { db } = ctx;
  const rows = db.table('scf_promosyon').filter(row => row.durum === 'A' && timesEarned(session, row) > 0);
  return {
    result: rows.map(row => ({
      ...row,
      hediyekat: timesEarned(session, row),
      hediyestokdetails: (row.m_hediyeler ?? []).map((gift: Row) => {
        const card = db.find(gift._key_scf_stokkart)!;
        return {
          _key: card._key,
          stokkartkodu: card.stokkartkodu,
          aciklama: card.aciklama,
          birimkey: unitOf(card)?._key,
        };
      }),
    })),
  };
}

const linesReply = (session: Session, ctx: CallContext): Reply => {
  updateTotals(session);
  return { result: { m_kalemler: linesForReply(session, ctx), m_altlar: footersForReply(session, ctx) } };
};

/**
 * Answers `tsifm_promosyon_uygula`: adds the chosen gifts or reduces the prices. Refuses more gifts than were earned.
 */
export function applyPromotion(args: Row, ctx: CallContext): Reply {
  const session = findSession(args, ctx);
  const { promosyon_key, hediyeStoklar = [] } = args.promosyon ?? {};
  const promotion = ctx.db.table('scf_promosyon').find(one => one._key === keyOf(promosyon_key));
  const count = promotion ? timesEarned(session, promotion) : 0;
  if (!promotion || !count) throw refusal('Promosyon koşulu sağlanmıyor.');
  const lines = qualifyingLines(session, promotion);
  if (Number(promotion.hediyeturu) === 0) {
    const given = hediyeStoklar.reduce((sum: any, gift: Row) => sum.plus(big(gift.miktar)), big(0));
    if (given.eq(0) || given.gt(big(promotion.hediyemiktar).times(count)))
      throw refusal('Hediye miktarı promosyona uymuyor.');
    for (const gift of hediyeStoklar) {
      const line = createLine(session, requireCard(ctx.db, gift._key), gift._key_scf_kalem_birimleri, ctx);
      Object.assign(line, {
        miktar: toDecimal(big(gift.miktar)),
        birimfiyati: toDecimal(big(promotion.hediyebirimfiyat)),
        indirim1: zero,
        indirim2: zero,
        hediye: 1,
        _key_scf_promosyon: promotion._key,
      });
      session.doc.m_kalemler.push(recomputeLine(session, line, 'miktar', ctx));
    }
  }
  for (const line of lines) {
    line._key_scf_promosyon = promotion._key;
    line.promosyonindirimi = line.indirim3;
    if (Number(promotion.hediyeturu) === 0) continue;
    if (big(promotion.hediyeindirimorani).gt(0)) line.indirim3 = toDecimal(big(promotion.hediyeindirimorani));
    if (big(promotion.hediyeindirimtutari).gt(0) && big(line.tutari).gt(0))
      line.indirim3 = toDecimal(
        big(promotion.hediyeindirimtutari).times(count).times(100).div(big(line.tutari)).div(lines.length),
      );
    recomputeLine(session, line, 'indirim3', ctx);
  }
  return linesReply(session, ctx);
}

/** Answers `tsifm_promosyon_kaldir`: takes back a promotion with its gifts and discounts. */
export function removePromotion(args: Row, ctx: CallContext): Reply {
  const session = findSession(args, ctx);
  const { doc } = session;
  const promotion = requireLine(session, args.promosyon?.kalem_index ?? args.kalem_index)._key_scf_promosyon;
  if (!promotion) throw refusal('Bu satırda promosyon yok.');
  doc.m_kalemler = doc.m_kalemler.filter(
    (line: Row) => !(line.hediye && line._key_scf_promosyon === promotion),
  );
  for (const line of doc.m_kalemler) {
    if (line._key_scf_promosyon !== promotion) continue;
    line._key_scf_promosyon = 0n;
    line.indirim3 = line.promosyonindirimi ?? zero;
    recomputeLine(session, line, 'indirim3', ctx);
  }
  return linesReply(session, ctx);
}
