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
import { fetchNextNumber, type NumberSeries } from '@/ui/lookup/NuvKeyEdit';
import { readTracked, type Tracked } from '../tracked';
import { ShelfWork } from './shelfWork';
import {
  type Amounts,
  describe,
  hasDocuments,
  holdersOf,
  isTransfer,
  KINDS,
  now,
  offered,
  type Row,
  refusal,
  type Slip,
  type SlipDocument,
  searchOf,
  sourceOf,
  startOf,
} from './slip';

export const SERIES: NumberSeries = {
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
  body: ReturnType<typeof startOf>;
  /** The books that it went to. */
  period: number;
}
const SLIPS: RecordTable = {
  listMethod: methods.rafYeriFisiListele,
  read: methods.rafYeriFisiGetir,
  serverFilled: ['fisno', 'cmb_Surec'],
};
const unheard = new PendingRequests<SentSlip>('shelf slip', 'Raf Yeri Fişi');
/** Another one for the same purpose. */
const purposeOf = ({ turu, belgeturu, _key_sis_depo }: Slip, documents: readonly unknown[]): string => {
  const inOrder = documents.toSorted((one, other) => (keyText(one) < keyText(other) ? -1 : 1));
  return toJson([turu, belgeturu, _key_sis_depo, inOrder]);
};
/** Whether a slip for this document was sent, and nobody knows what became of it. */
const isUnheard = async ({ _key }: SlipDocument): Promise<boolean> =>
  Object.values(await unheard.readAll()).some(({ body }) =>
    body._key_scf_belgeler.some(document => sameKey(document, _key)),
  );
const IN_OLD_BOOKS =
  '%s numaralı fiş %s döneminde başlatılmış. Onu sürdürmek için o döneme geçin; yeni bir fiş için yeniden başlatın.';
const TWICE = 'Bağlantı kesilince ağ fişi yeniden göndermiş: iki fiş açıldı. Fazlasını silin:';

export const operate = <Name extends keyof ShelfSlipOperations>(
  islem: Name,
  args: Row,
  options?: CallOptions,
): Promise<CallOutcome<ShelfSlipOperations[Name][]>> =>
  webservice.call(methods.rafYeriFisiIslem, { islem, ...args }, options);

/** One shelf slip from its documents to its end. */
export class OpenSlip {
  readonly slip: Observable<Slip>;
  readonly documents = new Observable<readonly SlipDocument[]>([]);
  readonly warehouses = new Observable<readonly Tracked[]>([]);
  /** The goods on their way; none before the slip is started. */
  readonly work = new Observable<ShelfWork | undefined>(undefined);
  readonly ready = new Observable(false);
  readonly problem = new Observable('');
  /** What its documents have become: that is done once, also when closing the slip fails afterwards. */
  made?: 'FAT' | 'IRS';
  /** So much had been fetched for its orders by then: what came later is on no document. */
  onDocuments: Amounts = {};
  /** Numbers of documents that are to join the slip. */
  readonly searches = new ScanQueue<string>(async (field, [entry]) => {
    const found = await this.find(field, entry!);
    return found === true || { reason: found, text: entry!.no };
  });
  /** What is read while the slip is started or opened: it waits for that. */
  readonly goods = new ScanQueue<string>(async (_, [entry]) => {
    this.work.get()!.scans.add('barkod', parseQuantityAndCode(String(entry!.no)));
    return true;
  });
  /** Documents picked from a list whose joining isn't decided yet. */
  private readonly picks = new Set<Promise<true | string>>();
  /** The day that it was dated by itself. */
  private dated = bookingDay();
  /** The number that the server has proposed: nobody minds if it becomes another one. */
  private drawn = '';

  constructor(private readonly props: SlipProps) {
    const { data } = props;
    this.goods.pause();
    this.slip = new Observable<Slip>({
      fisno: '',
      tarih: this.dated,
      saat: now(),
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
  newDay = (): void => {
    const { dated } = this;
    this.dated = bookingDay();
    if (this.isNew && !this.work.get() && this.slip.get().tarih === dated)
      this.change({ tarih: this.dated, saat: now() });
  };

  change(part: Partial<Slip>): void {
    this.slip.set({ ...this.slip.get(), ...part });
  }

  draw(fisno: string): void {
    this.drawn = fisno;
    this.change({ fisno });
  }

  get isLeft(): boolean {
    return !!this.work.get()?.isLeft;
  }

  close(): void {
    this.work.get()?.close();
  }

  /** It is closed. */
  end(): void {
    this.change({ surec: shelfSlipStates.done });
    this.work.get()!.end();
  }

  /** Answers why the slip can't be made at all. */
  async load(): Promise<string | undefined> {
    this.problem.set('');
    try {
      this.warehouses.set(await readTracked());
    } catch (error) {
      this.problem.set((error as Error).message);
      return undefined;
    }
    // Whoever has waited for long has asked twice: the first answer is worked on by now.
    if (this.ready.get()) return undefined;
    return this.isNew ? this.begin() : this.read();
  }

  private async begin(): Promise<string | undefined> {
    const tracked = this.warehouses.get();
    if (!tracked.length) return 'scf03229';
    const { aktarPrms: from } = this.props;
    const itsOwn = from && tracked.find(([key]) => sameKey(key, keyOf(from._key_sis_depo)));
    if (from && !itsOwn) return 'scf03216';
    const open = data.depoListIslem.filter(one => tracked.some(([key]) => sameKey(key, one._key)));
    const warehouse = itsOwn ? itsOwn[0] : defaultWarehouse(open)?._key;
    if (!warehouse) return 'Raf yeri takibi yapılan depolarda işlem yapma yetkiniz yok.';
    const slip = this.slip.get();
    const kinds = offered(slip.turu, appServices.userSettings().hasRight).map(([code]) => code);
    if (!from && !kinds.length && !isTransfer(slip))
      return `${translate._('Yetki ya da yetkileriniz yok')}, ${translate._(KINDS[slip.turu] ?? '')}`;
    const belgeturu = from ? String(from.belgeTuru) : (kinds[0] ?? shelfSlipSources.none);
    if (!from) this.warehouses.set(tracked.filter(([key]) => findRowByKey(open, key)));
    this.change({ _key_sis_depo: warehouse, belgeturu });
    this.ready.set(true);
    if (from) this.searches.add('fisno', { no: from.fisno });
    return undefined;
  }

  private async read(): Promise<undefined> {
    const answer = await webservice.call<ShelfSlip>(
      methods.rafYeriFisiGetir,
      { key: this.props.data._key },
      { callerShowsRefusal: true },
    );
    const read = answer.state === 'unknown' ? undefined : answer.reply.result;
    if (!read?._key) {
      this.problem.set(failureReason(answer, answer.state === 'unknown' ? undefined : 'Kayıt okunamadı.'));
      return;
    }
    const slip: Slip = {
      _key: read._key,
      fisno: read.fisno,
      tarih: read.tarih,
      saat: String(read.saat ?? '').slice(0, 5),
      aciklama: read.aciklama ?? '',
      turu: String(read.turu),
      belgeturu: String(read.belgeturu),
      // A slip that the server hands over with a refusal is only looked at.
      surec: answer.state === 'done' ? String(read.surec) : shelfSlipStates.done,
      _key_sis_depo: keyOf(read._key_sis_depo),
    };
    const belgeKeys = ([read._key_scf_belgeler ?? []].flat() as unknown[]).map(keyOf).filter(keyText);
    if (belgeKeys.length && hasDocuments(slip)) {
      const found = await operate('belgelerigetir', { belgeKeys });
      if (found.state !== 'done') {
        this.problem.set(failureReason(found));
        return;
      }
      this.documents.set(found.reply.result ?? []);
    }
    // Found in the list, it isn't looked for any more: the next one would be taken for it.
    const purpose = purposeOf(slip, belgeKeys);
    if ((await unheard.read(purpose))?.body.fisno === slip.fisno) await unheard.set(purpose);
    if (this.ready.get()) return;
    this.slip.set(slip);
    this.startWork(belgeKeys);
    this.ready.set(true);
  }

  /** Whether the server has it as closed. */
  async isDone(): Promise<boolean> {
    const answer = await webservice.call<ShelfSlip>(
      methods.rafYeriFisiGetir,
      { key: this.slip.get()._key },
      { callerShowsRefusal: true },
    );
    return answer.state === 'done' && String(answer.reply.result?.surec) === shelfSlipStates.done;
  }

  private startWork(documents: Key[]): void {
    const slip = this.slip.get();
    const { parameter } = appServices.userSettings();
    const work = new ShelfWork(slip, documents, {
      decimals: decimalsFor('miktar', parameter),
      lots: isYes(parameter('scf.sif.lot.lotdepomiktari'), true),
    });
    this.work.set(work);
    if (this.props.mod === 'View') return;
    void work.resume();
    if (slip.surec === shelfSlipStates.open) this.goods.resume();
  }

  private async find(field: string, { no }: ScanEntry): Promise<true | string> {
    const slip = this.slip.get();
    const { method } = sourceOf(slip.belgeturu)!;
    const search = searchOf(slip, [field, String(no)]);
    const answer = await webservice.call<SlipDocument[]>(
      method,
      { ...search, limit: 2 },
      { callerShowsRefusal: true },
    );
    return answer.state === 'done' ? this.join(answer.reply.result ?? []) : failureReason(answer);
  }

  /** Documents that were found or picked: true, or why they can't join. */
  async join(rows: readonly SlipDocument[]): Promise<true | string> {
    const { belgeturu, aciklama } = this.slip.get();
    const no = refusal(belgeturu, rows);
    if (no) return translate._(no);
    const [row] = rows as [SlipDocument];
    const holders = await webservice.call<ShelfSlipRow[]>(
      methods.rafYeriFisiListele,
      {
        ...holdersOf(belgeturu, row),
        limit: 1,
      },
      { callerShowsRefusal: true },
    );
    if (holders.state !== 'done') return failureReason(holders);
    const [holder] = holders.reply.result ?? [];
    // The user's own may have started after all: then it is found when he starts it again.
    if (holder && !(isStoredByUser(holder) && (await isUnheard(row))))
      return translate._(belgeturu === shelfSlipSources.SIP ? 'scf03209' : 'scf03209.01');
    const before = this.documents.get();
    if (!before.some(one => sameKey(one._key, row._key))) this.documents.set([...before, row]);
    if (this.props.aktarPrms && !aciklama) this.change({ aciklama: describe(belgeturu, row) });
    return true;
  }

  /** Why a picked document can't join; whoever starts the slip meanwhile hears of it there. */
  async pick(row: SlipDocument): Promise<string | undefined> {
    const joining = this.join([row]);
    this.picks.add(joining);
    const joined = await joining;
    return this.picks.delete(joining) && joined !== true ? joined : undefined;
  }

  leaveOut(document: SlipDocument): void {
    this.documents.set(this.documents.get().filter(one => one !== document));
  }

  /** Adds the slip on the server; answers why it couldn't. */
  async start(): Promise<string | undefined> {
    await this.searches.waitUntilSent();
    const [unfound] = this.searches.failedCodes;
    if (unfound)
      return `${unfound.entry.no}: ${translate._('Bu belge fişe eklenemedi. Önce yeniden deneyin ya da kaldırın.')}`;
    const picks = [...this.picks];
    this.picks.clear();
    for (const joined of await Promise.all(picks)) if (joined !== true) return joined;
    // Its number can still be on the way.
    await appServices.waitForLookups();
    const slip = this.slip.get();
    const documents = hasDocuments(slip) ? this.documents.get().map(row => row._key) : [];
    if (hasDocuments(slip) && !documents.length) return 'scf03207';
    if (!slip.fisno) return 'Fiş numarası girmelisiniz!';
    const kart = { ...startOf(slip, documents), cmb_Surec: 'Açık' };
    const app = appServices;
    const name = purposeOf(slip, documents);
    const earlierTry = await unheard.read(name);
    const fate = await sendOnce<SentSlip>({
      earlierTry,
      prepare: () => ({ body: kart, period: Number(data.donem_kodu) }),
      notePending: sent => unheard.set(name, sent),
      send: () => webservice.call(methods.rafYeriFisiEkle, { kart }, { callerShowsRefusal: true }),
      find: sent => findSentRecord(servicesForPeriod(app, sent.period).callServer, SLIPS, sent),
      listMethod: SLIPS.listMethod,
      askWhichRecord: like =>
        askWhichRecord(app, like, ({ fisno, _cdate }) => `${fisno ?? ''} ${formatDayAndTime(_cdate)}`),
      onDuplicates: made => {
        const numbers = made.map(one => one.fisno).join(', ');
        void app.askUser('Uyarı!', `${translate._(TWICE)} ${numbers}`, ['Tamam'], 'Warning');
      },
    });
    if (fate.state === 'refused' && (await this.drawNext())) return this.start();
    if (fate.state !== 'stored') return failureText(fate);
    await unheard.set(name);
    const { reply, recoveredRecord: lost } = fate;
    // Its goods would be booked in other books than the slip.
    if (lost && earlierTry && earlierTry.period !== data.donem_kodu)
      return translate._(IN_OLD_BOOKS, {
        r: [lost.fisno, formatFiscalPeriod(fiscalPeriodOf(earlierTry.period))],
      });
    // Begun anew since then, it had drawn another number.
    if (lost)
      this.change({ fisno: lost.fisno, tarih: lost.tarih, saat: String(lost.saat ?? '').slice(0, 5) });
    const found = lost && `${lost.fisno} ${translate._('numaralı fiş başlatıldı.')}`;
    infoPanel.updatePanel(found ?? reply.msg ?? '', 'Success');
    this.started(reply.key, documents);
    return undefined;
  }

  /** A colleague was given the same number and came first: there is another one. */
  private async drawNext(): Promise<boolean> {
    const { fisno } = this.slip.get();
    if (fisno !== this.drawn) return false;
    const query = { filters: [{ field: 'fisno', operator: '=', value: fisno }], params: {}, limit: 1 };
    const taken = rowsOf(
      await webservice.call<ShelfSlipRow[]>(methods.rafYeriFisiListele, query, { callerShowsRefusal: true }),
    );
    const next = taken?.length ? await fetchNextNumber(SERIES) : undefined;
    if (!next || next === fisno) return false;
    this.draw(next);
    return true;
  }

  private started(_key: Key | undefined, documents: Key[]): void {
    savedChanges.reloadLists();
    this.change({ _key });
    this.startWork(documents);
  }

  /** What the company does with a document that a slip has brought about. */
  get printing(): unknown {
    const { belgeturu } = this.slip.get();
    const of = { [shelfSlipSources.SIP]: 'siparis', [shelfSlipSources.IRS]: 'irsaliye' }[belgeturu];
    return of && appServices.userSettings().parameter(`scf.rafyeri.${of}.fisyazdirma`);
  }
}
