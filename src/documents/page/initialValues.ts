import { data } from '@/core/data';
import { currentTime, formatTime } from '@/core/days';
import { hasKey } from '@/core/keys';
import { openingDateAndTime } from '@/framework/form/vouchers';
import { callInLiveSession } from '@/framework/session/editContext';
import type { Row } from '@/framework/session/editingSession';
import type { DocumentContext } from '../documentRoad';
import { headerValue } from '../documentSession';
import { defaultAuthority, hasRef, isOpening, isUnsaved, refText, sameRef } from '../entry';
import { leavePromotions } from '../lines/promotions';
import { headerChanged } from './header';
import { followDay, keepAgreedRates, ratesIn } from './rates';
import { takeSource } from './transfers';

/** Changes a header field in the name of the app: it doesn't count as a change of the user. Shows no refusal. */
const setField = (context: DocumentContext, field: string, value: unknown) =>
  callInLiveSession(context, () => context.session.changeHeader(field, value, {}, undefined, true));

/**
 * Dates an unsaved document on the day to book on (`bookingDay`) and the present hour, an opening slip on the first day
 * of its fiscal period, and gives it the exchange rates of that day. Values that the user has typed stay. Does nothing
 * for a stored document.
 */
export async function updateDate(context: DocumentContext): Promise<void> {
  const { of, session } = context;
  const { tarih, saat } = session.document!;
  const isTyped = (name: string) =>
    session.editLogWithUnanswered.steps.some(step => step.fields.veri_key === name && !step.quiet);
  if (!isUnsaved(of) || isTyped('tarih')) return;
  const settings = context.app.userSettings();
  const { bookingDay } = settings.defaults;
  const isMoved = !String(tarih).startsWith(bookingDay);
  const now = {
    tarih: bookingDay,
    ...(isMoved && !!saat && !isTyped('saat') && { saat: formatTime(currentTime()) }),
  };
  const ratesBefore = ratesIn(context);
  for (const [name, value] of Object.entries(isOpening(of) ? openingDateAndTime(settings) : now))
    if (!String(headerValue(session, name)).startsWith(value)) await setField(context, name, value);
  await followDay(context, ratesBefore, false);
}

/**
 * Resets what a copy has from its source but was only meant for that one: its approval, a last day before the copy's own
 * date, and promotions.
 */
async function resetCopy(context: DocumentContext): Promise<void> {
  const { of, session } = context;
  const { onay, sontarih, tarih } = session.document!;
  // The company has no such setting for requests: somebody has to approve them.
  const initialState = of.type === 'TLP' ? 'TEKLIF' : of.par(`scf.${of.kind.template}.onay.ontanimli`);
  if (onay && initialState && onay !== initialState) await setField(context, 'onay', initialState);
  if (sontarih && sontarih < tarih) await setField(context, 'sontarih', '');
  await leavePromotions(context);
}

/**
 * Sets what a new document or a copy starts with, beside the server's own defaults. `account` and `address`: whom it is
 * opened for, if that is known. Returns false if the document that it is created from no longer exists.
 */
export async function setInitialValues(
  context: DocumentContext,
  account: Row | undefined,
  address: unknown,
): Promise<boolean> {
  const { of, session } = context;
  await updateDate(context);
  if (of.copy) await resetCopy(context);
  if (of.mode !== 'New') return true;
  const { parameters } = of;
  const codes = data.ontanimliyetkikodlari;
  const initialKeys: [string, unknown][] = [
    ['_key_sis_seviyekodu', defaultAuthority(of, codes)?._key],
    ['_key_sis_seviyekodu_kasafisi', of.cash ? defaultAuthority(of, codes, true)?._key : undefined],
    ['_key_scf_satiselemani', parameters.isSatisElemani && refText(parameters.satisElemaniData)],
    ['_key_scf_kasa', (of.cash || parameters.isSipOntanimliKasa) && data.ontanimli__key_scf_kasakart],
    ['_key_miy_firsat', refText(parameters.potansiyelFirsatData)],
  ];
  for (const [field, key] of initialKeys)
    if (hasKey(key) && key && field in session.document!) await setField(context, field, key);
  if (hasKey(refText(account))) await headerChanged(context, '_key_scf_carikart', account, account);
  if (hasRef(address) && !sameRef(session.document!._key_scf_carikart_adresleri, address))
    await setField(context, '_key_scf_carikart_adresleri', address);
  if (parameters.aktarType && of.row._key) {
    if (!(await takeSource(context, refText(of.row), parameters.fisTur))) return false;
    await keepAgreedRates(context, parameters.aktarType, [of.row]);
  }
  return true;
}
