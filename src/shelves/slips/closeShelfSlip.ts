import { companyAndPeriodArguments } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { findRowByKey, keyText, sameKey } from '@/core/keys';
import { shelfPrinting, shelfSlipSources, shelfSlipStates } from '@/core/methods';
import { navigation } from '@/core/navigation';
import { formatNumber } from '@/core/numbers';
import type { AnyDocumentRow } from '@/core/records/documents';
import type { ShelfSlipOperations, ShelfSlipOrderQuantity } from '@/core/records/stock';
import { savedChanges } from '@/core/savedChanges';
import { translate } from '@/core/translate';
import { type CallOutcome, failureReason, rowsOf, webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { printQuickly } from '@/framework/form/quickPrint';
import { maySeeReport } from '@/framework/records/amountRights';
import { askUser, showWarningDialog } from '@/ui/dialogs/dialogs';
import { describeLinesWithoutShelf, fetchUndeliveredLines } from './linesWithoutShelf';
import type { NewDocumentsParameters } from './newDocumentsForm';
import { callSlipOperation, type OpenShelfSlip } from './openShelfSlip';
import { describeRemainingLine } from './remainingLines';
import {
  batchOperationOf,
  findClosingStep,
  findDocumentKind,
  type OrderQuantities,
  sumByOrderLine,
} from './slipDocuments';
import { hasDocuments } from './slipHeader';

/** What is made of the slip's documents. FAT: invoices, IRS: dispatch notes. */
type NewDocumentKind = 'FAT' | 'IRS';
/** What was moved for an order's line. For other documents only whether all of it was moved. */
type OrderQuantity = Partial<ShelfSlipOrderQuantity> & Pick<ShelfSlipOrderQuantity, 'rafyerisevkedildi'>;
/** A document that was made of the slip's, only by its key. */
type MadeDocument = ShelfSlipOperations['yazdirilacakbelgeler'];
const KIND_TEXTS = { FAT: 'Fatura', IRS: 'İrsaliye' } as const;
const REPORTS: Record<NewDocumentKind, [code: string, title: string]> = {
  FAT: ['scf2201c', 'Fatura Fişi'],
  IRS: ['scf2201a', 'İrsaliye Fişi'],
};

/**
 * Fetches what has been moved for the slip's documents: quantities by order line, or for other kinds whether each
 * document is done. Undefined for a slip without documents. Null without an answer, after telling the user.
 */
async function fetchMovedQuantities(open: OpenShelfSlip): Promise<OrderQuantity[] | undefined | null> {
  const header = open.header.get();
  const belgeKeys = open.recorder.get()!.documentKeys;
  if (!hasDocuments(header) || !belgeKeys.length) return undefined;
  const answer =
    header.belgeturu === shelfSlipSources.SIP
      ? await callSlipOperation('sipariskalemisevk', { rafyerifisi: header._key })
      : await callSlipOperation('belgesevkkontrol', { belgeKeys });
  if (answer.state === 'done') return answer.reply.result ?? [];
  return null;
}

const ON_NO_SHELF = 'Siparişin rafta tutulmayan şu kalemleri yeni belgede olmayacak:';

/** More lines than these are only counted. */
const MAX_NAMED_LINES = 8;

/** Returns the first texts, and "+3" for further ones. */
const listFirst = (texts: readonly string[]): string[] =>
  texts.length > MAX_NAMED_LINES
    ? [...texts.slice(0, MAX_NAMED_LINES), `+${texts.length - MAX_NAMED_LINES}`]
    : [...texts];

/**
 * Asks the user what is to be made of the slip's documents. Undefined also if he cancels. `withoutShelf`: the
 * orders' lines that won't be on it, as `describeLinesWithoutShelf` returns them.
 */
async function askNewDocumentKind(withoutShelf: string[]): Promise<NewDocumentKind | undefined> {
  const answer = await askUser({
    type: 'WarningMulti',
    title: 'Belge Oluştur',
    text: [
      ...(withoutShelf.length ? [translate._(ON_NO_SHELF), ...listFirst(withoutShelf), ''] : []),
      translate._('scf03215'),
    ].join('\n'),
    choices: ['Fatura', 'İrsaliye', 'Vazgeç'],
  });
  return ({ Fatura: 'FAT', İrsaliye: 'IRS' } as Record<string, NewDocumentKind>)[answer ?? ''];
}

/**
 * Fetches the keys of the invoices or dispatch notes that were already made of the slip's documents. [] if there are
 * none, or if the server doesn't tell before the slip is closed. Null without an answer, after telling the user.
 */
async function fetchMadeDocuments(open: OpenShelfSlip): Promise<MadeDocument[] | null> {
  const { _key, surec } = open.header.get();
  const answer = await callSlipOperation('yazdirilacakbelgeler', { _key }, { silent: true });
  if (answer.state === 'done') return answer.reply.result ?? [];
  if (answer.state === 'refused' && !answer.isLoginLost && surec !== shelfSlipStates.done) return [];
  infoPanel.updatePanel(failureReason(answer), 'Error');
  return null;
}

/**
 * Waits for a movement that is being added. Returns true if all scanned products are on the slip. False if some aren't,
 * after telling the user to add or remove them, or if the screen was closed.
 */
async function ensureNothingPending(open: OpenShelfSlip): Promise<boolean> {
  const recorder = open.recorder.get()!;
  await recorder.sender.ongoingAdd;
  const { hasPendingInput } = recorder;
  if (hasPendingInput && !open.isScreenClosed)
    await showWarningDialog('Okutulan ürünleri önce işleme ekleyin ya da kaldırın.');
  return !hasPendingInput && !open.isScreenClosed;
}

const ALREADY_MADE = 'Bu fişin belgesi daha önce oluşturulmuş. Fiş, yeni belge oluşturmadan kapatılsın mı?';
const ALREADY_MADE_CHOICES =
  'Belgeden sonra toplananlar o belgede yoktur. "Yeniden Oluştur" ise fişteki bütün ürünleri, öncekinde olanlarla birlikte yeni belgeye yazar.';

/**
 * Lets the user make invoices or dispatch notes of the slip's documents, in a form. If some were made before, asks him
 * whether to make them again or to close the slip without. Returns true if the caller can close the slip now. False if
 * he leaves, something scanned isn't on the slip yet, or the server doesn't answer.
 */
async function convertDocuments(
  open: OpenShelfSlip,
  newKind: NewDocumentKind,
  movedQuantities: OrderQuantities,
): Promise<boolean> {
  const earlierDocuments = await fetchMadeDocuments(open);
  if (!earlierDocuments || !(await ensureNothingPending(open))) return false;
  if (earlierDocuments.length) {
    // It isn't known here what was moved before those documents were made, and what after.
    const answer = await askUser({
      type: 'Warning',
      title: 'Belge Oluşturulmuş',
      text: `${translate._(ALREADY_MADE)}\n${translate._(ALREADY_MADE_CHOICES)}`,
      choices: ['Fişi Kapat', 'Yeniden Oluştur', 'Vazgeç'],
    });
    if (answer === 'Fişi Kapat') open.quantitiesOnDocuments = movedQuantities;
    if (answer !== 'Yeniden Oluştur') return answer === 'Fişi Kapat';
  }
  return openNewDocumentsForm(open, newKind, earlierDocuments);
}

/**
 * Opens the form in which the user makes new documents of all that was moved and isn't on a document yet, and waits
 * until it is closed. Returns true if they were made, false if he leaves it.
 */
async function openNewDocumentsForm(
  open: OpenShelfSlip,
  newKind: NewDocumentKind,
  earlierDocuments: readonly MadeDocument[],
): Promise<boolean> {
  const header = open.header.get();
  const tur = KIND_TEXTS[newKind];
  const fetched = { amounts: {} as OrderQuantities };
  const isSaved = await navigation.openScreen('Scf7101CikisFisi', {
    mod: 'New',
    title: `${tur} Oluştur`,
    parameters: {
      tur,
      islem: batchOperationOf(header, newKind),
      belgeTuru: header.belgeturu,
      fisKey: header._key,
      fisTuru: header.turu,
      belgeKeys: open.recorder.get()!.documentKeys,
      made: earlierDocuments.map(({ _key }) => _key),
      onDocuments: open.quantitiesOnDocuments,
      fetched,
    } satisfies NewDocumentsParameters,
  });
  if (isSaved) open.quantitiesOnDocuments = fetched.amounts;
  return !!isSaved;
}

/**
 * Shows on the info bar why the slip couldn't be closed. With `newKind` also that its new documents exist, so the user
 * only has to close it again.
 */
const showClosingFailure = (newKind: NewDocumentKind | undefined, answer: CallOutcome): void => {
  const documentsText =
    newKind && translate._('Belgeler oluşturuldu, ama fiş kapatılamadı. Yeniden kapatın.');
  infoPanel.updatePanel(
    [documentsText, failureReason(answer)].filter(text => text !== undefined),
    'Error',
  );
};

/**
 * Fetches what was moved for orders after the new documents were made: a text for each line, "Çay 500 gr: 3". [] if
 * there is nothing, or the slip isn't for orders. After a failure returns that outcome, and the caller shows the
 * reason.
 */
async function fetchQuantitiesWithoutDocument(open: OpenShelfSlip): Promise<string[] | CallOutcome> {
  const header = open.header.get();
  // Dispatch notes are always invoiced as a whole.
  if (header.belgeturu !== shelfSlipSources.SIP) return [];
  const answer = await callSlipOperation(
    'sipariskalemisevk',
    { rafyerifisi: header._key },
    { callerShowsRefusal: true },
  );
  if (answer.state !== 'done') return answer;
  const lines = open.recorder.get()!.remainingLines?.lines.get();
  return Object.entries(sumByOrderLine(answer.reply.result ?? [], open.quantitiesOnDocuments)).map(
    ([key, quantity]) => {
      const line = lines?.find(({ row }) => sameKey(row._key_scf_siparis_kalemi, key))?.row;
      return `${line?.stokkartaciklama ?? translate._('Ürün')}: ${formatNumber(quantity)}`;
    },
  );
}

/**
 * Looks for products that were moved after the new documents were made, such as by colleagues. If there are any, asks
 * the user whether to make documents of them too, close the slip without, or go back. Returns true if the slip can be
 * closed; false if he goes back or it can't be checked, after telling him.
 */
async function ensureAllOnDocuments(open: OpenShelfSlip, newKind: NewDocumentKind): Promise<boolean> {
  for (;;) {
    const withoutDocument = await fetchQuantitiesWithoutDocument(open);
    if (!Array.isArray(withoutDocument)) {
      showClosingFailure(newKind, withoutDocument);
      return false;
    }
    if (!withoutDocument.length) break;
    const text = [
      translate._('Belge oluşturulduktan sonra toplananlar hiçbir belgede yok:'),
      ...withoutDocument,
    ];
    const choices = ['Fişe Dön', 'Belgesini Oluştur', 'Yine de Kapat'] as const;
    const chosen = await askUser({
      type: 'WarningMulti',
      title: 'Belgede Olmayan Ürünler',
      text: text.join('\n'),
      choices,
    });
    if (chosen === 'Yine de Kapat') break;
    const earlierDocuments = chosen && chosen !== 'Fişe Dön' && (await fetchMadeDocuments(open));
    if (!earlierDocuments || !(await openNewDocumentsForm(open, newKind, earlierDocuments))) return false;
  }
  return open.isScreenClosed || ensureNothingPending(open);
}

/**
 * Fetches number and account of the new documents. Returns a function that describes some of them, one text each, such
 * as "FT000012 · Yılmaz Ltd". Documents that couldn't be read are left out, which the user isn't told.
 */
async function fetchDocumentDescriber(
  documents: MadeDocument[],
  kind: NewDocumentKind,
): Promise<(some: MadeDocument[]) => string[]> {
  const value = documents.map(({ _key }) => keyText(_key)).join(',');
  const query = { filters: [{ field: '_key', operator: 'IN', value }], limit: documents.length };
  const rows = rowsOf(
    await webservice.call<AnyDocumentRow[]>(findDocumentKind(shelfSlipSources[kind])!.listMethod, query, {
      silent: true,
    }),
  );
  return some =>
    some
      .flatMap(one => findRowByKey(rows, one._key) ?? [])
      .map(row => [row.fisno, row.unvan ?? row.__carikartkodu].filter(Boolean).join(' · '));
}

/**
 * Shows which documents were made, and prints them if the company wants that; some companies have the user asked first.
 * Asks him again about those that couldn't be printed, until he says no. Prints nothing if he may not see the report.
 */
async function printNewDocuments(open: OpenShelfSlip, kind: NewDocumentKind): Promise<void> {
  let documents = (await fetchMadeDocuments(open)) ?? [];
  if (!documents.length) return;
  const describeDocuments = await fetchDocumentDescriber(documents, kind);
  const descriptions = describeDocuments(documents);
  if (descriptions.length)
    infoPanel.updatePanel([translate._('Oluşturulan belgeler:'), ...descriptions], 'Success');
  const [reportCode, title] = REPORTS[kind];
  const setting = open.printSetting;
  if (setting !== shelfPrinting.ask && setting !== shelfPrinting.print) return;
  // Users who move products often may not see prices. A colleague prints the documents then.
  if (!maySeeReport(reportCode, appServices.userSettings().hasRight)) return;
  for (let isAsked = setting === shelfPrinting.ask; documents.length; isAsked = true) {
    const text = [translate._('scf03214'), ...describeDocuments(documents)].join('\n');
    const choices = ['Evet', 'Hayır'] as const;
    if (isAsked && (await askUser({ type: 'Info', title: 'Yazdır', text, choices })) !== 'Evet') return;
    const notPrinted: MadeDocument[] = [];
    for (const one of documents)
      if (!(await printQuickly(appServices, { reportCode, title, reportParams: { _key: one._key } })))
        notPrinted.push(one);
    documents = notPrinted;
  }
}

const MOVED_TOO_LATE = 'Toplanan şu ürünler hiçbir belgede yok. Belgelerini siparişten oluşturun:';

/**
 * Fetches what is still to be moved for the slip's documents, as a text with a line for each product, and "+3" for
 * further ones. "" if nothing is left. Undefined without an answer, of which the user isn't told, and for a slip
 * without documents.
 */
async function fetchRemainingLinesText(open: OpenShelfSlip): Promise<string | undefined> {
  const lines = await open.recorder.get()!.remainingLines?.fetchRemainingLines();
  return lines && listFirst(lines.map(describeRemainingLine)).join('\n');
}

/**
 * Asks the user whether to close the slip although these lines are left. Returns true without asking if `lines` is "":
 * nothing is left. If it is undefined, nobody knows what is left: tells him, and returns false.
 */
async function confirmRemainingLines(lines: string | undefined): Promise<boolean> {
  if (lines === undefined) infoPanel.updatePanel('Sunucuya erişilemiyor!', 'Error');
  if (!lines) return lines === '';
  const text = `${lines}\n${translate._('Bunlar olmadan kapatılsın mı?')}`;
  const choices = ['Fişe Dön', 'Eksik Kapat'] as const;
  return (await askUser({ type: 'Warning', title: 'Eksik Kalemler', text, choices })) === 'Eksik Kapat';
}

/**
 * Closes the slip on the server; the caller closes the screen. If lines are left, asks the user before or refuses,
 * depending on the kind of slip. For orders and outgoing dispatch notes he makes the new documents first, which are
 * printed afterwards. Otherwise asks nothing. Returns true if the slip is closed, also by a colleague; false if he goes
 * back or it isn't possible, after telling him.
 */
export async function closeShelfSlip(open: OpenShelfSlip): Promise<boolean> {
  let newKind = open.convertedTo;
  if (!(await ensureNothingPending(open))) return false;
  if (!newKind) {
    // Fetched together, because on a slow connection each answer takes seconds.
    const remainingLinesText = fetchRemainingLinesText(open);
    const [isClosedByColleague, movedQuantities, undeliveredLines] = await Promise.all([
      open.fetchIsClosed(),
      fetchMovedQuantities(open),
      fetchUndeliveredLines(open),
    ]);
    // A colleague has closed it, and has made its documents.
    if (isClosedByColleague && !open.isScreenClosed) {
      await showWarningDialog('scf03197');
      open.markClosed();
      return true;
    }
    if (movedQuantities === null || !undeliveredLines) return false;
    const closingStep = findClosingStep(open.header.get(), movedQuantities);
    const lines = closingStep === 'close' ? '' : await remainingLinesText;
    if (!(await ensureNothingPending(open))) return false;
    if (closingStep !== 'close') {
      if ('refuse' in closingStep) {
        await showWarningDialog([translate._(closingStep.refuse), lines].filter(Boolean).join('\n'));
        return false;
      }
      if ('ask' in closingStep) {
        const text = [translate._(closingStep.ask), lines].filter(Boolean).join('\n');
        const choices = ['Evet', 'Hayır'] as const;
        const answer = await askUser({ type: 'Info', title: 'Fişi Kapat', text, choices });
        if (answer !== 'Evet' || !(await ensureNothingPending(open))) return false;
      } else {
        if (!(await confirmRemainingLines(lines))) return false;
        const movedByLine = sumByOrderLine(movedQuantities ?? []);
        newKind =
          closingStep.convert === 'choose'
            ? await askNewDocumentKind(describeLinesWithoutShelf(open, undeliveredLines, movedByLine))
            : closingStep.convert;
        if (!newKind || !(await convertDocuments(open, newKind, movedByLine))) return false;
        open.convertedTo = newKind;
      }
    }
  }
  if (newKind && !(await ensureAllOnDocuments(open, newKind))) return false;
  const { _key, fisno } = open.header.get();
  // Codes that are scanned from now on wait for the answer.
  const { scans } = open.recorder.get()!;
  scans.pause();
  const answer = await callSlipOperation(
    'fisikapat',
    { ...companyAndPeriodArguments(), _key },
    { callerShowsRefusal: true },
  );
  // The answer can be lost after the slip was closed; a second try is refused then.
  if (answer.state !== 'done' && !(await open.fetchIsClosed())) {
    scans.resume();
    showClosingFailure(newKind, answer);
    return false;
  }
  savedChanges.reloadLists();
  infoPanel.updatePanel(translate._('scf03220').replace('%s', fisno), 'Success');
  open.markClosed();
  if (!newKind) return true;
  const fetchLate = fetchQuantitiesWithoutDocument(open);
  await printNewDocuments(open, newKind);
  const movedTooLate = await fetchLate;
  // Moved between the last check and the closing. Only a document that is made from the order can contain this now.
  if (Array.isArray(movedTooLate) && movedTooLate.length)
    await showWarningDialog([translate._(MOVED_TOO_LATE), ...movedTooLate].join('\n'));
  return true;
}
