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
import { type OpenSlip, operate } from './openSlip';
import { saidOf } from './picking';
import type { NewDocumentsParameters } from './Scf7101CikisFisi';
import { type Amounts, batchOf, closing, hasDocuments, orderAmounts, sourceOf } from './slip';

type Into = 'FAT' | 'IRS';
/** What was moved for an order's line. Of other documents, only whether all was moved. */
type OrderQuantity = Partial<ShelfSlipOrderQuantity> & Pick<ShelfSlipOrderQuantity, 'rafyerisevkedildi'>;
type MadeDocument = ShelfSlipOperations['yazdirilacakbelgeler'];
const NAMES = { FAT: 'Fatura', IRS: 'İrsaliye' } as const;
const REPORTS: Record<Into, [code: string, title: string]> = {
  FAT: ['scf2201c', 'Fatura Fişi'],
  IRS: ['scf2201a', 'İrsaliye Fişi'],
};

/** How far the documents have been worked. Null: nobody could say, and an unanswered question closes nothing. */
async function worked(open: OpenSlip): Promise<OrderQuantity[] | undefined | null> {
  const slip = open.slip.get();
  const belgeKeys = open.work.get()!.documents;
  if (!hasDocuments(slip) || !belgeKeys.length) return undefined;
  const answer =
    slip.belgeturu === shelfSlipSources.SIP
      ? await operate('sipariskalemisevk', { rafyerifisi: slip._key })
      : await operate('belgesevkkontrol', { belgeKeys });
  if (answer.state === 'done') return answer.reply.result ?? [];
  return null;
}

async function choose(): Promise<Into | undefined> {
  const answer = await askUser({
    type: 'WarningMulti',
    title: 'Belge Oluştur',
    text: 'scf03215',
    choices: ['Fatura', 'İrsaliye', 'Vazgeç'],
  });
  return ({ Fatura: 'FAT', İrsaliye: 'IRS' } as Record<string, Into>)[answer ?? ''];
}

/**
 * Documents that this slip has brought about already: closing it may have failed after that. None are known where the
 * server doesn't tell before the slip is closed.
 */
async function made(open: OpenSlip): Promise<MadeDocument[] | null> {
  const { _key, surec } = open.slip.get();
  const answer = await operate('yazdirilacakbelgeler', { _key }, { silent: true });
  if (answer.state === 'done') return answer.reply.result ?? [];
  if (answer.state === 'refused' && !answer.isLoginLost && surec !== shelfSlipStates.done) return [];
  infoPanel.updatePanel(failureReason(answer), 'Error');
  return null;
}

/** Whoever has left isn't followed, and goods that were read meanwhile are booked first. */
async function mayClose(open: OpenSlip): Promise<boolean> {
  const work = open.work.get()!;
  await work.booking;
  const { isBusy } = work;
  if (isBusy && !open.isLeft)
    await showWarningDialog('Okutulan ürünleri önce işleme ekleyin ya da kaldırın.');
  return !isBusy && !open.isLeft;
}

const AGAIN = 'Bu fişin belgesi daha önce oluşturulmuş. Fiş, yeni belge oluşturmadan kapatılsın mı?';
const AGAIN_ALL =
  'Belgeden sonra toplananlar o belgede yoktur. "Yeniden Oluştur" ise fişteki bütün ürünleri, öncekinde olanlarla birlikte yeni belgeye yazar.';

/** Turns the slip's documents into others, once. False: not done, the slip stays open. */
async function convert(open: OpenSlip, into: Into, fetched: Amounts): Promise<boolean> {
  const before = await made(open);
  if (!before || !(await mayClose(open))) return false;
  if (before.length) {
    // Nobody here knows what was fetched before them, and what after.
    const again = await askUser({
      type: 'Warning',
      title: 'Belge Oluşturulmuş',
      text: `${translate._(AGAIN)}\n${translate._(AGAIN_ALL)}`,
      choices: ['Fişi Kapat', 'Yeniden Oluştur', 'Vazgeç'],
    });
    if (again === 'Fişi Kapat') open.onDocuments = fetched;
    if (again !== 'Yeniden Oluştur') return again === 'Fişi Kapat';
  }
  return create(open, into, before);
}

/** Makes documents of all that is on none yet, as far as this is known here. */
async function create(open: OpenSlip, into: Into, before: readonly MadeDocument[]): Promise<boolean> {
  const slip = open.slip.get();
  const tur = NAMES[into];
  const fetched = { amounts: {} as Amounts };
  const saved = await navigation.openScreen('Scf7101CikisFisi', {
    mod: 'New',
    title: `${tur} Oluştur`,
    parameters: {
      tur,
      islem: batchOf(slip, into),
      belgeTuru: slip.belgeturu,
      fisKey: slip._key,
      fisTuru: slip.turu,
      belgeKeys: open.work.get()!.documents,
      made: before.map(({ _key }) => _key),
      onDocuments: open.onDocuments,
      fetched,
    } satisfies NewDocumentsParameters,
  });
  if (saved) open.onDocuments = fetched.amounts;
  return !!saved;
}

const sayOpen = (into: Into | undefined, answer: CallOutcome): void => {
  const done = into && translate._('Belgeler oluşturuldu, ama fiş kapatılamadı. Yeniden kapatın.');
  infoPanel.updatePanel(
    [done, failureReason(answer)].filter(text => text !== undefined),
    'Error',
  );
};

/** What was fetched for orders after their documents were made, line by line; or why nobody can say. */
async function onNone(open: OpenSlip): Promise<string[] | CallOutcome> {
  const slip = open.slip.get();
  // A dispatch note goes onto its invoice whole.
  if (slip.belgeturu !== shelfSlipSources.SIP) return [];
  const answer = await operate('sipariskalemisevk', { rafyerifisi: slip._key }, { callerShowsRefusal: true });
  if (answer.state !== 'done') return answer;
  const known = open.work.get()!.picking?.lines.get();
  return Object.entries(orderAmounts(answer.reply.result ?? [], open.onDocuments)).map(([key, much]) => {
    const line = known?.find(({ row }) => sameKey(row._key_scf_siparis_kalemi, key))?.row;
    return `${line?.stokkartaciklama ?? translate._('Ürün')}: ${formatNumber(much)}`;
  });
}

/** A colleague may have fetched more since the documents were made: it would leave without one. */
async function isAllOnDocuments(open: OpenSlip, into: Into): Promise<boolean> {
  for (;;) {
    const more = await onNone(open);
    if (!Array.isArray(more)) {
      sayOpen(into, more);
      return false;
    }
    if (!more.length) break;
    const text = [translate._('Belge oluşturulduktan sonra toplananlar hiçbir belgede yok:'), ...more];
    const choices = ['Fişe Dön', 'Belgesini Oluştur', 'Yine de Kapat'] as const;
    const chosen = await askUser({
      type: 'WarningMulti',
      title: 'Belgede Olmayan Ürünler',
      text: text.join('\n'),
      choices,
    });
    if (chosen === 'Yine de Kapat') break;
    const before = chosen && chosen !== 'Fişe Dön' && (await made(open));
    if (!before || !(await create(open, into, before))) return false;
  }
  return open.isLeft || mayClose(open);
}

/** The new documents by number and customer: each customer has one of his own. */
async function named(documents: MadeDocument[], into: Into): Promise<(some: MadeDocument[]) => string[]> {
  const value = documents.map(({ _key }) => keyText(_key)).join(',');
  const query = { filters: [{ field: '_key', operator: 'IN', value }], limit: documents.length };
  const rows = rowsOf(
    await webservice.call<AnyDocumentRow[]>(sourceOf(shelfSlipSources[into])!.method, query, {
      silent: true,
    }),
  );
  return some =>
    some
      .flatMap(one => findRowByKey(rows, one._key) ?? [])
      .map(row => [row.fisno, row.unvan ?? row.__carikartkodu].filter(Boolean).join(' · '));
}

/** What couldn't be printed is asked about again: somebody waits for it at the gate. */
async function print(open: OpenSlip, into: Into): Promise<void> {
  let documents = (await made(open)) ?? [];
  if (!documents.length) return;
  const names = await named(documents, into);
  const all = names(documents);
  if (all.length) infoPanel.updatePanel([translate._('Oluşturulan belgeler:'), ...all], 'Success');
  const [reportCode, title] = REPORTS[into];
  const setting = open.printing;
  if (setting !== shelfPrinting.ask && setting !== shelfPrinting.print) return;
  // Who fetches goods often sees no prices: somebody else prints it then.
  if (!maySeeReport(reportCode, appServices.userSettings().hasRight)) return;
  for (let asks = setting === shelfPrinting.ask; documents.length; asks = true) {
    const text = [translate._('scf03214'), ...names(documents)].join('\n');
    const choices = ['Evet', 'Hayır'] as const;
    if (asks && (await askUser({ type: 'Info', title: 'Yazdır', text, choices })) !== 'Evet') return;
    const left: MadeDocument[] = [];
    for (const one of documents)
      if (!(await printQuickly(appServices, { reportCode, title, reportParams: { _key: one._key } })))
        left.push(one);
    documents = left;
  }
}

const LATE = 'Toplanan şu ürünler hiçbir belgede yok. Belgelerini siparişten oluşturun:';

/** More would fill the screen. */
const NAMED = 8;

/** What the documents still want, line by line; '' for nothing, undefined when nobody could say. */
async function missing(open: OpenSlip): Promise<string | undefined> {
  const lines = await open.work.get()!.picking?.load();
  const texts = lines?.slice(0, NAMED).map(saidOf);
  return texts && [...texts, ...(lines!.length > NAMED ? [`+${lines!.length - NAMED}`] : [])].join('\n');
}

/** Nothing is left behind without a word: it would be missing on the customer's document. */
async function mayLack(lines: string | undefined): Promise<boolean> {
  if (lines === undefined) infoPanel.updatePanel('Sunucuya erişilemiyor!', 'Error');
  if (!lines) return lines === '';
  const text = `${lines}\n${translate._('Bunlar olmadan kapatılsın mı?')}`;
  const choices = ['Fişe Dön', 'Eksik Kapat'] as const;
  return (await askUser({ type: 'Warning', title: 'Eksik Kalemler', text, choices })) === 'Eksik Kapat';
}

/** Closes the slip, with all that its documents become by it. True when it is closed. */
export async function finish(open: OpenSlip): Promise<boolean> {
  let into = open.made;
  if (!(await mayClose(open))) return false;
  if (!into) {
    // Asked for together: on a slow line each answer takes seconds.
    const wanted = missing(open);
    const [isDone, rows] = await Promise.all([open.isDone(), worked(open)]);
    // A colleague has closed it, and its documents exist.
    if (isDone && !open.isLeft) {
      await showWarningDialog('scf03197');
      open.end();
      return true;
    }
    if (rows === null) return false;
    const next = closing(open.slip.get(), rows);
    const lines = next === 'close' ? '' : await wanted;
    if (!(await mayClose(open))) return false;
    if (next !== 'close') {
      if ('refuse' in next) {
        await showWarningDialog([translate._(next.refuse), lines].filter(Boolean).join('\n'));
        return false;
      }
      if ('ask' in next) {
        const text = [translate._(next.ask), lines].filter(Boolean).join('\n');
        const choices = ['Evet', 'Hayır'] as const;
        const answer = await askUser({ type: 'Info', title: 'Fişi Kapat', text, choices });
        if (answer !== 'Evet' || !(await mayClose(open))) return false;
      } else {
        if (!(await mayLack(lines))) return false;
        into = next.convert === 'choose' ? await choose() : next.convert;
        if (!into || !(await convert(open, into, orderAmounts(rows ?? [])))) return false;
        open.made = into;
      }
    }
  }
  if (into && !(await isAllOnDocuments(open, into))) return false;
  const { _key, fisno } = open.slip.get();
  // What is read from now on waits for the answer.
  const { scans } = open.work.get()!;
  scans.pause();
  const answer = await operate(
    'fisikapat',
    { ...companyAndPeriodArguments(), _key },
    { callerShowsRefusal: true },
  );
  // The answer can be lost after the slip was closed; a second try is refused then.
  if (answer.state !== 'done' && !(await open.isDone())) {
    scans.resume();
    sayOpen(into, answer);
    return false;
  }
  savedChanges.reloadLists();
  infoPanel.updatePanel(translate._('scf03220').replace('%s', fisno), 'Success');
  open.end();
  if (!into) return true;
  const late = onNone(open);
  await print(open, into);
  const more = await late;
  // Booked between the last look and the end: their order still wants them, and only it can bring a document.
  if (Array.isArray(more) && more.length) await showWarningDialog([translate._(LATE), ...more].join('\n'));
  return true;
}
