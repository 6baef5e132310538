import { appinfo } from '@/core/appinfo';
import { serverKind } from '@/core/backgroundData';
import { data } from '@/core/data';
import { currentTime } from '@/core/days';
import { keyText } from '@/core/keys';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import { paymentTerminal } from '@/platform/paymentTerminal';
import type { EditingSession, Row } from '../session/editingSession';
import { readAnswer, type SaleAnswer } from './saleMessage';
import { paysFor, type Sale, sales } from './sales';

const TITLE = 'Ödeme Cihazı';
const NOT_STARTED = 'Ödeme uygulaması açılamadı, ödeme alınmadı.';
const NO_ROOM = 'Cihazda yer kalmadığı için ödeme kaydı tutulamıyor. Ödeme başlatılmadı.';
const UNCLEAR =
  'Cihazdan satış onayı gelmedi. Cihazın fişine bakın: müşteriden ödeme alındı mı? Alındıysa tekrar istenmez.';
const STORED =
  'Bu fatura zaten kayıtlı. Ödemesi alındıysa yalnızca kaydedin: Cihaz, faturanın tamamını yeniden tahsil eder.';
const FORGET = 'Bu ödeme bir daha sorulmaz. Başka bir yoldan kayda geçtiyse silin.';
const NOT_WRITTEN =
  'Ödeme alındı, ancak faturaya yazılamadı. "Kaydet"e yeniden bastığınızda ödeme tekrar alınmaz, yalnızca faturaya yazılır.';

/** `session` is the document that is paid: `change` writes down what the device said of it. */
export type Payment = Pick<AppServices, 'askUser' | 'showMessage' | 'askForText'> & {
  session: Pick<EditingSession, 'document' | 'changeHeader'> &
    Partial<Pick<EditingSession, 'refreshTotals' | 'areTotalsCurrent'>>;
  /** It was stored before and is corrected now: its customer may have paid long ago. */
  isStored?: boolean;
};

const money = (value: unknown) => formatNumber(value, 2);

/** A sale that this invoice has paid already, or one that an app that was closed has left behind. */
async function earlier({ askUser, session }: Payment): Promise<Sale | 'stop' | undefined> {
  const document = session.document!;
  const all = await sales.list();
  const mine = all.find(sale => paysFor(sale, document));
  if (mine) return mine;
  for (const sale of all) {
    const taken = readAnswer(sale.answer);
    const text = `${sale.at} · ${money(taken?.TotalPrice ?? sale.total)}\n${translate._(
      taken
        ? 'Cihazda alınan bu ödeme hiçbir faturaya yazılmamış. Bu faturaya mı ait?'
        : 'Cihazda başlatılan bu ödemenin sonucu bilinmiyor. Bu faturaya mı ait?',
    )}`;
    const answer = await askUser('Bekleyen Ödeme', text, ['Evet', 'Başka Faturanın', 'Kapandı'], 'Warning');
    if (!answer) return 'stop';
    if (answer === 'Evet') return sale;
    if (answer !== 'Kapandı') continue;
    // One tap must not lose money that no invoice knows of.
    if (taken && (await askUser('Ödeme Kaydı Silinecek', FORGET, ['Vazgeç', 'Sil'], 'Warning')) !== 'Sil')
      return 'stop';
    await sales.drop(sale.id);
  }
  return undefined;
}

/** What the device has of a document's money. */
export async function moneyTaken(document: Row | undefined): Promise<string | undefined> {
  const sale = document && (await sales.list()).find(one => paysFor(one, document));
  if (!sale) return undefined;
  const taken = readAnswer(sale.answer);
  const state = taken
    ? 'Bu faturanın ödemesi cihazda alındı'
    : 'Bu fatura için cihazda başlatılan ödemenin sonucu bilinmiyor';
  return `${translate._(state)}: ${money(taken?.TotalPrice ?? sale.total)}`;
}

/** What somebody has to know who gives up a document that was paid. */
export async function warningFor(document: Row | undefined): Promise<string | undefined> {
  const taken = await moneyTaken(document);
  return (
    taken &&
    `${taken}\n${translate._(
      'Çıkarsanız ödeme saklanır; cihazla alınacak sonraki ödemede hangi faturaya ait olduğu sorulur. Çıkmak istiyor musunuz?',
    )}`
  );
}

/** The user looks at the device's receipt when the device says nothing. */
async function byReceipt(
  { askUser, showMessage, askForText }: Payment,
  sale: Sale,
): Promise<SaleAnswer | undefined> {
  const answer = await askUser(TITLE, UNCLEAR, ['Alındı', 'Alınmadı'], 'Warning');
  if (answer === 'Alınmadı') {
    await sales.drop(sale.id);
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

async function start(message: object, { session, showMessage }: Payment): Promise<Sale | undefined> {
  if (!(await serverKind.ensureLoaded())) {
    showMessage(NOT_STARTED, 'Error');
    return undefined;
  }
  const now = currentTime();
  const at = now.toLocaleString('tr-TR', { dateStyle: 'short', timeStyle: 'short' });
  const { _key, net } = session.document!;
  const sale: Sale = { id: String(now.getTime()), session: keyText(_key), total: String(net), at };
  if (!(await sales.keep(sale))) {
    showMessage(NO_ROOM, 'Error');
    return undefined;
  }
  const app = data.testUser ? appinfo.paymentTerminalPackage : appinfo.paymentTerminalDemoPackage;
  try {
    return { ...sale, answer: await paymentTerminal.requestPayment(app, sale.id, JSON.stringify(message)) };
  } catch {
    await sales.drop(sale.id);
    showMessage(NOT_STARTED, 'Error');
    return undefined;
  }
}

/** What the device said goes into the document, and with it into the copy that outlives the app. */
async function write({ session }: Payment, { InvoiceNo, DocumentNo }: SaleAnswer): Promise<boolean> {
  const fields: [string, unknown][] = [
    ['belgeno2', InvoiceNo],
    ['ontanimli_uuid', DocumentNo],
    ['_key_pos_pos_tanimi', data.ontanimli__key_pos_pos_tanimi],
  ];
  for (const [field, value] of fields) {
    const outcome = await session.changeHeader(field, value, {}, undefined, true);
    if (outcome.state !== 'done') return false;
  }
  return true;
}

/**
 * Has the payment device take the money of an invoice, once: whatever happens to the app, the network or the save
 * afterwards, another try only finishes what is missing. Answers the sale's id, which is empty where the user wants no
 * money taken; undefined when the save can't go on.
 */
export async function takeMoney(
  payment: Payment,
  makeMessage: () => Promise<object | undefined>,
): Promise<string | undefined> {
  const found = await earlier(payment);
  if (found === 'stop') return undefined;
  let sale = found;
  if (!sale && payment.isStored) {
    const text = `${translate._(STORED)}\n${translate._('Fatura toplamı')}: ${money(payment.session.document!.net)}`;
    const answer = await payment.askUser(TITLE, text, ['Yalnız Kaydet', 'Ödeme Al'], 'Warning');
    if (answer !== 'Ödeme Al') return answer && '';
  }
  if (!sale) {
    const message = await makeMessage();
    sale = message && (await start(message, payment));
  }
  if (!sale) return undefined;
  const answer = readAnswer(sale.answer) ?? (await byReceipt(payment, sale));
  if (!answer) return undefined;
  const { TotalPrice, InvoiceNo, DocumentNo, Id = '' } = answer;
  const kept = { TotalPrice, Id, FinancialDocuments: [{ InvoiceNo, DocumentNo }] };
  const known = { ...sale, answer: JSON.stringify(kept) };
  // The device itself still knows it when there is no room here.
  await sales.keep(known);
  const { session } = payment;
  // One that was built up again, after the login had dropped, has no total yet.
  await session.refreshTotals?.();
  const isSummed = session.areTotalsCurrent !== false;
  const { net } = session.document!;
  if (isSummed && !toBigOrZero(TotalPrice).eq(toBigOrZero(net))) {
    const text = `${translate._('Cihazda alınan')}: ${money(TotalPrice)}\n${translate._('Fatura toplamı')}: ${money(net)}\n${translate._(
      'Ödeme saklandı ve tekrar alınmaz. Faturayı bu tutara getirip yeniden kaydedin ya da ödemeyi cihazda iptal edin.',
    )}`;
    const reply = await payment.askUser(TITLE, text, ['Tamam', 'Cihazda İptal Ettim'], 'Error');
    if (reply === 'Cihazda İptal Ettim') await sales.drop(sale.id);
    return undefined;
  }
  // Only now: who said by mistake that it is this invoice's can still say that it isn't.
  await sales.keep({ ...known, session: keyText(session.document!._key) });
  if (isSummed && (await write(payment, answer))) return Id;
  await payment.askUser(TITLE, NOT_WRITTEN, ['Tamam'], 'Error');
  return undefined;
}
