import { data } from '@/core/data';
import { currentTime, type Day, formatDay, formatTime } from '@/core/days';
import { hasKey } from '@/core/keys';
import type { DocumentHeader } from '@/core/records/documents';
import { openingDateAndTime } from '@/framework/form/vouchers';
import { isSameValue } from '@/framework/sending/compare';
import { callInLiveSession } from '@/framework/session/editContext';
import type { LineId, Row } from '@/framework/session/editingSession';
import type { DocumentContext } from '../documentContext';
import { headerValue } from '../documentSession';
import {
  defaultAuthorityCode,
  hasRef,
  isNewOrCopy,
  isOpeningStockSlip,
  keyTextOf,
  sameRef,
} from '../documentSetup';
import { removeCopiedPromotions } from '../lines/promotions';
import { currentRates, restoreAgreedRates, updateRatesToDate } from './exchangeRates';
import { changeHeaderField } from './headerChanges';
import { transferSource } from './transfers';

/**
 * Changes a header field in the name of the app: it doesn't count as a change of the user. Asks nothing and shows no
 * refusal.
 */
const setHeaderField = (context: DocumentContext, field: string, value: unknown) =>
  callInLiveSession(context, () => context.session.changeHeader(field, value, {}, { isAutomatic: true }));

/**
 * Sends for an unsaved document the day to book on and the present time, for an opening slip the first day of its
 * fiscal period, and that day's exchange rates. Doesn't ask or tell the user. Does nothing for a stored document, or if
 * he has typed the date himself.
 */
export async function updateDateAndRates(context: DocumentContext): Promise<void> {
  const { setup, session } = context;
  const { tarih, saat } = session.document!;
  const isTyped = (name: string) =>
    session.editLogWithUnanswered.steps.some(step => step.fields.veri_key === name && !step.quiet);
  if (!isNewOrCopy(setup) || isTyped('tarih')) return;
  const settings = context.app.userSettings();
  const { bookingDay } = settings.defaults;
  const isMoved = !String(tarih).startsWith(bookingDay);
  const now: Partial<Pick<DocumentHeader, 'tarih' | 'saat'>> = {
    tarih: bookingDay,
    ...(isMoved && !!saat && !isTyped('saat') && { saat: formatTime(currentTime()) }),
  };
  const ratesBefore = currentRates(context);
  for (const [name, value] of Object.entries(isOpeningStockSlip(setup) ? openingDateAndTime(settings) : now))
    if (!String(headerValue(session, name)).startsWith(value)) await setHeaderField(context, name, value);
  await updateRatesToDate(context, ratesBefore, { mayAskUser: false });
}

/** Days on which something was agreed or paid in the source of a copy, with their titles. */
const AGREED_DAYS = {
  header: {
    sontarih: 'Geçerlilik Tarihi',
    ihtiyactarihi: 'İhtiyaç Tarihi',
    earsivodemetarihi: 'E-Arşiv Ödeme Tarihi',
  },
  line: { teslimattarihi: 'Teslimat Tarihi', ihtiyactarihi: 'İhtiyaç Tarihi' },
} as const;

/** A day that a copy has from its source. */
interface CopiedDay {
  field: string;
  title: string;
  day: Day;
  /** The line that has it. Undefined for the header. */
  line?: LineId;
}

/** Returns the days that a copy still has from its source, as neither the app nor the user has changed them. */
export function copiedDays({ setup, session }: DocumentContext): CopiedDay[] {
  if (!setup.isCopy) return [];
  const daysIn = (titles: Record<string, string>, now: Row = {}, atOpen: Row = {}, line?: LineId) =>
    Object.entries(titles).flatMap(([field, title]): CopiedDay[] => {
      const day = String(now[field] ?? '').slice(0, 10);
      return formatDay(day) && isSameValue(now[field], atOpen[field]) ? [{ field, title, day, line }] : [];
    });
  return [
    ...daysIn(AGREED_DAYS.header, session.document, session.documentAtOpen),
    ...[...session.linesById()].flatMap(([id, line]) =>
      daysIn(AGREED_DAYS.line, line, session.findLineAtOpen(id), id),
    ),
  ];
}

/**
 * Sends for a new copy what it must not take over from its source: approval state, agreed days before its own date, and
 * promotions. Doesn't ask the user. The numbers are new anyway. (Forms without an editing session name such fields in
 * `emptiedInCopy`.)
 */
async function resetCopy(context: DocumentContext): Promise<void> {
  const { setup, session } = context;
  const { onay, tarih } = session.document!;
  // The company has no such setting for requests: somebody has to approve them.
  const initialState =
    setup.type === 'TLP' ? 'TEKLIF' : setup.parameter(`scf.${setup.kind.template}.onay.ontanimli`);
  if (onay && initialState && onay !== initialState) await setHeaderField(context, 'onay', initialState);
  for (const { field, day, line } of copiedDays(context))
    if (day >= tarih) continue;
    else if (line === undefined) await setHeaderField(context, field, '');
    else await callInLiveSession(context, () => session.changeLine(line, field, ''));
  await removeCopiedPromotions(context);
}

/**
 * Sends what a new document or a copy begins with, beside the server's own defaults, and transfers the lines of the
 * document that it is created from. `account` and `address`: for whom it was opened. Returns false, after telling the
 * user why, if that document had no lines left to transfer or the server didn't answer.
 */
export async function setInitialValues(
  context: DocumentContext,
  account: Row | undefined,
  address: unknown,
): Promise<boolean> {
  const { setup, session } = context;
  await updateDateAndRates(context);
  if (setup.isCopy) await resetCopy(context);
  if (setup.mode !== 'New') return true;
  const { screenParams } = setup;
  const codes = data.ontanimliyetkikodlari;
  const initialKeys: [string, unknown][] = [
    ['_key_sis_seviyekodu', defaultAuthorityCode(setup, codes)?._key],
    [
      '_key_sis_seviyekodu_kasafisi',
      setup.isCashInvoice ? defaultAuthorityCode(setup, codes, { forCashSlip: true })?._key : undefined,
    ],
    ['_key_scf_satiselemani', screenParams.isSatisElemani && keyTextOf(screenParams.satisElemaniData)],
    [
      '_key_scf_kasa',
      (setup.isCashInvoice || screenParams.isSipOntanimliKasa) && data.ontanimli__key_scf_kasakart,
    ],
    ['_key_miy_firsat', keyTextOf(screenParams.potansiyelFirsatData)],
  ];
  for (const [field, key] of initialKeys)
    if (hasKey(key) && key && field in session.document!) await setHeaderField(context, field, key);
  if (hasKey(keyTextOf(account)))
    await changeHeaderField(context, '_key_scf_carikart', account, { linkedRow: account });
  if (hasRef(address) && !sameRef(session.document!._key_scf_carikart_adresleri, address))
    await setHeaderField(context, '_key_scf_carikart_adresleri', address);
  if (screenParams.aktarType && setup.openedRow._key) {
    if (!(await transferSource(context, keyTextOf(setup.openedRow), screenParams.fisTur))) return false;
    await restoreAgreedRates(context, screenParams.aktarType, [setup.openedRow]);
  }
  return true;
}
