import { methods } from '@/core/methods';
import { Big, formatNumber, toBig, toBigOrZero } from '@/core/numbers';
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

/** Promotions are for documents that are being written, and for who may give them. */
export const mayApplyPromotions = (setup: DocumentSetup): boolean =>
  isNewOrCopy(setup) && canHavePromotions(setup) && setup.hasRight('scf.scf2620.05');

/** The promotions that fit the document; undefined where the server doesn't tell. */
export async function fetchPromotions(
  { session, app }: DocumentContext,
  silent = false,
): Promise<Row[] | undefined> {
  const outcome = await session.fetchInSession(methods.tsifmPromosyonListele, {}, silent);
  if (!silent) showRefusal(app, outcome);
  return rowsOf(outcome);
}

export const maxGiftQuantity = (promotion: Row): Big =>
  toBigOrZero(promotion.hediyemiktar).times(toBigOrZero(promotion.hediyekat));

/** The only gift there is comes whole, unless somebody types less. */
export const defaultGiftQuantities = (promotion: Row): Record<string, string> => {
  const [stock, another]: Row[] = promotion.hediyestokdetails ?? [];
  const many = maxGiftQuantity(promotion);
  return stock && !another && many.gt(0) ? { [String(stock._key)]: many.toFixed() } : {};
};

/** The chosen gifts, or why they can't be given. Nothing typed gives nothing. */
export function selectedGifts(
  promotion: Row,
  giftQuantities: Record<string, string>,
): { gifts: Row[]; refusal?: string } {
  const gifts: Row[] = (promotion.hediyestokdetails ?? []).flatMap((stock: Row) => {
    const miktar = giftQuantities[String(stock._key)];
    if (!toBig(miktar)?.gt(0)) return [];
    const { _key, stokkartkodu, aciklama, birimkey } = stock;
    return [{ _key, stokkartkodu, aciklama, _key_scf_kalem_birimleri: birimkey, miktar }];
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

/** Once, also when the answer gets lost: gifts would be given twice. False: it isn't applied. */
export async function applyPromotion(
  context: DocumentContext,
  promotion: Row,
  giftQuantities: Record<string, string>,
): Promise<boolean> {
  const { session, app } = context;
  const kind = Number(promotion.hediyeturu);
  if (!(kind >= 0 && kind <= 11)) return false;
  // The promotions come back, and would hide what the bar says.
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
  // Nobody knows whether a server counts the goods that have earned it before once more.
  const isGiven = session.lines.some(line => sameRef(line._key_scf_promosyon, promotion));
  const question = 'Bu promosyon bu belgede uygulandı. Yeni satırlar için bir daha uygulansın mı?';
  if (isGiven && !(await confirm(app, TITLE, question, 'Warning', ['Uygula', 'Vazgeç']))) return false;
  const send = () => session.callMethod(methods.tsifmPromosyonUygula, { promosyon }, 'lists');
  const outcome = await callWithRetry(context, send, session.wasCarriedOut);
  const reasons = refusalReasons(outcome);
  return reasons ? refuse(reasons.join('\n')) : outcome.state === 'done';
}

export async function removePromotion(context: DocumentContext, line: LineId): Promise<void> {
  const { setup, session, app } = context;
  if (!canHavePromotions(setup)) return;
  const fieldsAt = (kalem_index: number) => ({ promosyon: { kalem_index } });
  const send = () => session.callMethodOnLine(line, methods.tsifmPromosyonKaldir, fieldsAt, 'lists');
  showRefusal(app, await callWithRetry(context, send, session.wasCarriedOut));
}

/** What a copy's source was given isn't this one's: whatever fits it is offered anew. */
export async function removeCopiedPromotions(context: DocumentContext): Promise<void> {
  const { setup, session } = context;
  if (!mayApplyPromotions(setup)) return;
  const given = (id: LineId) => session.findLine(id)?._key_scf_promosyon;
  for (const id of session.state.lineIds) if (hasRef(given(id))) await removePromotion(context, id);
}
