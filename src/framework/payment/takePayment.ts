import { appinfo } from '@/core/appinfo';
import { serverKind } from '@/core/backgroundData';
import { data } from '@/core/data';
import { currentTime } from '@/core/days';
import { keyText } from '@/core/keys';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import type { EditingSession, Row } from '@/framework/session/editingSession';
import { paymentTerminal } from '@/platform/paymentTerminal';
import { type ChargedBill, isPaymentFor, pendingSales, saleAmount, type TerminalSale } from './pendingSales';
import { parseSaleAnswer, type SaleAnswer } from './saleRequest';

const TITLE = 'Ödeme Cihazı';
const NOT_STARTED = 'Ödeme uygulaması açılamadı, ödeme alınmadı.';
const NO_ROOM = 'Cihazda yer kalmadığı için ödeme kaydı tutulamıyor. Ödeme başlatılmadı.';
const NO_ANSWER =
  'Cihazdan satış onayı gelmedi. Cihazın fişine bakın: müşteriden ödeme alındı mı? Alındıysa tekrar istenmez.';
const ALREADY_STORED =
  'Bu fatura zaten kayıtlı. Ödemesi alındıysa yalnızca kaydedin: Cihaz, faturanın tamamını yeniden tahsil eder.';
const CONFIRM_DELETE = 'Bu ödeme bir daha sorulmaz. Başka bir yoldan kayda geçtiyse silin.';
const NOT_WRITTEN =
  'Ödeme alındı, ancak faturaya yazılamadı. "Kaydet"e yeniden bastığınızda ödeme tekrar alınmaz, yalnızca faturaya yazılır.';

/** `session` has the document that is paid. The answer of the payment device is written into it. */
export type PaymentContext = Pick<AppServices, 'askUser' | 'showMessage' | 'askForText'> & {
  session: Pick<EditingSession, 'document' | 'changeHeader'> &
    Partial<Pick<EditingSession, 'refreshTotals' | 'areTotalsCurrent'>>;
  /** The document was saved before, so its customer may have paid already. */
  isStored?: boolean;
  /** The restaurant's bill that the document stands for. */
  bill?: ChargedBill;
};

const formatAmount = (value: unknown) => formatNumber(value, 2);

/**
 * Returns an earlier sale that pays this document, without asking. If there are only sales of unknown documents, asks
 * the user about each whether it belongs to this one, and deletes those that he says are closed, after a second
 * question if money was taken. 'stop' if he leaves a question, undefined if none belongs to it.
 */
async function askForEarlierSale({
  askUser,
  session,
}: PaymentContext): Promise<TerminalSale | 'stop' | undefined> {
  const document = session.document!;
  const pending = await pendingSales.list();
  const saleOfDocument = pending.find(sale => isPaymentFor(sale, document));
  if (saleOfDocument) return saleOfDocument;
  for (const sale of pending) {
    const taken = parseSaleAnswer(sale.answer);
    const known = [sale.bill?.name, sale.at, formatAmount(saleAmount(sale))].filter(Boolean).join(' · ');
    const text = `${known}\n${translate._(
      taken
        ? 'Cihazda alınan bu ödeme hiçbir faturaya yazılmamış. Bu faturaya mı ait?'
        : 'Cihazda başlatılan bu ödemenin sonucu bilinmiyor. Bu faturaya mı ait?',
    )}`;
    const answer = await askUser('Bekleyen Ödeme', text, ['Evet', 'Başka Faturanın', 'Kapandı'], 'Warning');
    if (!answer) return 'stop';
    if (answer === 'Evet') return sale;
    if (answer !== 'Kapandı') continue;
    // Asked twice, so that one tap can't lose a payment that no invoice has.
    if (
      taken &&
      (await askUser('Ödeme Kaydı Silinecek', CONFIRM_DELETE, ['Vazgeç', 'Sil'], 'Warning')) !== 'Sil'
    )
      return 'stop';
    await pendingSales.delete(sale.id);
  }
  return undefined;
}

/**
 * Returns a translated text with the amount that the payment device has taken for this document, or was asked for
 * without telling the result. The caller shows it. Undefined if there is no such payment.
 */
export async function describeTakenPayment(document: Row | undefined): Promise<string | undefined> {
  const sale = document && (await pendingSales.list()).find(one => isPaymentFor(one, document));
  if (!sale) return undefined;
  const state = parseSaleAnswer(sale.answer)
    ? 'Bu faturanın ödemesi cihazda alındı'
    : 'Bu fatura için cihazda başlatılan ödemenin sonucu bilinmiyor';
  return `${translate._(state)}: ${formatAmount(saleAmount(sale))}`;
}

/**
 * Returns the question for a user who leaves a document without saving although its payment was taken, or may have
 * been. The caller asks it. Undefined if there was no payment.
 */
export async function paymentLeaveWarning(document: Row | undefined): Promise<string | undefined> {
  const taken = await describeTakenPayment(document);
  return (
    taken &&
    `${taken}\n${translate._(
      'Çıkarsanız ödeme saklanır; cihazla alınacak sonraki ödemede hangi faturaya ait olduğu sorulur. Çıkmak istiyor musunuz?',
    )}`
  );
}

/**
 * Asks the user whether the payment device's receipt shows a payment, and for its invoice number, because the device
 * gave no answer. Undefined if he leaves. Also if nothing was paid: then the sale is deleted, and he is told that he
 * can start again.
 */
async function askWhatReceiptSays(
  { askUser, showMessage, askForText }: PaymentContext,
  sale: TerminalSale,
): Promise<SaleAnswer | undefined> {
  const answer = await askUser(TITLE, NO_ANSWER, ['Alındı', 'Alınmadı'], 'Warning');
  if (answer === 'Alınmadı') {
    await pendingSales.delete(sale.id);
    showMessage('Ödeme alınmadı. "Kaydet" ile yeniden başlatabilirsiniz.', 'Warning');
  }
  if (answer !== 'Alındı') return undefined;
  const InvoiceNo = await askForText({
    title: TITLE,
    label: 'Fişteki Fatura No',
    required: true,
  });
  return InvoiceNo ? { TotalPrice: sale.total, Id: '', InvoiceNo, DocumentNo: '' } : undefined;
}

/**
 * Stores a sale on this device, opens the payment app and waits for its answer. Returns the sale with the answer, which
 * is missing if the app gave none: the customer may have paid. Undefined after telling the user that the app can't be
 * opened or there is no room for the sale: no money was taken.
 */
async function startSale(
  request: object,
  { session, showMessage, bill }: PaymentContext,
): Promise<TerminalSale | undefined> {
  if (!(await serverKind.ensureLoaded())) {
    showMessage(NOT_STARTED, 'Error');
    return undefined;
  }
  const now = currentTime();
  const at = now.toLocaleString('tr-TR', { dateStyle: 'short', timeStyle: 'short' });
  const { _key, net } = session.document!;
  const sale = { id: String(now.getTime()), session: keyText(_key), total: String(net), at, bill };
  if (!(await pendingSales.save(sale))) {
    showMessage(NO_ROOM, 'Error');
    return undefined;
  }
  const app = data.testUser ? appinfo.paymentTerminalPackage : appinfo.paymentTerminalDemoPackage;
  try {
    return { ...sale, answer: await paymentTerminal.requestPayment(app, sale.id, JSON.stringify(request)) };
  } catch {
    await pendingSales.delete(sale.id);
    showMessage(NOT_STARTED, 'Error');
    return undefined;
  }
}

/**
 * Writes the number of the device's receipt into the document on the server, which isn't saved by that. False if that
 * didn't work: the caller tells the user.
 */
async function writeToDocument(
  { session }: PaymentContext,
  { InvoiceNo, DocumentNo }: SaleAnswer,
): Promise<boolean> {
  const fields: [string, unknown][] = [
    ['belgeno2', InvoiceNo],
    ['ontanimli_uuid', DocumentNo],
    ['_key_pos_pos_tanimi', data.ontanimli__key_pos_pos_tanimi],
  ];
  for (const [field, value] of fields) {
    const outcome = await session.changeHeader(field, value, {}, { isAutomatic: true });
    if (outcome.state !== 'done') return false;
  }
  return true;
}

/**
 * Lets the payment device take the money for an invoice, once, and writes its answer into the invoice, which the caller
 * then saves. If money was taken before, another try only writes the answer. Returns the sale's id: '' if the device
 * gave none, or the user saves a stored invoice without a payment. Undefined if the save has to stop; he then knows
 * why, such as that the device took another amount.
 */
export async function takePayment(
  context: PaymentContext,
  createRequest: () => Promise<object | undefined>,
): Promise<string | undefined> {
  const earlierSale = await askForEarlierSale(context);
  if (earlierSale === 'stop') return undefined;
  let sale = earlierSale;
  if (!sale && context.isStored) {
    const text = `${translate._(ALREADY_STORED)}\n${translate._('Fatura toplamı')}: ${formatAmount(context.session.document!.net)}`;
    const answer = await context.askUser(TITLE, text, ['Yalnız Kaydet', 'Ödeme Al'], 'Warning');
    if (answer !== 'Ödeme Al') return answer && '';
  }
  if (!sale) {
    const request = await createRequest();
    sale = request && (await startSale(request, context));
  }
  if (!sale) return undefined;
  const answer = parseSaleAnswer(sale.answer) ?? (await askWhatReceiptSays(context, sale));
  if (!answer) return undefined;
  const { TotalPrice, InvoiceNo, DocumentNo, Id = '' } = answer;
  const answerToKeep = { TotalPrice, Id, FinancialDocuments: [{ InvoiceNo, DocumentNo }] };
  const answeredSale = { ...sale, answer: JSON.stringify(answerToKeep) };
  // If there is no room here, the payment device still has the answer.
  await pendingSales.save(answeredSale);
  const { session } = context;
  // A document that was rebuilt after a new login has no total yet.
  await session.refreshTotals?.();
  const isTotalCurrent = session.areTotalsCurrent !== false;
  const { net } = session.document!;
  if (isTotalCurrent && !toBigOrZero(TotalPrice).eq(toBigOrZero(net))) {
    const text = `${translate._('Cihazda alınan')}: ${formatAmount(TotalPrice)}\n${translate._('Fatura toplamı')}: ${formatAmount(net)}\n${translate._(
      'Ödeme saklandı ve tekrar alınmaz. Faturayı bu tutara getirip yeniden kaydedin ya da ödemeyi cihazda iptal edin.',
    )}`;
    const reply = await context.askUser(TITLE, text, ['Tamam', 'Cihazda İptal Ettim'], 'Error');
    if (reply === 'Cihazda İptal Ettim') await pendingSales.delete(sale.id);
    return undefined;
  }
  // Only now is the sale tied to this document: until here the user can still say that it belongs to another one.
  const key = keyText(session.document!._key);
  if (sale.session !== key) await pendingSales.save({ ...answeredSale, session: key, bill: context.bill });
  if (isTotalCurrent && (await writeToDocument(context, answer))) return Id;
  await context.askUser(TITLE, NOT_WRITTEN, ['Tamam'], 'Error');
  return undefined;
}
