import { branchOfWarehouse } from '@/core/data';
import { isYes } from '@/core/flags';
import { hasKey, keyOf } from '@/core/keys';
import { methods } from '@/core/methods';
import { sumField, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import { type CallOutcome, resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { fetchHasTerminalApp } from '@/framework/payment/pendingSales';
import { maySeeReport } from '@/framework/records/amountRights';
import { askServerQuestion, confirm, serverQuestionsIn } from '@/framework/session/editContext';
import type { Row } from '@/framework/session/editingSession';
import { lineName } from '@/framework/session/lineInfo';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import type { DocumentContext } from '../documentContext';
import { branchField, hasRef, isNewOrCopy, sameRef, warehouseField } from '../documentSetup';
import { printStoredDocument } from './printStoredDocument';

/** What any open record asks before it goes out. */
export interface DocumentSaveChecks {
  /** What he has read and said yes to. */
  saveConfirmation: { confirmed?: unknown };
  /** Asks for that, unless it stands. */
  confirmSave(): Promise<boolean>;
  /** Its own fields have what they need; else it shows where something is missing. */
  checkFields(): Promise<boolean>;
  /** What others have changed meanwhile stands in it, and the user has read it as it is. */
  confirmLatestState(): Promise<boolean>;
}

const INTEGRATOR_PARAMETER = 'efa.earsiv.entegratoregonderim';
const isEArchiveInvoice = ({ document }: DocumentContext['session']) =>
  ['2', '3'].includes(String(document?.efaturasenaryosu));

const showProblem = async (
  app: AppServices,
  title: string,
  text: string,
  type: 'Information' | 'Warning' = 'Information',
) => {
  await app.askUser(title, text, ['Tamam'], type);
  return false;
};

/** Nobody is asked whether to save what can't be saved. */
const checkHasLines = async ({ session, app, title }: DocumentContext): Promise<boolean> =>
  session.lines.length > 0 ||
  showProblem(app, 'Kalemler', `${title}${translate._(' boş olarak kaydedilemez!')}`);

/** What keeps a document from being saved, the first thing first. */
async function checkDocument(
  { setup, session, app }: DocumentContext,
  { checkFields }: DocumentSaveChecks,
): Promise<boolean> {
  const { document: doc = {} as Row, lines } = session;
  const unevenLine = lines.findIndex(line => {
    if (!line.m_varyantlar?.length || String(line.varyantlistok) !== '1') return false;
    return !sumField(line.m_varyantlar as Row[], 'miktar').eq(toBigOrZero(line.anamiktar));
  });
  if (unevenLine >= 0)
    return showProblem(
      app,
      'Uyarı',
      `${translate._('Varyant miktarı ile satır miktarı uyuşmuyor ')}${unevenLine + 1}${translate._(' .satır')}`,
    );
  // Others can have reasons for what stands in a stored one.
  const isNegative = ({ miktar, m_varyantlar = [], m_seriler = [] }: Row): boolean =>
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
    // Goods that leave for nowhere would be gone.
    if (!hasRef(target)) return showProblem(app, 'Uyarı!', 'Karşı Depo seçilmelidir.', 'Warning');
    if (isSame) return showProblem(app, 'Depolar Aynı!', 'Ürünler bulundukları depoya aktarılamaz.');
  }
  return checkFields();
}

type PaymentStep = 'none' | 'split' | 'stop';

/** How an invoice is paid is asked, and booked, for an account with a payment plan, or out of the cash box. */
export function asksForPayments({ setup, session }: DocumentContext): boolean {
  const { _key_scf_carikart, _key_scf_odeme_plani }: Row = session.document ?? {};
  return (
    setup.type === 'FAT' && hasRef(_key_scf_carikart) && (hasRef(_key_scf_odeme_plani) || setup.isCashInvoice)
  );
}

function paymentStepFor(context: DocumentContext): PaymentStep {
  const { session, app } = context;
  const isPlanned = [session.document!, ...session.lines].some(row => hasRef(row._key_scf_odeme_plani));
  if (isPlanned && !hasRef(session.document!._key_scf_carikart)) {
    app.showMessage('Ödeme Planı girilmiş ise mutlaka Cari Hesap seçilmelidir!', 'Warning');
    return 'stop';
  }
  return asksForPayments(context) ? 'split' : 'none';
}

/** The payments of an invoice, as the user spreads them. Undefined: the save ends here. */
async function askForPayments(context: DocumentContext): Promise<Row | undefined> {
  const { setup, session, app } = context;
  const doc = session.document!;
  const operations = await app.callServer(methods.ustIslem);
  const chosen = hasRef(doc._key_sis_ust_islem_turu);
  if (!chosen && operations.state === 'done' && operations.reply.result?.length) {
    await showProblem(app, 'Uyarı!', 'Üst İşlem Seçilmelidir.', 'Warning');
    return undefined;
  }
  // A payment device takes money, and gives none back.
  const isOwed = setup.subKind?.group === 'borc';
  const hasDevice = isOwed && (await fetchHasTerminalApp(app));
  // The call has said by itself that nobody answered.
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
    isStored: !isNewOrCopy(setup),
    params: doc,
    session,
    entered: context.enteredPayments,
  });
}

/** Asks until everything is known that goes with the save. Undefined: the user left it, or something is missing. */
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

async function askForSaveParameters(
  context: DocumentContext,
  checks: DocumentSaveChecks,
): Promise<Row | undefined> {
  const { setup, session, app } = context;
  const { confirmed } = checks.saveConfirmation;
  const integrator = isEArchiveInvoice(session) ? setup.parameter(INTEGRATOR_PARAMETER) : undefined;
  const payment = setup.type === 'FAT' ? paymentStepFor(context) : 'none';
  if (payment === 'stop') return undefined;
  let params: Row = {};
  if (payment === 'split') {
    // A device takes money there, for what stands in the document by then.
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
  // The payment device has taken the money: from here on the invoice has to be stored as it is.
  if (params.uuid) return params;
  const { sessionNumber } = session;
  if (!(await checks.confirmLatestState())) return undefined;
  // What was spread doesn't add up to another record, and it can lack something else.
  if (checks.saveConfirmation.confirmed !== confirmed) return prepareSave(context, checks);
  // What others have made of it is checked as well.
  return session.sessionNumber === sessionNumber || (await checkDocument(context, checks))
    ? params
    : undefined;
}

/** Sends the save, with an answer to whatever the server asks first. */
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
    // Who said no knows why it isn't saved.
    const isDeclined = outcome.state === 'refused' && Object.keys(answers).length > 0;
    return stored ?? (isDeclined ? { ...outcome, reasons: [] } : outcome);
  }
}

/** Where to go from a stored document: to its report, to the printer, or back. */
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
    // Where a colleague was faster it is stored under another number: the one that it had here is now his document's.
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
