import type { Key } from '@/core/keys';
import { methods } from '@/core/methods';
import { Big, formatNumber, toBig, toBigOrZero } from '@/core/numbers';
import type { DocumentLine, Promotion, PromotionGift } from '@/core/records/documents';
import { translate } from '@/core/translate';
import { rowsOf } from '@/core/webservice';
import { callWithRetry, confirm, refusalReasons, showRefusal } from '@/framework/session/editContext';
import type { LineId, Row } from '@/framework/session/editingSession';
import type { DocumentContext } from '../documentContext';
import { canHavePromotions, type DocumentSetup, hasRef, isNewOrCopy, sameRef } from '../documentSetup';

/** What a promotion gives, by its `hediyeturu`. */
export const promotionTypeNames = [
  'Hediye Ürün',
  'Birim Fiyat',
  'İndirim Tutarı',
  'İndirim Oranı',
  'Satır İndirimi',
  'Satır İndirim Oranı',
  'Fiş İndirimi',
  'Fiş İndirim Oranı',
  'Genel Toplam İndirimi',
  'Genel Toplam İndirim Oranı',
  'Fiyat Listesi',
  'Puan',
];

/**
 * Returns whether the user may apply promotions to this document: he has the right, and it is a purchase or sale that
 * isn't stored yet.
 */
export const mayApplyPromotions = (setup: DocumentSetup): boolean =>
  isNewOrCopy(setup) && canHavePromotions(setup) && setup.hasRight('scf.scf2620.05');

/** Fetches the promotions that fit the document's lines and haven't been applied. */
export async function fetchPromotions(
  { session, app }: DocumentContext,
  { silent = false } = {},
): Promise<Promotion[] | undefined> {
  const outcome = await session.fetchInSession(methods.tsifmPromosyonListele, {}, silent);
  if (!silent) showRefusal(app, outcome);
  return rowsOf<Promotion>(outcome);
}

/**
 * Returns how many pieces a promotion gives in all: the quantity of a gift times how often it was earned. 0 if it gives
 * none.
 */
export const maxGiftQuantity = (promotion: Partial<Promotion>): Big =>
  toBigOrZero(promotion.hediyemiktar).times(toBigOrZero(promotion.hediyekat));

/**
 * Returns the quantities that are filled in at first, by the products' keys: { '17': '3' } if there is only one product
 * to choose, with all that the promotion gives. {} if there are several.
 */
export const defaultGiftQuantities = (promotion: Partial<Promotion>): Record<string, string> => {
  const [stock, another] = promotion.hediyestokdetails ?? [];
  const many = maxGiftQuantity(promotion);
  return stock && !another && many.gt(0) ? { [String(stock._key)]: many.toFixed() } : {};
};

/** A gift with its quantity, as it is sent. */
type ChosenGift = Omit<PromotionGift, 'birimkey'> &
  Pick<DocumentLine, 'miktar'> & { _key_scf_kalem_birimleri: Key };

/**
 * Returns the gifts for which the user has entered a quantity, as they are sent, and in `refusal` why he can't have
 * them: too many pieces, or several products where only one is allowed. `gifts` is [] if he has entered nothing.
 */
export function selectedGifts(
  promotion: Partial<Promotion>,
  giftQuantities: Record<string, string>,
): { gifts: ChosenGift[]; refusal?: string } {
  const gifts = (promotion.hediyestokdetails ?? []).flatMap((stock): ChosenGift[] => {
    const miktar = giftQuantities[String(stock._key)];
    if (!toBig(miktar)?.gt(0)) return [];
    const { _key, stokkartkodu, aciklama, birimkey } = stock;
    return [{ _key, stokkartkodu, aciklama, _key_scf_kalem_birimleri: birimkey, miktar: miktar! }];
  });
  const most = maxGiftQuantity(promotion);
  const sum = gifts.reduce((all, gift) => all.plus(gift.miktar), new Big(0));
  if (promotion.hediyeoperatoru === 'VEYA' && gifts.length > 1)
    return { gifts, refusal: translate._('VEYA durumunda yalnız bir satırda hediye seçebilirsiniz!') };
  if (sum.gt(most))
    return {
      gifts,
      refusal: `${translate._('En fazla ')}${formatNumber(most)}${translate._(' miktar girebilirsiniz!')}`,
    };
  return { gifts };
}

const TITLE = 'Promosyon Uygula';

/**
 * Applies a promotion to the open document, once also over a bad connection. Asks the user only if the document has it
 * already. Returns false if it isn't applied: he has said no, or was told why, such as that no gift is chosen. After a
 * success he isn't told.
 */
export async function applyPromotion(
  context: DocumentContext,
  promotion: Partial<Promotion>,
  giftQuantities: Record<string, string>,
): Promise<boolean> {
  const { session, app } = context;
  const kind = Number(promotion.hediyeturu);
  if (!(kind >= 0 && kind <= 11)) return false;
  // A dialog, because the promotions are shown again and would hide a message.
  const refuse = async (text: string) => {
    await app.askUser(TITLE, text, ['Tamam'], 'Warning');
    return false;
  };
  const promosyon: Row = { promosyon_key: promotion._key };
  if (kind === 0) {
    const { gifts, refusal } = selectedGifts(promotion, giftQuantities);
    if (refusal || !gifts.length) return refuse(refusal ?? 'Hediye miktarını yazın.');
    promosyon.hediyeStoklar = gifts;
  }
  // The server may count the same lines for it once more.
  const isGiven = session.lines.some(line => sameRef(line._key_scf_promosyon, promotion));
  const question = 'Bu promosyon bu belgede uygulandı. Yeni satırlar için bir daha uygulansın mı?';
  if (isGiven && !(await confirm(app, TITLE, question, 'Warning', ['Uygula', 'Vazgeç']))) return false;
  const send = () => session.callMethod(methods.tsifmPromosyonUygula, { promosyon }, 'lists');
  const outcome = await callWithRetry(context, send, session.wasCarriedOut);
  const reasons = refusalReasons(outcome);
  return reasons ? refuse(reasons.join('\n')) : outcome.state === 'done';
}

/**
 * Removes the promotion of a line on the server, and with it its gifts, without asking. Shows a refusal. Does nothing
 * for documents that can't have promotions, and for stored invoices and dispatch notes.
 */
export async function removePromotion(context: DocumentContext, line: LineId): Promise<void> {
  const { setup, session, app } = context;
  if (!canHavePromotions(setup)) return;
  const fieldsAt = (kalem_index: number) => ({ promosyon: { kalem_index } });
  const send = () => session.callMethodOnLine(line, methods.tsifmPromosyonKaldir, fieldsAt, 'lists');
  showRefusal(app, await callWithRetry(context, send, session.wasCarriedOut));
}

/**
 * Removes the promotions that a copy has from its source, without asking: those that fit the copy are offered again.
 * Does nothing if the user may not apply promotions.
 */
export async function removeCopiedPromotions(context: DocumentContext): Promise<void> {
  const { setup, session } = context;
  if (!mayApplyPromotions(setup)) return;
  const given = (id: LineId) => session.findLine(id)?._key_scf_promosyon;
  for (const id of session.state.lineIds) if (hasRef(given(id))) await removePromotion(context, id);
}
