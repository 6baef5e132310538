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
import type { NewDocumentsParameters } from './newDocumentsForm';
import { callSlipOperation, type OpenShelfSlip } from './openShelfSlip';
import { describeRemainingLine } from './remainingLines';
import {
  batchOperationOf,
  findClosingStep,
  findDocumentKind,
  hasDocuments,
  type OrderQuantities,
  sumByOrderLine,
} from './slipDocuments';

type NewDocumentKind = 'FAT' | 'IRS';
/** What was moved for an order's line. Of other documents, only whether all was moved. */
type OrderQuantity = Partial<ShelfSlipOrderQuantity> & Pick<ShelfSlipOrderQuantity, 'rafyerisevkedildi'>;
type MadeDocument = ShelfSlipOperations['yazdirilacakbelgeler'];
const KIND_TEXTS = { FAT: 'Fatura', IRS: 'İrsaliye' } as const;
const REPORTS: Record<NewDocumentKind, [code: string, title: string]> = {
  FAT: ['scf2201c', 'Fatura Fişi'],
  IRS: ['scf2201a', 'İrsaliye Fişi'],
};

/** How far the documents have been worked. Null: nobody could say, and an unanswered question closes nothing. */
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

async function askNewDocumentKind(): Promise<NewDocumentKind | undefined> {
  const answer = await askUser({
    type: 'WarningMulti',
    title: 'Belge Oluştur',
    text: 'scf03215',
    choices: ['Fatura', 'İrsaliye', 'Vazgeç'],
  });
  return ({ Fatura: 'FAT', İrsaliye: 'IRS' } as Record<string, NewDocumentKind>)[answer ?? ''];
}

/**
 * Documents that this slip has brought about already: closing it may have failed after that. None are known where the
 * server doesn't tell before the slip is closed.
 */
async function fetchMadeDocuments(open: OpenShelfSlip): Promise<MadeDocument[] | null> {
  const { _key, surec } = open.header.get();
  const answer = await callSlipOperation('yazdirilacakbelgeler', { _key }, { silent: true });
  if (answer.state === 'done') return answer.reply.result ?? [];
  if (answer.state === 'refused' && !answer.isLoginLost && surec !== shelfSlipStates.done) return [];
  infoPanel.updatePanel(failureReason(answer), 'Error');
  return null;
}

/** Whoever has left isn't followed, and goods that were read meanwhile are booked first. */
async function ensureNothingPending(open: OpenShelfSlip): Promise<boolean> {
  const recorder = open.recorder.get()!;
  await recorder.ongoingAdd;
  const { hasPendingInput } = recorder;
  if (hasPendingInput && !open.isScreenClosed)
    await showWarningDialog('Okutulan ürünleri önce işleme ekleyin ya da kaldırın.');
  return !hasPendingInput && !open.isScreenClosed;
}

const ALREADY_MADE = 'Bu fişin belgesi daha önce oluşturulmuş. Fiş, yeni belge oluşturmadan kapatılsın mı?';
const ALREADY_MADE_CHOICES =
  'Belgeden sonra toplananlar o belgede yoktur. "Yeniden Oluştur" ise fişteki bütün ürünleri, öncekinde olanlarla birlikte yeni belgeye yazar.';

/** Turns the slip's documents into others, once. False: not done, the slip stays open. */
async function convertDocuments(
  open: OpenShelfSlip,
  newKind: NewDocumentKind,
  movedQuantities: OrderQuantities,
): Promise<boolean> {
  const earlierDocuments = await fetchMadeDocuments(open);
  if (!earlierDocuments || !(await ensureNothingPending(open))) return false;
  if (earlierDocuments.length) {
    // Nobody here knows what was fetched before them, and what after.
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

/** Makes documents of all that is on none yet, as far as this is known here. */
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

const showClosingFailure = (newKind: NewDocumentKind | undefined, answer: CallOutcome): void => {
  const documentsText =
    newKind && translate._('Belgeler oluşturuldu, ama fiş kapatılamadı. Yeniden kapatın.');
  infoPanel.updatePanel(
    [documentsText, failureReason(answer)].filter(text => text !== undefined),
    'Error',
  );
};

/** What was fetched for orders after their documents were made, line by line; or why nobody can say. */
async function fetchQuantitiesWithoutDocument(open: OpenShelfSlip): Promise<string[] | CallOutcome> {
  const header = open.header.get();
  // A dispatch note goes onto its invoice whole.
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

/** A colleague may have fetched more since the documents were made: it would leave without one. */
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

/** The new documents by number and customer: each customer has one of his own. */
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

/** What couldn't be printed is asked about again: somebody waits for it at the gate. */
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
  // Who fetches goods often sees no prices: somebody else prints it then.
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

/** More would fill the screen. */
const MAX_NAMED_LINES = 8;

/** What the documents still want, line by line; '' for nothing, undefined when nobody could say. */
async function fetchRemainingLinesText(open: OpenShelfSlip): Promise<string | undefined> {
  const lines = await open.recorder.get()!.remainingLines?.fetchRemainingLines();
  const texts = lines?.slice(0, MAX_NAMED_LINES).map(describeRemainingLine);
  return (
    texts &&
    [...texts, ...(lines!.length > MAX_NAMED_LINES ? [`+${lines!.length - MAX_NAMED_LINES}`] : [])].join('\n')
  );
}

/** Nothing is left behind without a word: it would be missing on the customer's document. */
async function confirmRemainingLines(lines: string | undefined): Promise<boolean> {
  if (lines === undefined) infoPanel.updatePanel('Sunucuya erişilemiyor!', 'Error');
  if (!lines) return lines === '';
  const text = `${lines}\n${translate._('Bunlar olmadan kapatılsın mı?')}`;
  const choices = ['Fişe Dön', 'Eksik Kapat'] as const;
  return (await askUser({ type: 'Warning', title: 'Eksik Kalemler', text, choices })) === 'Eksik Kapat';
}

/** Closes the slip, with all that its documents become by it. True when it is closed. */
export async function closeShelfSlip(open: OpenShelfSlip): Promise<boolean> {
  let newKind = open.convertedTo;
  if (!(await ensureNothingPending(open))) return false;
  if (!newKind) {
    // Asked for together: on a slow line each answer takes seconds.
    const remainingLinesText = fetchRemainingLinesText(open);
    const [isClosedByColleague, movedQuantities] = await Promise.all([
      open.fetchIsClosed(),
      fetchMovedQuantities(open),
    ]);
    // A colleague has closed it, and its documents exist.
    if (isClosedByColleague && !open.isScreenClosed) {
      await showWarningDialog('scf03197');
      open.markClosed();
      return true;
    }
    if (movedQuantities === null) return false;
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
        newKind = closingStep.convert === 'choose' ? await askNewDocumentKind() : closingStep.convert;
        if (!newKind || !(await convertDocuments(open, newKind, sumByOrderLine(movedQuantities ?? []))))
          return false;
        open.convertedTo = newKind;
      }
    }
  }
  if (newKind && !(await ensureAllOnDocuments(open, newKind))) return false;
  const { _key, fisno } = open.header.get();
  // What is read from now on waits for the answer.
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
  // Booked between the last look and the end: their order still wants them, and only it can bring a document.
  if (Array.isArray(movedTooLate) && movedTooLate.length)
    await showWarningDialog([translate._(MOVED_TOO_LATE), ...movedTooLate].join('\n'));
  return true;
}
