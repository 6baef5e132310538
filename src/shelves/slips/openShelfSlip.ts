import { data, defaultWarehouse, isStoredByUser } from '@/core/data';
import { formatDayAndTime } from '@/core/days';
import { bookingDay, fiscalPeriodOf, formatFiscalPeriod } from '@/core/fiscalPeriod';
import { isYes } from '@/core/flags';
import { infoPanel } from '@/core/infoPanel';
import { toJson } from '@/core/json';
import { findRowByKey, type Key, keyOf, keyText, sameKey } from '@/core/keys';
import { methods, shelfSlipSources, shelfSlipStates } from '@/core/methods';
import { Observable } from '@/core/observable';
import { decimalsFor } from '@/core/parameters';
import type { ShelfSlip, ShelfSlipOperations, ShelfSlipRow } from '@/core/records/stock';
import { savedChanges } from '@/core/savedChanges';
import { translate } from '@/core/translate';
import { type CallOptions, type CallOutcome, failureReason, rowsOf, webservice } from '@/core/webservice';
import { appServices, servicesForPeriod } from '@/framework/appServices';
import { parseQuantityAndCode } from '@/framework/barcode/scanModes';
import { type ScanEntry, ScanQueue } from '@/framework/barcode/scanQueue';
import { askWhichRecord } from '@/framework/form/recordQuestions';
import { findSentRecord, type RecordTable } from '@/framework/sending/findSentRecord';
import { PendingRequests } from '@/framework/sending/pendingRequests';
import { failureText, type PendingRequest, sendOnce } from '@/framework/sending/sendOnce';
import { fetchWarehousesWithShelves, type WarehouseChoice } from '@/shelves/warehousesWithShelves';
import { fetchNextNumber, type NumberSeries } from '@/ui/lookup/NuvKeyEdit';
import { MovementRecorder } from './movementRecorder';
import {
  createDocumentSearch,
  createSearchForSlipsWith,
  createSlipBody,
  currentTimeWithSeconds,
  describeDocument,
  documentKindChoices,
  findDocumentKind,
  findDocumentProblem,
  hasDocuments,
  isTransfer,
  type OrderQuantities,
  type Row,
  SLIP_TITLES,
  type SlipDocument,
  type SlipHeader,
} from './slipDocuments';

export const NUMBER_SERIES: NumberSeries = {
  table_name: 'scf_rafyeri_fisi',
  column_name: 'fisno',
  statu: 2,
  templateType: '',
};

export interface SlipProps {
  mod?: string;
  /** The listed slip, or the kind of a new one. */
  data: { _key?: Key; turu?: string; surec?: string };
  /** The document that a new slip is made for. */
  aktarPrms?: { fisno: string; _key_sis_depo: unknown; belgeTuru: string };
}

interface SentSlip extends PendingRequest {
  body: ReturnType<typeof createSlipBody>;
  /** The books that it went to. */
  period: number;
}
const SLIP_TABLE: RecordTable = {
  listMethod: methods.rafYeriFisiListele,
  read: methods.rafYeriFisiGetir,
  serverFilled: ['fisno', 'cmb_Surec'],
};
const pendingSlips = new PendingRequests<SentSlip>('shelf slip', 'Raf Yeri Fişi');
/** Another one for the same purpose. */
const requestNameOf = (
  { turu, belgeturu, _key_sis_depo }: SlipHeader,
  documents: readonly unknown[],
): string => {
  const inOrder = documents.toSorted((one, other) => (keyText(one) < keyText(other) ? -1 : 1));
  return toJson([turu, belgeturu, _key_sis_depo, inOrder]);
};
/** Whether a slip for this document was sent, and nobody knows what became of it. */
const isInPendingSlip = async ({ _key }: SlipDocument): Promise<boolean> =>
  Object.values(await pendingSlips.readAll()).some(({ body }) =>
    body._key_scf_belgeler.some(document => sameKey(document, _key)),
  );
const STARTED_IN_OTHER_PERIOD =
  '%s numaralı fiş %s döneminde başlatılmış. Onu sürdürmek için o döneme geçin; yeni bir fiş için yeniden başlatın.';
const ADDED_TWICE = 'Bağlantı kesilince ağ fişi yeniden göndermiş: iki fiş açıldı. Fazlasını silin:';

export const callSlipOperation = <Name extends keyof ShelfSlipOperations>(
  islem: Name,
  args: Row,
  options?: CallOptions,
): Promise<CallOutcome<ShelfSlipOperations[Name][]>> =>
  webservice.call(methods.rafYeriFisiIslem, { islem, ...args }, options);

/** One shelf slip from its documents to its end. */
export class OpenShelfSlip {
  readonly header: Observable<SlipHeader>;
  readonly documents = new Observable<readonly SlipDocument[]>([]);
  readonly warehouses = new Observable<readonly WarehouseChoice[]>([]);
  /** The goods on their way; none before the slip is started. */
  readonly recorder = new Observable<MovementRecorder | undefined>(undefined);
  readonly isReady = new Observable(false);
  readonly problem = new Observable('');
  /** What its documents have become: that is done once, also when closing the slip fails afterwards. */
  convertedTo?: 'FAT' | 'IRS';
  /** So much had been fetched for its orders by then: what came later is on no document. */
  quantitiesOnDocuments: OrderQuantities = {};
  /** Numbers of documents that are to join the slip. */
  readonly documentNumbers = new ScanQueue<string>(async (field, [entry]) => {
    const found = await this.addDocumentByNumber(field, entry!);
    return found === true || { reason: found, text: entry!.no };
  });
  /** What is read while the slip is started or opened: it waits for that. */
  readonly earlyCodes = new ScanQueue<string>(async (_, [entry]) => {
    this.recorder.get()!.scans.add('barkod', parseQuantityAndCode(String(entry!.no)));
    return true;
  });
  /** Documents picked from a list whose joining isn't decided yet. */
  private readonly ongoingPicks = new Set<Promise<true | string>>();
  /** The day that it was dated by itself. */
  private automaticDate = bookingDay();
  /** The number that the server has proposed: nobody minds if it becomes another one. */
  private proposedNumber = '';

  constructor(private readonly props: SlipProps) {
    const { data } = props;
    this.earlyCodes.pause();
    this.header = new Observable<SlipHeader>({
      fisno: '',
      tarih: this.automaticDate,
      saat: currentTimeWithSeconds(),
      aciklama: '',
      turu: String(data.turu),
      belgeturu: shelfSlipSources.IRS,
      surec: String(data.surec ?? shelfSlipStates.open),
      _key_sis_depo: undefined,
    });
  }

  get isNew(): boolean {
    return this.props.mod === 'New';
  }

  /** One that was only prepared yesterday is started today. */
  updateDate = (): void => {
    const { automaticDate } = this;
    this.automaticDate = bookingDay();
    if (this.isNew && !this.recorder.get() && this.header.get().tarih === automaticDate)
      this.changeHeader({ tarih: this.automaticDate, saat: currentTimeWithSeconds() });
  };

  changeHeader(part: Partial<SlipHeader>): void {
    this.header.set({ ...this.header.get(), ...part });
  }

  setProposedNumber(fisno: string): void {
    this.proposedNumber = fisno;
    this.changeHeader({ fisno });
  }

  get isScreenClosed(): boolean {
    return !!this.recorder.get()?.isScreenClosed;
  }

  close(): void {
    this.recorder.get()?.close();
  }

  /** It is closed. */
  markClosed(): void {
    this.changeHeader({ surec: shelfSlipStates.done });
    this.recorder.get()!.markSlipClosed();
  }

  /** Answers why the slip can't be made at all. */
  async load(): Promise<string | undefined> {
    this.problem.set('');
    try {
      this.warehouses.set(await fetchWarehousesWithShelves());
    } catch (error) {
      this.problem.set((error as Error).message);
      return undefined;
    }
    // Whoever has waited for long has asked twice: the first answer is worked on by now.
    if (this.isReady.get()) return undefined;
    return this.isNew ? this.prepareNewSlip() : this.loadStoredSlip();
  }

  private async prepareNewSlip(): Promise<string | undefined> {
    const warehouses = this.warehouses.get();
    if (!warehouses.length) return 'scf03229';
    const { aktarPrms: sourceDocument } = this.props;
    const warehouseOfDocument =
      sourceDocument && warehouses.find(([key]) => sameKey(key, keyOf(sourceDocument._key_sis_depo)));
    if (sourceDocument && !warehouseOfDocument) return 'scf03216';
    const permittedWarehouses = data.depoListIslem.filter(one =>
      warehouses.some(([key]) => sameKey(key, one._key)),
    );
    const warehouse = warehouseOfDocument
      ? warehouseOfDocument[0]
      : defaultWarehouse(permittedWarehouses)?._key;
    if (!warehouse) return 'Raf yeri takibi yapılan depolarda işlem yapma yetkiniz yok.';
    const header = this.header.get();
    const kinds = documentKindChoices(header.turu, appServices.userSettings().hasRight).map(([code]) => code);
    if (!sourceDocument && !kinds.length && !isTransfer(header))
      return `${translate._('Yetki ya da yetkileriniz yok')}, ${translate._(SLIP_TITLES[header.turu] ?? '')}`;
    const belgeturu = sourceDocument ? String(sourceDocument.belgeTuru) : (kinds[0] ?? shelfSlipSources.none);
    if (!sourceDocument)
      this.warehouses.set(warehouses.filter(([key]) => findRowByKey(permittedWarehouses, key)));
    this.changeHeader({ _key_sis_depo: warehouse, belgeturu });
    this.isReady.set(true);
    if (sourceDocument) this.documentNumbers.add('fisno', { no: sourceDocument.fisno });
    return undefined;
  }

  private async loadStoredSlip(): Promise<undefined> {
    const answer = await webservice.call<ShelfSlip>(
      methods.rafYeriFisiGetir,
      { key: this.props.data._key },
      { callerShowsRefusal: true },
    );
    const record = answer.state === 'unknown' ? undefined : answer.reply.result;
    if (!record?._key) {
      this.problem.set(failureReason(answer, answer.state === 'unknown' ? undefined : 'Kayıt okunamadı.'));
      return;
    }
    const header: SlipHeader = {
      _key: record._key,
      fisno: record.fisno,
      tarih: record.tarih,
      saat: String(record.saat ?? '').slice(0, 5),
      aciklama: record.aciklama ?? '',
      turu: String(record.turu),
      belgeturu: String(record.belgeturu),
      // A slip that the server hands over with a refusal is only looked at.
      surec: answer.state === 'done' ? String(record.surec) : shelfSlipStates.done,
      _key_sis_depo: keyOf(record._key_sis_depo),
    };
    const belgeKeys = ([record._key_scf_belgeler ?? []].flat() as unknown[]).map(keyOf).filter(keyText);
    if (belgeKeys.length && hasDocuments(header)) {
      const found = await callSlipOperation('belgelerigetir', { belgeKeys });
      if (found.state !== 'done') {
        this.problem.set(failureReason(found));
        return;
      }
      this.documents.set(found.reply.result ?? []);
    }
    // Found in the list, it isn't looked for any more: the next one would be taken for it.
    const requestName = requestNameOf(header, belgeKeys);
    if ((await pendingSlips.read(requestName))?.body.fisno === header.fisno)
      await pendingSlips.set(requestName);
    if (this.isReady.get()) return;
    this.header.set(header);
    this.startRecorder(belgeKeys);
    this.isReady.set(true);
  }

  /** Whether the server has it as closed. */
  async fetchIsClosed(): Promise<boolean> {
    const answer = await webservice.call<ShelfSlip>(
      methods.rafYeriFisiGetir,
      { key: this.header.get()._key },
      { callerShowsRefusal: true },
    );
    return answer.state === 'done' && String(answer.reply.result?.surec) === shelfSlipStates.done;
  }

  private startRecorder(documents: Key[]): void {
    const header = this.header.get();
    const { parameter } = appServices.userSettings();
    const recorder = new MovementRecorder(header, documents, {
      decimals: decimalsFor('miktar', parameter),
      lots: isYes(parameter('scf.sif.lot.lotdepomiktari'), true),
    });
    this.recorder.set(recorder);
    if (this.props.mod === 'View') return;
    void recorder.restoreDraft();
    if (header.surec === shelfSlipStates.open) this.earlyCodes.resume();
  }

  private async addDocumentByNumber(field: string, { no }: ScanEntry): Promise<true | string> {
    const header = this.header.get();
    const { listMethod } = findDocumentKind(header.belgeturu)!;
    const search = createDocumentSearch(header, [field, String(no)]);
    const answer = await webservice.call<SlipDocument[]>(
      listMethod,
      { ...search, limit: 2 },
      { callerShowsRefusal: true },
    );
    return answer.state === 'done' ? this.addFoundDocument(answer.reply.result ?? []) : failureReason(answer);
  }

  /** Documents that were found or picked: true, or why they can't join. */
  async addFoundDocument(rows: readonly SlipDocument[]): Promise<true | string> {
    const { belgeturu, aciklama } = this.header.get();
    const problem = findDocumentProblem(belgeturu, rows);
    if (problem) return translate._(problem);
    const [row] = rows as [SlipDocument];
    const otherSlips = await webservice.call<ShelfSlipRow[]>(
      methods.rafYeriFisiListele,
      {
        ...createSearchForSlipsWith(belgeturu, row),
        limit: 1,
      },
      { callerShowsRefusal: true },
    );
    if (otherSlips.state !== 'done') return failureReason(otherSlips);
    const [otherSlip] = otherSlips.reply.result ?? [];
    // The user's own may have started after all: then it is found when he starts it again.
    if (otherSlip && !(isStoredByUser(otherSlip) && (await isInPendingSlip(row))))
      return translate._(belgeturu === shelfSlipSources.SIP ? 'scf03209' : 'scf03209.01');
    const documents = this.documents.get();
    if (!documents.some(one => sameKey(one._key, row._key))) this.documents.set([...documents, row]);
    if (this.props.aktarPrms && !aciklama) this.changeHeader({ aciklama: describeDocument(belgeturu, row) });
    return true;
  }

  /** Why a picked document can't join; whoever starts the slip meanwhile hears of it there. */
  async addPickedDocument(row: SlipDocument): Promise<string | undefined> {
    const adding = this.addFoundDocument([row]);
    this.ongoingPicks.add(adding);
    const result = await adding;
    return this.ongoingPicks.delete(adding) && result !== true ? result : undefined;
  }

  removeDocument(document: SlipDocument): void {
    this.documents.set(this.documents.get().filter(one => one !== document));
  }

  /** Adds the slip on the server; answers why it couldn't. */
  async startSlip(): Promise<string | undefined> {
    await this.documentNumbers.waitUntilSent();
    const [failedNumber] = this.documentNumbers.failedCodes;
    if (failedNumber)
      return `${failedNumber.entry.no}: ${translate._('Bu belge fişe eklenemedi. Önce yeniden deneyin ya da kaldırın.')}`;
    const picks = [...this.ongoingPicks];
    this.ongoingPicks.clear();
    for (const result of await Promise.all(picks)) if (result !== true) return result;
    // Its number can still be on the way.
    await appServices.waitForLookups();
    const header = this.header.get();
    const documents = hasDocuments(header) ? this.documents.get().map(row => row._key) : [];
    if (hasDocuments(header) && !documents.length) return 'scf03207';
    if (!header.fisno) return 'Fiş numarası girmelisiniz!';
    const kart = { ...createSlipBody(header, documents), cmb_Surec: 'Açık' };
    const app = appServices;
    const requestName = requestNameOf(header, documents);
    const earlierTry = await pendingSlips.read(requestName);
    const outcome = await sendOnce<SentSlip>({
      earlierTry,
      prepare: () => ({ body: kart, period: Number(data.donem_kodu) }),
      notePending: sent => pendingSlips.set(requestName, sent),
      send: () => webservice.call(methods.rafYeriFisiEkle, { kart }, { callerShowsRefusal: true }),
      find: sent => findSentRecord(servicesForPeriod(app, sent.period).callServer, SLIP_TABLE, sent),
      listMethod: SLIP_TABLE.listMethod,
      askWhichRecord: candidates =>
        askWhichRecord(app, candidates, ({ fisno, _cdate }) => `${fisno ?? ''} ${formatDayAndTime(_cdate)}`),
      onDuplicates: duplicates => {
        const numbers = duplicates.map(one => one.fisno).join(', ');
        void app.askUser('Uyarı!', `${translate._(ADDED_TWICE)} ${numbers}`, ['Tamam'], 'Warning');
      },
    });
    if (outcome.state === 'refused' && (await this.drawNextNumber())) return this.startSlip();
    if (outcome.state !== 'stored') return failureText(outcome);
    await pendingSlips.set(requestName);
    const { reply, recoveredRecord: recoveredSlip } = outcome;
    // Its goods would be booked in other books than the slip.
    if (recoveredSlip && earlierTry && earlierTry.period !== data.donem_kodu)
      return translate._(STARTED_IN_OTHER_PERIOD, {
        r: [recoveredSlip.fisno, formatFiscalPeriod(fiscalPeriodOf(earlierTry.period))],
      });
    // Begun anew since then, it had drawn another number.
    if (recoveredSlip)
      this.changeHeader({
        fisno: recoveredSlip.fisno,
        tarih: recoveredSlip.tarih,
        saat: String(recoveredSlip.saat ?? '').slice(0, 5),
      });
    const recoveredText =
      recoveredSlip && `${recoveredSlip.fisno} ${translate._('numaralı fiş başlatıldı.')}`;
    infoPanel.updatePanel(recoveredText ?? reply.msg ?? '', 'Success');
    this.onStarted(reply.key, documents);
    return undefined;
  }

  /** A colleague was given the same number and came first: there is another one. */
  private async drawNextNumber(): Promise<boolean> {
    const { fisno } = this.header.get();
    if (fisno !== this.proposedNumber) return false;
    const query = { filters: [{ field: 'fisno', operator: '=', value: fisno }], params: {}, limit: 1 };
    const slipsWithNumber = rowsOf(
      await webservice.call<ShelfSlipRow[]>(methods.rafYeriFisiListele, query, { callerShowsRefusal: true }),
    );
    const next = slipsWithNumber?.length ? await fetchNextNumber(NUMBER_SERIES) : undefined;
    if (!next || next === fisno) return false;
    this.setProposedNumber(next);
    return true;
  }

  private onStarted(_key: Key | undefined, documents: Key[]): void {
    savedChanges.reloadLists();
    this.changeHeader({ _key });
    this.startRecorder(documents);
  }

  /** What the company does with a document that a slip has brought about. */
  get printSetting(): unknown {
    const { belgeturu } = this.header.get();
    const documentKind = { [shelfSlipSources.SIP]: 'siparis', [shelfSlipSources.IRS]: 'irsaliye' }[belgeturu];
    return documentKind && appServices.userSettings().parameter(`scf.rafyeri.${documentKind}.fisyazdirma`);
  }
}
