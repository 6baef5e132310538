import { data, defaultWarehouse, isStoredByUser } from '@/core/data';
import { formatDayAndTime } from '@/core/days';
import { bookingDay, fiscalPeriodOf, formatFiscalPeriod } from '@/core/fiscalPeriod';
import { isYes } from '@/core/flags';
import { infoPanel } from '@/core/infoPanel';
import { toJson } from '@/core/json';
import { findRowByKey, type Key, keyOf, keyText, type Row, sameKey } from '@/core/keys';
import { methods, shelfSlipSources, shelfSlipStates } from '@/core/methods';
import { Observable } from '@/core/observable';
import { decimalsFor } from '@/core/parameters';
import type { ShelfSlip, ShelfSlipOperations, ShelfSlipRow } from '@/core/records/stock';
import { savedChanges } from '@/core/savedChanges';
import { translate } from '@/core/translate';
import { type CallOptions, type CallOutcome, failureReason, rowsOf, webservice } from '@/core/webservice';
import { appServices, servicesForPeriod } from '@/framework/appServices';
import { createQueuedQuantity, QUANTITY_KIND } from '@/framework/barcode/queuedQuantity';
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
  describeDocument,
  documentKindChoices,
  findDocumentKind,
  findDocumentProblem,
  type OrderQuantities,
  type SlipDocument,
} from './slipDocuments';
import {
  createSlipBody,
  currentTimeWithSeconds,
  hasDocuments,
  isTransfer,
  SLIP_TITLES,
  type SlipHeader,
} from './slipHeader';
import type { CodeKind } from './slipLookups';

export const NUMBER_SERIES: NumberSeries = {
  table_name: 'scf_rafyeri_fisi',
  column_name: 'fisno',
  statu: 2,
  templateType: '',
};

/** What the screen is opened with. */
export interface SlipProps {
  mod?: string;
  /** The row of the list or, for a new slip, its kind. */
  data: { _key?: Key; turu?: string; surec?: string };
  /** The document that a new slip is made for. */
  aktarPrms?: { fisno: string; _key_sis_depo: unknown; belgeTuru: string };
}

/** A slip that was sent to be added, until there is an answer. Devices store it, so its fields keep their names. */
interface SentSlip extends PendingRequest {
  body: ReturnType<typeof createSlipBody>;
  /** The fiscal period in which it was added. */
  period: number;
}
const SLIP_TABLE: RecordTable = {
  listMethod: methods.rafYeriFisiListele,
  read: methods.rafYeriFisiGetir,
  serverFilled: ['fisno', 'cmb_Surec'],
};
/** Slips on this device that got no answer, by `requestNameOf`. */
const pendingSlips = new PendingRequests<SentSlip>('shelf slip', 'Raf Yeri Fişi');
/** Returns what tells a new slip from others: kind, warehouse and documents. A second try has the same name. */
const requestNameOf = (
  { turu, belgeturu, _key_sis_depo }: SlipHeader,
  documents: readonly unknown[],
): string => {
  const inOrder = documents.toSorted((one, other) => (keyText(one) < keyText(other) ? -1 : 1));
  return toJson([turu, belgeturu, _key_sis_depo, inOrder]);
};
/** A slip with this document was sent from this device, and nobody knows whether it is stored. */
const isInPendingSlip = async ({ _key }: SlipDocument): Promise<boolean> =>
  Object.values(await pendingSlips.readAll()).some(({ body }) =>
    body._key_scf_belgeler.some(document => sameKey(document, _key)),
  );
const STARTED_IN_OTHER_PERIOD =
  '%s numaralı fiş %s döneminde başlatılmış. Onu sürdürmek için o döneme geçin; yeni bir fiş için yeniden başlatın.';
const ADDED_TWICE = 'Bağlantı kesilince ağ fişi yeniden göndermiş: iki fiş açıldı. Fazlasını silin:';

/** Calls one of the server's operations for shelf slips, with its arguments. */
export const callSlipOperation = <Name extends keyof ShelfSlipOperations>(
  islem: Name,
  args: Row,
  options?: CallOptions,
): Promise<CallOutcome<ShelfSlipOperations[Name][]>> =>
  webservice.call(methods.rafYeriFisiIslem, { islem, ...args }, options);

/**
 * A shelf slip that is open on the screen. While it is new, documents are added to it on the device; `startSlip` stores
 * it, then `recorder` takes scanned products.
 */
export class OpenShelfSlip {
  readonly header: Observable<SlipHeader>;
  readonly documents = new Observable<readonly SlipDocument[]>([]);
  /** The warehouses that can be chosen for the slip. */
  readonly warehouses = new Observable<readonly WarehouseChoice[]>([]);
  /** Takes scanned products and adds them to the slip. Undefined until the slip is stored and loaded. */
  readonly recorder = new Observable<MovementRecorder | undefined>(undefined);
  /** The slip is loaded, or a new one can be filled in. */
  readonly isReady = new Observable(false);
  /** Why the slip couldn't be loaded, as a text to show; "" if nothing went wrong. */
  readonly problem = new Observable('');
  /**
   * The kind of documents that were made of the slip's. Set once that is done, so that it isn't repeated if closing the
   * slip fails.
   */
  convertedTo?: 'FAT' | 'IRS';
  /** What is on those documents. Whatever was moved later is on none. */
  quantitiesOnDocuments: OrderQuantities = {};
  /** Entered numbers of documents that are being looked for, to be added to the slip. */
  readonly documentNumbers = new ScanQueue<string>(async (field, [entry]) => {
    const found = await this.addDocumentByNumber(field, entry!);
    return found === true || { reason: found, text: entry!.no };
  });
  /**
   * Codes that are scanned while the slip is being started or loaded. They only wait here: `recorder` gets them once it is
   * there.
   */
  readonly earlyCodes = new ScanQueue<string>(async () => false);
  /** Takes the numbers that are typed after these codes. */
  readonly earlyQuantity = createQueuedQuantity(this.earlyCodes, {
    findProduct: () => undefined,
    // `recorder` can have the code by the time the user says that a number is for it: the number follows it there.
    isReading: () => this.earlyCodes.lastScanId > 0,
  });
  /** Picked documents that are still being checked. */
  private readonly ongoingPicks = new Set<Promise<true | string>>();
  /** The date that the app has set. */
  private automaticDate = bookingDay();
  /** The number that the server has proposed. It may be replaced by another one. */
  private proposedNumber = '';

  /**
   * Begins with an empty header, dated today. Codes that are scanned wait until the slip can take them. Loads and
   * stores nothing: call `load`.
   */
  constructor(private readonly props: SlipProps) {
    const { data } = props;
    this.earlyCodes.pause();
    this.earlyCodes.codes.watch(() => this.passOnEarlyCodes());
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

  /**
   * Call it when a new day has begun. Gives a slip that isn't started yet today's date and the present time, unless the
   * user has chosen another date. He isn't told. Changes no stored slip.
   */
  updateDate = (): void => {
    const { automaticDate } = this;
    this.automaticDate = bookingDay();
    if (this.isNew && !this.recorder.get() && this.header.get().tarih === automaticDate)
      this.changeHeader({ tarih: this.automaticDate, saat: currentTimeWithSeconds() });
  };

  changeHeader(part: Partial<SlipHeader>): void {
    this.header.set({ ...this.header.get(), ...part });
  }

  /** Sets a number that comes from the server, not from the user. */
  setProposedNumber(fisno: string): void {
    this.proposedNumber = fisno;
    this.changeHeader({ fisno });
  }

  get isScreenClosed(): boolean {
    return !!this.recorder.get()?.calls.isClosed;
  }

  close(): void {
    this.recorder.get()?.close();
  }

  /** Call it when the slip is closed on the server. */
  markClosed(): void {
    this.changeHeader({ surec: shelfSlipStates.done });
    this.recorder.get()!.markSlipClosed();
  }

  /**
   * Loads the stored slip, or prepares a new one without storing it. If the server can't be reached, `problem` says
   * why, and `load` can be called again. Returns a text to show only if the user can't make such a slip at all; the
   * caller then closes the screen.
   */
  async load(): Promise<string | undefined> {
    this.problem.set('');
    try {
      this.warehouses.set(await fetchWarehousesWithShelves());
    } catch (error) {
      this.problem.set((error as Error).message);
      return undefined;
    }
    // The user can have tried again before this answer came. The first answer counts.
    if (this.isReady.get()) return undefined;
    return this.isNew ? this.prepareNewSlip() : this.loadStoredSlip();
  }

  /**
   * Chooses warehouse and kind of documents for a new slip. If it is made for a document, looks for that one and adds
   * it, without waiting. Returns a text to show if the user can't make such a slip, else undefined.
   */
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

  /**
   * Fetches the slip with its documents, and starts to take scanned products. If that fails, `problem` says why, and
   * nothing is scanned. A slip that the user may only look at is shown as closed.
   */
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
      // If the user may not change the slip, the server refuses but sends it all the same.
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
    // The slip is there, so an earlier try without an answer is settled. Otherwise the next new slip would be taken for
    // it.
    const requestName = requestNameOf(header, belgeKeys);
    if ((await pendingSlips.read(requestName))?.body.fisno === header.fisno)
      await pendingSlips.set(requestName);
    if (this.isReady.get()) return;
    this.header.set(header);
    this.startRecorder(belgeKeys);
    this.isReady.set(true);
  }

  /**
   * Asks the server whether the slip is closed, such as by a colleague. Returns false also without an answer. Changes
   * nothing on the screen.
   */
  async fetchIsClosed(): Promise<boolean> {
    const answer = await webservice.call<ShelfSlip>(
      methods.rafYeriFisiGetir,
      { key: this.header.get()._key },
      { callerShowsRefusal: true },
    );
    return answer.state === 'done' && String(answer.reply.result?.surec) === shelfSlipStates.done;
  }

  /**
   * Creates `recorder`. Unless the slip is only viewed, that goes on with what earlier visits have left on the device,
   * and then gets the codes that were scanned too early.
   */
  private startRecorder(documents: Key[]): void {
    const header = this.header.get();
    const { parameter } = appServices.userSettings();
    const settings = {
      decimals: decimalsFor('miktar', parameter),
      proposesLotQuantity: isYes(parameter('scf.sif.lot.lotdepomiktari'), true),
    };
    const { nextQuantity } = this.earlyCodes;
    const recorder = new MovementRecorder(header, documents, settings, undefined, nextQuantity);
    this.recorder.set(recorder);
    if (this.props.mod === 'View') return;
    void recorder.restoreDraft();
    this.passOnEarlyCodes();
  }

  /**
   * Gives the early codes to `recorder`, if that is there and the slip is open. All at once: codes that are scanned since must not
   * overtake those that have waited for an answer.
   */
  private passOnEarlyCodes(): void {
    const codes = this.earlyCodes.codes.get();
    const scans = this.recorder.get()?.scans;
    if (!scans || !codes.length || this.header.get().surec !== shelfSlipStates.open) return;
    this.earlyCodes.codes.set([]);
    for (const { kind, entry } of codes) {
      const { no = '', miktar } = entry;
      if (kind === QUANTITY_KIND) scans.add(kind as CodeKind, { no, behind: scans.lastScanId });
      else scans.add('barkod', { no, ...(miktar && { miktar }) });
    }
  }

  /**
   * Fetches the document with this number and adds it to the slip. Returns true, or why not, as a text to show: none or
   * several have the number, another slip has it, or there is no answer.
   */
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

  /**
   * Adds the document that was found or picked to the slip. Returns true, also if it was there already. Returns a text
   * to show if `rows` are none or several, another slip has the document, or the server doesn't answer.
   */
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
    // It can be the user's own slip that got no answer. `startSlip` goes on with it then.
    if (otherSlip && !(isStoredByUser(otherSlip) && (await isInPendingSlip(row))))
      return translate._(belgeturu === shelfSlipSources.SIP ? 'scf03209' : 'scf03209.01');
    const documents = this.documents.get();
    if (!documents.some(one => sameKey(one._key, row._key))) this.documents.set([...documents, row]);
    if (this.props.aktarPrms && !aciklama) this.changeHeader({ aciklama: describeDocument(belgeturu, row) });
    return true;
  }

  /**
   * Adds a document that the user has picked from a list to the slip. Returns undefined, or why it can't be added, as a
   * text to show. If he starts the slip meanwhile, `startSlip` returns that text instead.
   */
  async addPickedDocument(row: SlipDocument): Promise<string | undefined> {
    const adding = this.addFoundDocument([row]);
    this.ongoingPicks.add(adding);
    const result = await adding;
    return this.ongoingPicks.delete(adding) && result !== true ? result : undefined;
  }

  /** Takes a document off a slip that isn't started yet. */
  removeDocument(document: SlipDocument): void {
    this.documents.set(this.documents.get().filter(one => one !== document));
  }

  /**
   * Stores the new slip on the server, without a question before; then products can be scanned. Waits first for
   * documents that are still being added. If an earlier try without an answer is stored after all, goes on with that
   * slip and adds none; asks the user if several could be it. If its automatic number is taken, uses the next one.
   * Returns undefined, or why the slip isn't started, as a text to show.
   */
  async startSlip(): Promise<string | undefined> {
    await this.documentNumbers.waitUntilSent();
    const [failedNumber] = this.documentNumbers.failedCodes;
    if (failedNumber)
      return `${failedNumber.entry.no}: ${translate._('Bu belge fişe eklenemedi. Önce yeniden deneyin ya da kaldırın.')}`;
    const picks = [...this.ongoingPicks];
    this.ongoingPicks.clear();
    for (const result of await Promise.all(picks)) if (result !== true) return result;
    // The slip's number may still be on its way from the server.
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
    const { reply } = outcome;
    const recoveredSlip: Partial<ShelfSlipRow> | undefined = outcome.recoveredRecord;
    // The movements would be stored in another fiscal period than the slip.
    if (recoveredSlip && earlierTry && earlierTry.period !== data.donem_kodu)
      return translate._(STARTED_IN_OTHER_PERIOD, {
        r: [recoveredSlip.fisno, formatFiscalPeriod(fiscalPeriodOf(earlierTry.period))],
      });
    // The slip that was found can have another number than the one on the screen.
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

  /**
   * Puts the next free number into the slip's header if the proposed one is taken by now. Returns true if the slip can be
   * sent with it. Returns false, and changes nothing, if it isn't taken, the user has typed it himself, or there is no answer.
   */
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

  /** Takes over the stored slip's key, and starts to take scanned products. */
  private onStarted(_key: Key | undefined, documents: Key[]): void {
    savedChanges.reloadLists();
    this.changeHeader({ _key });
    this.startRecorder(documents);
  }

  /**
   * Whether the company prints the documents that are made of the slip's, one of `shelfPrinting`. Undefined unless
   * these are orders or dispatch notes.
   */
  get printSetting(): unknown {
    const { belgeturu } = this.header.get();
    const documentKind = { [shelfSlipSources.SIP]: 'siparis', [shelfSlipSources.IRS]: 'irsaliye' }[belgeturu];
    return documentKind && appServices.userSettings().parameter(`scf.rafyeri.${documentKind}.fisyazdirma`);
  }
}
