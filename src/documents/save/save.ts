import { branchOfWarehouse } from '@/core/data';
import { isYes } from '@/core/flags';
import { hasKey, keyOf } from '@/core/keys';
import { methods } from '@/core/methods';
import { sumField, toBigOrZero } from '@/core/numbers';
import type { AnyDocumentHeader, AnyDocumentLine } from '@/core/records/documents';
import { translate } from '@/core/translate';
import { type CallOutcome, resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { fetchEarlierPayments } from '@/framework/payment/fetchEarlierPayments';
import { fetchHasTerminalApp } from '@/framework/payment/pendingSales';
import { maySeeReport } from '@/framework/records/amountRights';
import { askServerQuestion, confirm, serverQuestionsIn } from '@/framework/session/editContext';
import type { Row } from '@/framework/session/editingSession';
import { lineName } from '@/framework/session/lineInfo';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import type { DocumentContext } from '../documentContext';
import { branchField, hasRef, isNewOrCopy, sameRef, warehouseField } from '../documentSetup';
import { storedKeyOf } from './documentDraft';
import { printStoredDocument } from './printStoredDocument';

/** What a save asks of the open record. Each function returns false if the save ends here; the user knows why. */
export interface DocumentSaveChecks {
  /** `confirmed`: what the user has read and agreed to. It is another object after he has confirmed again. */
  saveConfirmation: { confirmed?: unknown };
  /** Asks the user whether to save, unless he has confirmed what is in the document now. */
  confirmSave(): Promise<boolean>;
  /** Checks the header's fields, and shows where something is missing. */
  checkFields(): Promise<boolean>;
  /** Takes over what colleagues have changed meanwhile, and lets the user confirm the result. */
  confirmLatestState(): Promise<boolean>;
}

/** Says whether e-archive invoices are sent on at once: "O" always, "S" if the user wants it. */
const INTEGRATOR_PARAMETER = 'efa.earsiv.entegratoregonderim';
/** Returns whether the open document is an e-archive invoice. */
const isEArchiveInvoice = ({ document }: DocumentContext['session']) =>
  ['2', '3'].includes(String(document?.efaturasenaryosu));

/** Shows a problem in a dialog and waits until the user has read it. Always returns false. */
const showProblem = async (
  app: AppServices,
  title: string,
  text: string,
  type: 'Information' | 'Warning' = 'Information',
) => {
  await app.askUser(title, text, ['Tamam'], type);
  return false;
};

const checkHasLines = async ({ session, app, title }: DocumentContext): Promise<boolean> =>
  session.lines.length > 0 ||
  showProblem(app, 'Kalemler', `${title}${translate._(' boş olarak kaydedilemez!')}`);

/**
 * Checks quantities, warehouses and fields before a save. Returns false at the first problem, after telling the user.
 */
async function checkDocument(
  { setup, session, app }: DocumentContext,
  { checkFields }: DocumentSaveChecks,
): Promise<boolean> {
  const { document: doc = {} as Partial<AnyDocumentHeader>, lines } = session;
  const unevenLine = lines.findIndex(line => {
    if (!line.m_varyantlar?.length || String(line.varyantlistok) !== '1') return false;
    return !sumField(line.m_varyantlar, 'miktar').eq(toBigOrZero(line.anamiktar));
  });
  if (unevenLine >= 0)
    return showProblem(
      app,
      'Uyarı',
      `${translate._('Varyant miktarı ile satır miktarı uyuşmuyor ')}${unevenLine + 1}${translate._(' .satır')}`,
    );
  // Stored documents can have negative quantities for a reason.
  const isNegative = ({ miktar, m_varyantlar = [], m_seriler = [] }: Partial<AnyDocumentLine>): boolean =>
    toBigOrZero(miktar).lt(0) || [...m_varyantlar, ...m_seriler].some(isNegative);
  const negativeLine = isNewOrCopy(setup) && lines.find(isNegative);
  if (negativeLine)
    return showProblem(
      app,
      'Uyarı!',
      `${lineName(negativeLine)}: ${translate._('miktar sıfırın altında olamaz.')}`,
      'Warning',
    );
  const { _key_sis_depo_dest: target } = doc;
  const isSame = hasRef(target) && sameRef(target, doc[warehouseField(setup)]);
  if (setup.type === 'IRS' && isSame && sameRef(doc._key_sis_sube_dest, doc[branchField(setup)]))
    return showProblem(app, 'Depolar Aynı!', 'Aynı depolar arası irsaliye kesilemez.');
  const [branch, its] = [doc._key_sis_sube_dest, target?._key_sis_sube ?? branchOfWarehouse(target)];
  if (hasRef(branch) && hasRef(its) && !sameRef(branch, its))
    return showProblem(app, 'Uyarı!', 'Karşı Depo, seçilen Karşı Şubede değil.', 'Warning');
  if (setup.type === 'MAL' && setup.turu === '1') {
    // Without a target the goods would be gone.
    if (!hasRef(target)) return showProblem(app, 'Uyarı!', 'Karşı Depo seçilmelidir.', 'Warning');
    if (isSame) return showProblem(app, 'Depolar Aynı!', 'Ürünler bulundukları depoya aktarılamaz.');
  }
  return checkFields();
}

/** "enter": the user enters how the invoice is paid. "none": there is nothing to enter. "stop": it can't be saved. */
type PaymentStep = 'none' | 'enter' | 'stop';

/**
 * Returns whether the user has to enter how the document is paid: for invoices with an account that have a payment
 * plan, whether that is for now or later, or that are paid into a cash box.
 */
export function asksForPayments({ setup, session }: DocumentContext): boolean {
  const { _key_scf_carikart, _key_scf_odeme_plani }: Partial<AnyDocumentHeader> = session.document ?? {};
  return (
    setup.type === 'FAT' && hasRef(_key_scf_carikart) && (hasRef(_key_scf_odeme_plani) || setup.isCashInvoice)
  );
}

/**
 * Returns whether a stored invoice was paid with its last save, which the server tells: the payment plan can have been
 * removed since. Without an answer, returns whether it had one when it was opened. If it had none, only payments that
 * name the invoice count: others can have slips of their own, and would be entered twice.
 */
async function fetchWasPaid({ setup, session, app }: DocumentContext): Promise<boolean> {
  const key = storedKeyOf(setup);
  if (key === undefined) return false;
  const earlier = await fetchEarlierPayments(app, key);
  const hadPlan = hasRef(session.documentAtOpen?._key_scf_odeme_plani);
  return earlier ? earlier.payments.some(one => hadPlan || hasKey(one._key_scf_fatura)) : hadPlan;
}

/**
 * Returns 'enter' if the user has to enter how the invoice is paid, else 'none'. 'stop', after telling him, if it has a
 * payment plan but no account.
 */
async function paymentStepFor(context: DocumentContext): Promise<PaymentStep> {
  const { session, app } = context;
  const isPlanned = [session.document!, ...session.lines].some(row => hasRef(row._key_scf_odeme_plani));
  if (isPlanned && !hasRef(session.document!._key_scf_carikart)) {
    app.showMessage('Ödeme Planı girilmiş ise mutlaka Cari Hesap seçilmelidir!', 'Warning');
    return 'stop';
  }
  if (asksForPayments(context)) return 'enter';
  const hasAccount = hasRef(session.document!._key_scf_carikart);
  return hasAccount && (await fetchWasPaid(context)) ? 'enter' : 'none';
}

/**
 * Opens the screen where the user enters how an invoice is paid, which can take money by a payment terminal, and waits.
 * Returns what is sent with the save. Undefined if he leaves, there is no answer, or something is missing in the
 * invoice, of which he is told: it isn't saved then. He reads the invoice's total there also without the right to
 * amounts, because who takes the money has to know it.
 */
async function askForPayments(context: DocumentContext): Promise<Row | undefined> {
  const { setup, session, app } = context;
  const doc = session.document!;
  const operations = await app.callServer(methods.ustIslem);
  const chosen = hasRef(doc._key_sis_ust_islem_turu);
  if (!chosen && operations.state === 'done' && operations.reply.result?.length) {
    await showProblem(app, 'Uyarı!', 'Üst İşlem Seçilmelidir.', 'Warning');
    return undefined;
  }
  // A payment terminal can't pay anything out.
  const isOwed = setup.subKind?.group === 'borc';
  const hasDevice = isOwed && (await fetchHasTerminalApp(app));
  // The call has shown that there was no answer.
  if (hasDevice === undefined) return undefined;
  if (hasDevice && !['0', '2'].includes(String(doc.efaturasenaryosu))) {
    await showProblem(
      app,
      'Uyarı!',
      'E-Fatura senaryosu E-Arşiv Normal ya da E-Fatura Temel olmalıdır.',
      'Warning',
    );
    return undefined;
  }
  if (!app.hasScreen('Scf4200')) {
    const text =
      'Ödeme dağıtımı ekranı mobil uygulamada henüz yok. Fatura ödeme dağıtımı yapılmadan kaydedilsin mi?';
    return (await confirm(app, 'Ödeme Planı', text, 'Warning', ['Kaydet', 'Vazgeç'])) ? {} : undefined;
  }
  return app.openScreen('Scf4200', {
    screenName: 'Scf4200',
    templateType: 'scf4200',
    title: 'Ödeme Planı',
    selectedOdemePlani: keyOf(doc._key_scf_odeme_plani) || 0,
    parameters: {
      sifType: setup.type,
      sifTur: setup.turu,
      fromKasa: setup.isCashInvoice,
      fisDovizi: keyOf(doc._key_sis_doviz),
      fisDovizkuru: doc.dovizkuru,
    },
    isOwed,
    storedKey: storedKeyOf(setup),
    params: doc,
    session,
    entered: context.enteredPayments,
  });
}

/**
 * Checks the document, asks the user to confirm it and, if needed, for its payments and whether an e-archive invoice is
 * sent on. Returns what is sent with the save, {} if nothing; undefined if it can't be saved now, and he knows why.
 */
export async function prepareSave(
  context: DocumentContext,
  checks: DocumentSaveChecks,
): Promise<Row | undefined> {
  if (
    !(await checkHasLines(context)) ||
    !(await checks.confirmSave()) ||
    !(await checkDocument(context, checks))
  )
    return undefined;
  return askForSaveParameters(context, checks);
}

/**
 * Asks the user for what `prepareSave` returns, after its checks. If the document has changed meanwhile, he has to
 * confirm it again and begins anew.
 */
async function askForSaveParameters(
  context: DocumentContext,
  checks: DocumentSaveChecks,
): Promise<Row | undefined> {
  const { setup, session, app } = context;
  const { confirmed } = checks.saveConfirmation;
  const integrator = isEArchiveInvoice(session) ? setup.parameter(INTEGRATOR_PARAMETER) : undefined;
  const payment = setup.type === 'FAT' ? await paymentStepFor(context) : 'none';
  if (payment === 'stop') return undefined;
  let params: Row = {};
  if (payment === 'enter') {
    // A payment terminal takes money for the present total, so it has to be the latest.
    if (!(await checks.confirmLatestState())) return undefined;
    if (checks.saveConfirmation.confirmed !== confirmed) return prepareSave(context, checks);
    const split = await askForPayments(context);
    if (!split) return undefined;
    params = { ...split };
  }
  if (integrator === 'O') params.__earsiventegratoreilet = 'True';
  if (integrator === 'S') {
    const text = 'E-arşiv faturası entegratöre iletilsin mi?';
    const answer = await app.askUser('Seçim', text, ['Evet', 'Hayır'], 'SuccessMulti');
    if (!answer) return undefined;
    params.__earsiventegratoreilet = answer === 'Evet' ? 'True' : 'False';
  }
  // The payment terminal has taken the money: the invoice has to be saved as it is.
  if (params.uuid) return params;
  const { sessionNumber } = session;
  if (!(await checks.confirmLatestState())) return undefined;
  // The entered payments don't fit a changed document.
  if (checks.saveConfirmation.confirmed !== confirmed) return prepareSave(context, checks);
  // Check what colleagues have changed, too.
  return session.sessionNumber === sessionNumber || (await checkDocument(context, checks))
    ? params
    : undefined;
}

/**
 * Saves the document on the server, asks the user what the server wants to know about it, and saves it again with his
 * answers. Returns the outcome; "done" also if he answers a question after the save with no. The caller shows a
 * refusal; there are no reasons if he has said no himself.
 */
export async function sendSave(context: DocumentContext, prepared: Row): Promise<CallOutcome<any>> {
  const { session, app } = context;
  let params = prepared;
  /** A success can bring a question too: its answer goes out with the same call, but stored is stored. */
  let stored: CallOutcome<any> | undefined;
  const asked = new Set<string>();
  for (;;) {
    const outcome = await session.save(Object.keys(params).length ? params : '');
    if (outcome.state === 'unknown') return stored ?? outcome;
    const questions = serverQuestionsIn(outcome.reply).filter(({ name }) => !asked.has(name));
    const answers: Row = {};
    for (const question of questions) {
      asked.add(question.name);
      const yes = await askServerQuestion(app, question, 'Uyarı!');
      if (!question.isNotice) answers[question.name] = yes;
    }
    if (outcome.state === 'done') stored = outcome;
    if (Object.values(answers).includes(true)) {
      const report = answers.earsivrapor && { earsivrapor: [{ earsivrapor: 'earsivrapor' }] };
      params = { ...params, ...answers, ...report };
      continue;
    }
    // The user has said no: he needs no reason.
    const isDeclined = outcome.state === 'refused' && Object.keys(answers).length > 0;
    return stored ?? (isDeclined ? { ...outcome, reasons: [] } : outcome);
  }
}

/**
 * Asks whether to open the stored document's report or to print it at once, does that, and waits until it is done. Asks
 * again if it couldn't be printed. Doesn't ask if the company doesn't want that, or the user may not see the report.
 * `key`: the stored document's.
 */
export async function offerToPrint(context: DocumentContext, key: unknown): Promise<void> {
  const { setup, session, app } = context;
  const { report, printQuestionParameter } = setup.kind;
  const parameter = setup.isCashInvoice ? 'mob.yazdirma.kasadanfatura' : printQuestionParameter;
  if (
    !report ||
    !parameter ||
    !isYes(setup.parameter(parameter), true) ||
    !maySeeReport(report.code, app.userSettings().hasRight)
  )
    return;
  for (;;) {
    const text = 'Kaydetme işlemi başarılı. Rapor ekranına gidilsin mi?';
    const choices = ['Tamam', 'Hızlı Yazdır', 'Vazgeç'] as const;
    const answer = await app.askUser('Rapor ekranına gidilsin mi?', text, choices, 'SuccessMulti');
    if (answer !== 'Tamam' && answer !== 'Hızlı Yazdır') return;
    // The document can have got another number when it was saved, so read it as it is stored.
    const doc = hasKey(key)
      ? resultOf(await waitWithProgress('Belge Yükleniyor', session.fetchStoredRecord(key)))
      : session.document;
    if (!doc) continue;
    if (answer === 'Tamam') {
      await app.openScreen('Rpr2101', {
        screenName: 'rpr2101',
        mod: 'New',
        pageType: 'Normal',
        title: report.title,
        parameters: {
          report_code: report.code,
          mailToParams: { getirWsKey: keyOf(doc._key_scf_carikart), getirWsName: 'scf_carikart_getir' },
          [report.number]: { _key: String(key ?? 0), [report.number]: doc[report.number] },
        },
      });
      return;
    }
    if (await printStoredDocument(context, key, doc)) return;
  }
}
