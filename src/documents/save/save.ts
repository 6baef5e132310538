import { showDay } from '@/core/days';
import { toJson } from '@/core/json';
import { hasKey, keyOf } from '@/core/keys';
import { methods } from '@/core/methods';
import { amount, total } from '@/core/numbers';
import { translate } from '@/core/translate';
import { textsOf } from '@/core/webservice';
import type { Io } from '@/framework/io';
import { mayRead } from '@/framework/records/amounts';
import type { Row } from '@/framework/session/editingSession';
import { answerTo, confirm, questionsOf, sayWarnings, steady } from '@/framework/session/road';
import type { Road } from '../documentRoad';
import { branchField, depotField, hasRef, isPlain, isUnsaved, sameRef } from '../entry';
import { printNow } from './print';
import { openingFields, stampOf, totalsOf } from './recovery';

export interface Approval {
  shouldPopUp?: boolean;
  title: string;
  subject: string;
}

/** What the screen adds to the road of a save. */
export interface SaveScreen {
  approval: Approval;
  /** Titles of mandatory fields that are empty. */
  missing(): string[];
  /** Keeps in view what the save failed at, beside the panel's word, and leads to an empty mandatory field. */
  stopped(text: string): void;
  /** The user's payment terminal takes only two of the e-invoice scenarios. */
  terminalWantsScenario(): Promise<boolean>;
  /** The save goes out, or was refused: should the app be closed before it is answered, the next visit has to know. */
  sending(isOut: boolean): Promise<void>;
  /** Nobody knows yet whether the document is stored: lists have to be read again. */
  unsure(): void;
  /** The server has stored the document: nothing of it has to be kept any more. */
  stored(key: unknown): Promise<void>;
}

const INTEGRATOR = 'efa.earsiv.entegratoregonderim';
const isArchive = ({ document }: Road['session']) => ['2', '3'].includes(String(document?.efaturasenaryosu));

const notice = async (
  io: Io,
  title: string,
  text: string,
  type: 'Information' | 'Warning' = 'Information',
) => {
  await io.ask(title, text, ['Tamam'], type);
  return false;
};

const isApproved = async (io: Io, { shouldPopUp, title, subject }: Approval): Promise<boolean> =>
  shouldPopUp === false || (await confirm(io, title, subject, 'Info'));

/** What keeps a document from being saved, the first thing first. */
async function isComplete({ of, session, io, title }: Road, screen: SaveScreen): Promise<boolean> {
  const missing = screen.missing();
  const { document: doc = {} as Row, lines } = session;
  if (!lines.length) return notice(io, 'Kalemler', `${title}${translate._(' boş olarak kaydedilemez!')}`);
  const uneven = lines.findIndex(line => {
    if (!line.m_varyantlar?.length || String(line.varyantlistok) !== '1') return false;
    return !total(line.m_varyantlar as Row[], 'miktar').eq(amount(line.anamiktar));
  });
  if (uneven >= 0)
    return notice(
      io,
      'Uyarı',
      `${translate._('Varyant miktarı ile satır miktarı uyuşmuyor ')}${uneven + 1}${translate._(' .satır')}`,
    );
  const within =
    of.type === 'IRS' &&
    hasRef(doc._key_sis_depo_dest) &&
    sameRef(doc._key_sis_sube_dest, doc[branchField(of)]) &&
    sameRef(doc._key_sis_depo_dest, doc[depotField(of)]);
  if (within) return notice(io, 'Depolar Aynı!', 'Aynı depolar arası irsaliye kesilemez.');
  // Goods that leave for nowhere would be gone.
  if (of.type === 'MAL' && of.turu === '1' && !hasRef(doc._key_sis_depo_dest))
    return notice(io, 'Uyarı!', 'Karşı Depo seçilmelidir.', 'Warning');
  if (missing.length) {
    const text = `${missing.map(one => translate._(one)).join(',')} ${translate._('alanlarını doldurunuz!')}`;
    io.say(text, 'Warning');
    screen.stopped(text);
    return false;
  }
  return true;
}

type Payment = 'none' | 'split' | 'stop';

function paymentOf({ of, session, io }: Road): Payment {
  const doc = session.document!;
  const account = hasRef(doc._key_scf_carikart);
  const plan = hasRef(doc._key_scf_odeme_plani);
  const planned = plan || session.lines.some(line => hasRef(line._key_scf_odeme_plani));
  if (planned && !account) {
    io.say('Ödeme Planı girilmiş ise mutlaka Cari Hesap seçilmelidir!', 'Warning');
    return 'stop';
  }
  return account && (plan || of.cash) ? 'split' : 'none';
}

/** The payments of an invoice, as the user spreads them. Undefined: the save ends here. */
async function splitPayment(road: Road, screen: SaveScreen): Promise<Row | undefined> {
  const { of, session, io } = road;
  const doc = session.document!;
  const operations = await io.call(methods.ustIslem);
  const chosen = hasRef(doc._key_sis_ust_islem_turu);
  if (!chosen && operations.state === 'done' && operations.reply.result?.length) {
    await notice(io, 'Uyarı!', 'Üst İşlem Seçilmelidir.', 'Warning');
    return undefined;
  }
  if ((await screen.terminalWantsScenario()) && !['0', '2'].includes(String(doc.efaturasenaryosu))) {
    await notice(
      io,
      'Uyarı!',
      'E-Fatura senaryosu E-Arşiv Normal ya da E-Fatura Temel olmalıdır.',
      'Warning',
    );
    return undefined;
  }
  if (!io.has('Scf4200')) {
    const text =
      'Ödeme dağıtımı ekranı mobil uygulamada henüz yok. Fatura ödeme dağıtımı yapılmadan kaydedilsin mi?';
    return (await confirm(io, 'Ödeme Planı', text)) ? {} : undefined;
  }
  return io.open('Scf4200', {
    screenName: 'Scf4200',
    templateType: 'scf4200',
    title: 'Ödeme Planı',
    selectedOdemePlani: keyOf(doc._key_scf_odeme_plani) || 0,
    parameters: {
      sifType: of.type,
      sifTur: of.turu,
      fromKasa: of.cash,
      fisDovizi: keyOf(doc._key_sis_doviz),
      fisDovizkuru: doc.dovizkuru,
    },
    params: doc,
    session,
  });
}

/** Asks until everything is known that goes with the save. Undefined: the user left it. */
async function saveParameters(road: Road, screen: SaveScreen): Promise<Row | undefined> {
  const { of, session, io, title } = road;
  const doc = session.document!;
  const integrator = isArchive(session) ? of.par(INTEGRATOR) : undefined;
  const payment = of.type === 'FAT' ? paymentOf(road) : 'none';
  if (payment === 'stop') return undefined;
  let params: Row = {};
  if (payment === 'split') {
    const split = await splitPayment(road, screen);
    if (!split) return undefined;
    params = { ...split };
  } else {
    if (of.type === 'FAT' && !(await isApproved(io, screen.approval))) return undefined;
    const anonymous = !isPlain(of) && !hasRef(doc._key_scf_carikart) && doc.karsifirma !== 'K';
    if (anonymous && !(await confirm(io, 'Cari Kart', `${title}${translate._('scf02135')}`)))
      return undefined;
  }
  if (integrator === 'O') params.__earsiventegratoreilet = 'True';
  if (integrator === 'S') {
    const text = 'E-arşiv faturası entegratöre iletilsin mi?';
    const answer = await io.ask('Seçim', text, ['Evet', 'Hayır'], 'SuccessMulti');
    if (!answer) return undefined;
    params.__earsiventegratoreilet = answer === 'Evet' ? 'True' : 'False';
  }
  return params;
}

const UNSURE =
  'Sunucudan yanıt alınamadı: belge kaydedilmiş olabilir. Girdikleriniz duruyor. Bağlantı gelince "Kaydet"e basın, önce listede aranır.';
const NOT_SAVED =
  'Sunucudan yanıt alınamadı, belgenin kaydedildiği kesin değil. Girdikleriniz duruyor; bağlantı gelince tekrar kaydedin.';

/** Sends the save, with an answer to whatever the server asks first. The reply of a stored document, or nothing. */
async function sendSave(road: Road, screen: SaveScreen, given: Row): Promise<Row | 'perhaps' | undefined> {
  const { session, io } = road;
  let params = given;
  /** A success can bring a question too: its answer goes out with the same call, but stored is stored. */
  let stored: Row | undefined;
  const asked = new Set<string>();
  for (;;) {
    const send = () => session.save(Object.keys(params).length ? params : '');
    await screen.sending(true);
    // A document that is perhaps saved is never sent again: its session has no successor.
    const outcome = await (stored ? send() : steady(road, send));
    if (outcome.state === 'refused' && !stored) await screen.sending(false);
    if (outcome.state === 'unknown') {
      if (stored) return stored;
      if (session.state.ended === 'perhapsSaved') return 'perhaps';
      await notice(io, 'Uyarı!', NOT_SAVED, 'Warning');
      return undefined;
    }
    const { reply } = outcome;
    const questions = questionsOf(reply).filter(({ name }) => !asked.has(name));
    const answers: Row = {};
    for (const question of questions) {
      asked.add(question.name);
      const yes = await answerTo(io, question, 'Uyarı!');
      if (!question.notice) answers[question.name] = yes;
    }
    if (outcome.state === 'done') stored = reply;
    if (Object.values(answers).includes(true)) {
      const report = answers.earsivrapor && { earsivrapor: [{ earsivrapor: 'earsivrapor' }] };
      params = { ...params, ...answers, ...report };
      continue;
    }
    if (outcome.state === 'done' || Object.keys(answers).length) return stored;
    const errors = textsOf(reply.errors);
    if (errors[1]) await io.ask('Hata!', errors[1], ['Tamam'], 'Error');
    else if (errors.length) {
      io.say(errors, 'Error');
      screen.stopped(errors.join('\n'));
    }
    return stored;
  }
}

/** Where to go from a stored document: to its report, to the printer, or back. */
async function offerReport(road: Road, key: unknown): Promise<void> {
  const { of, session, io } = road;
  const { report, printing } = of.kind;
  const parameter = of.cash ? 'mob.yazdirma.kasadanfatura' : printing;
  if (!report || !parameter || of.par(parameter) === 'H' || !mayRead(report.code, io.session().may)) return;
  const doc = session.document!;
  for (;;) {
    const text = 'Kaydetme işlemi başarılı. Rapor ekranına gidilsin mi?';
    const choices = ['Tamam', 'Hızlı Yazdır', 'Vazgeç'];
    const answer = await io.ask('Rapor ekranına gidilsin mi?', text, choices, 'SuccessMulti');
    if (answer === 'Tamam') {
      await io.open('Rpr2101', {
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
    if (answer !== 'Hızlı Yazdır' || (await printNow(road, key))) return;
  }
}

const isWorth = (row: Row, doc: Row): boolean => row.net !== undefined && amount(row.net).eq(amount(doc.net));

/** What a stored document is recognised by. */
function nameOf(found: Row): string {
  const at = String(found._cdate ?? found.tarih ?? '');
  return [found.fisno, found.belgeno2, `${showDay(at)} ${at.slice(11, 16)}`].filter(Boolean).join(' · ');
}

/** The stored document, where the server has it; undefined when it can't tell now. */
async function findStored({ of, session, io, opened, unheard }: Road): Promise<Row | false | undefined> {
  const doc = session.document!;
  if (!isUnsaved(of)) {
    const now = await session.peek();
    // Somebody else's change is not this one.
    const isOurs =
      toJson(totalsOf(now ?? {})) === toJson(totalsOf(doc)) && stampOf(now ?? {}) !== opened?.stamp;
    return now && isOurs && { ...now, _key: openingFields(of).key };
  }
  const account = String(doc._key_scf_carikart?.carikartkodu ?? '');
  const isLike = (row: Row) =>
    String(row.__carikartkodu ?? '') === account &&
    Number(row.kalemsayisi ?? session.lines.length) === session.lines.length;
  const find = async (filter: Row, fits: (row: Row) => boolean) => {
    const filters = [{ field: 'turu', operator: '=', value: of.turu }, filter];
    const sorts = [{ field: '_cdate', sorttype: 'DESC' }];
    const query = { filters, sorts, params: '', limit: 25, offset: 0 };
    const outcome = await io.call(`${of.kind.tag}_listele`, query);
    if (outcome.state !== 'done') return undefined;
    const rows = ((outcome.reply.result ?? []) as Row[]).filter(row => isLike(row) && fits(row));
    return rows.find(row => isWorth(row, doc)) ?? rows[0] ?? false;
  };
  const byNumber = doc.fisno
    ? await find({ field: 'fisno', operator: '=', value: doc.fisno }, row => row.fisno === doc.fisno)
    : false;
  // A number that was taken meanwhile became another one.
  if (byNumber !== false || !opened?.at) return byNumber;
  return find(
    { field: 'tarih', operator: '=', value: unheard ?? doc.tarih },
    row => String(row._cdate ?? '') >= opened.at,
  );
}

/**
 * The same after the app was closed. Much may have been sold since then, to the same account too: a document that is worth
 * something else is only taken for this one if the user says so.
 */
async function findSent(road: Road): Promise<Row | false | undefined> {
  const { session, io } = road;
  if (!(await road.renewed()) || !(await session.refresh())) return undefined;
  const found = await findStored(road);
  if (!found || isWorth(found, session.document!)) return found;
  const text = `${translate._('Son kaydınıza yanıt gelmemişti. Kaydettiğiniz belge bu mu?')} ${nameOf(found)}`;
  return (await confirm(io, 'Uyarı!', text, 'Warning', ['Evet', 'Hayır'])) && found;
}

/** The only way on from here is out: the document is there already. */
async function tellStored({ of, io }: Road, screen: SaveScreen, found: Row): Promise<true> {
  await screen.stored(found._key);
  const text = `${translate._('Yanıt gelmedi, ama belge kaydedilmiş:')} ${nameOf(found)}`;
  const answer = await io.ask('Kaydet', text, ['Tamam', 'Belgeyi Göster'], 'SuccessMulti');
  if (answer === 'Belgeyi Göster')
    await io.open('Scf2201', {
      mod: 'View',
      data: found,
      parameters: { sifType: of.type, sifTur: of.turu, isKasaFisi: of.cash },
    });
  return true;
}

/** The save got no answer and its session is gone: only the server's list can tell. Nothing is sent again unasked. */
async function settleDoubt(road: Road, screen: SaveScreen): Promise<boolean> {
  const { io } = road;
  screen.unsure();
  const found = await (road.unheard ? findSent(road) : findStored(road));
  if (found === undefined) return notice(io, 'Uyarı!', UNSURE, 'Warning');
  if (!found) {
    const text = 'Sunucudan yanıt alınamadı ve belge listede bulunamadı. Yeniden kaydedilsin mi?';
    const again = await confirm(io, 'Uyarı!', text, 'Warning', ['Yeniden Kaydet', 'Vazgeç']);
    if (again) road.unheard = undefined;
    return again && (await road.renewed(true)) && saveDocument(road, screen);
  }
  return tellStored(road, screen, found);
}

/** For a document whose save was still on its way when the app was closed. True: it had arrived. */
export async function hasArrived(road: Road, screen: SaveScreen): Promise<boolean> {
  const found = await findSent(road);
  if (found !== undefined) road.unheard = undefined;
  return !!found && tellStored(road, screen, found);
}

/** The whole road of a save. True: the document is stored (or most likely is) and the screen can only close. */
export async function saveDocument(road: Road, screen: SaveScreen): Promise<boolean> {
  const { io } = road;
  if (road.unheard || road.session.state.ended === 'perhapsSaved') return settleDoubt(road, screen);
  if (!(await isApproved(io, screen.approval))) return false;
  if (!(await isComplete(road, screen))) return false;
  const params = await saveParameters(road, screen);
  if (!params) return false;
  const reply = await sendSave(road, screen, params);
  if (reply === 'perhaps') return settleDoubt(road, screen);
  if (!reply) return false;
  const key = keyOf(reply.result) ?? reply.key;
  await screen.stored(hasKey(key) ? key : undefined);
  if (reply.msg) io.say(reply.msg, 'Success');
  sayWarnings(io, reply);
  await offerReport(road, key).catch(() => undefined);
  return true;
}
