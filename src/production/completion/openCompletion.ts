import { bookingDay } from '@/core/fiscalPeriod';
import { isYes } from '@/core/flags';
import { hasKey, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { navigation } from '@/core/navigation';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import { Observable } from '@/core/observable';
import type { OrderToComplete, OrderToCompleteLine } from '@/core/records/production';
import { savedChanges } from '@/core/savedChanges';
import { translate } from '@/core/translate';
import { type CallOutcome, failureReason } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { Draft } from '@/framework/drafts/draft';
import {
  type DraftInfo,
  offerDrafts,
  settleDraftOnClose,
  showStorageState,
} from '@/framework/drafts/offerDrafts';
import { selectedEntry, withSelectedKey } from '@/framework/form/optionEntries';
import type { Values } from '@/framework/form/types';
import {
  type ConfirmationRule,
  collectConfirmationLines,
  large,
  warning,
} from '@/framework/question/confirmationRules';
import { SaveConfirmation } from '@/framework/question/saveConfirmation';
import { failureText, type PendingRequest, sendOnce } from '@/framework/sending/sendOnce';
import { fetchMovementsOf } from '@/production/movements/fetchMovements';
import { PRODUCT } from '@/production/movements/movementKinds';
import { createStateChange, DONE } from '@/production/orderStates';
import { DIMENSIONS, type Dimension } from '../formula';
import { timeWithSeconds } from '../time';
import { fetchUnitChoices } from '../units';
import {
  adoptStoredKeys,
  type CompletionLine,
  countTimesStored,
  createSaveRecord,
  differsFromMovements,
  fillFromPlan,
  findCountedLines,
  findTooLittleUsed,
  isTracked,
  lineKind,
  linesForLotUpdate,
  lotsOfLines,
  mergeStoredLines,
  type OrderKind,
  type SerialEntry,
  scaleToProduced,
  withChangedValue,
} from './completionLines';

const ORDER_KINDS = {
  ISEMRI: {
    codeField: 'isemrikodu',
    name: 'İş emrinin',
    made: 'iş emrinin',
    method: 'ure_is_emri_durum_degistir',
  },
  URETIMEMRI: {
    codeField: 'uretimemrikodu',
    name: 'Üretim emrinin',
    made: 'üretimin',
    method: 'ure_uretim_emri_durum_degistir',
  },
} as const;

const NOT_READ_TEXT = 'Emir okunamadı. Bağlantınızı kontrol edip tekrar deneyin.';
const STORED_TWICE_TEXT =
  'Bağlantı kesilince ağ kaydı yeniden göndermiş: eklediğiniz satırlar iki kez var. Fazlasını silin.';
const MORE_LINES_TEXT =
  'Emirde ekranınızda olmayan satırlar da vardı, şimdi görünüyor. Kontrol edip tekrar deneyin.';
const NEW_QUANTITIES_TEXT = 'Bu arada yeni miktarlar kaydedildi. Miktarları kontrol edip tekrar deneyin.';
const ALREADY_COMPLETED_TEXT =
  'Emir önceki denemenizle tamamlanmış. Ondan sonra değiştirdikleriniz kaydedilmedi, emirdeki miktarlar:';
const NOT_PRICED_TEXT =
  'yeniden fiyatlandırılmamış olabilir. İş emri listesinde "Yeniden Fiyatlandır" ile tekrarlayın.';
const NO_ANSWER_TEXT =
  'Sunucudan yanıt alınamadı. Girdiğiniz miktarlar duruyor; tekrar denediğinizde önce emrin son durumu okunur.';

const formatRealQuantity = (line: OrderToCompleteLine): string =>
  `${formatNumber(line.miktar_gercek)} ${selectedEntry(line._key_scf_stokkart_birimleri_gercek)?.[1] ?? ''}`.trim();
const describeLine = (line: OrderToCompleteLine): string =>
  `${line.stokaciklama}: ${formatRealQuantity(line)}`;

/** When the materials were used. */
interface Moment {
  tarih: string;
  saat: string;
}
const currentMoment = (): Moment => ({ tarih: bookingDay(), saat: timeWithSeconds() });

/** `at`: as the user has chosen it. `uretimfisiolustur`: what was lost is booked as produced. */
interface Usage {
  at?: Moment;
  uretimfisiolustur: boolean;
}

/** What was typed and isn't stored yet. */
interface CompletionDraft extends DraftInfo {
  lines: readonly CompletionLine[];
  gone: unknown[];
  usage: Usage;
  serials: readonly SerialEntry[];
}

/** Asks for serials and lots; undefined: not now. */
type AskForSerials = (order: OpenCompletion) => Promise<boolean | undefined>;

/** An order on its way to being completed: what was made and used is saved first, and only that is completed. */
export class OpenCompletion {
  readonly stage = new Observable<'loading' | 'failed' | 'ready'>('loading');
  readonly order = new Observable<Partial<OrderToComplete>>({});
  readonly lines = new Observable<readonly CompletionLine[]>([]);
  readonly usage = new Observable<Usage>({ uretimfisiolustur: false });
  private openedAt = currentMoment();
  /** What has been read of the materials' serials and lots; it outlives its dialog. */
  readonly serials = new Observable<readonly SerialEntry[]>([]);
  readonly isBusy = new Observable(false);
  /** A call is under way: what would be typed now would be lost with its answer. */
  readonly isSending = new Observable(false);
  readonly problem = new Observable('');
  private readonly removedKeys: unknown[] = [];
  private lastId = 0;
  /** Lines differ from what the server has. */
  private hasChangedLines = false;
  /** A call got no answer: what the server has by now must be read before anything is sent again. */
  private mayBeStored = false;
  /** Only the newest reading opens the screen, and none once that is closed. */
  private latestLoad = 0;
  private draft?: Draft<CompletionDraft>;

  constructor(
    readonly orderKind: OrderKind,
    private readonly orderKey: unknown,
    readonly app: AppServices,
    private readonly askForSerials: AskForSerials,
    private readonly close: (completed: true) => void,
  ) {
    for (const cell of [this.lines, this.usage, this.serials]) cell.watch(this.saveDraft);
  }

  /** Leaving now would lose what the user has entered. */
  get hasUnsavedChanges(): boolean {
    return this.hasChangedLines || this.serials.get().length > 0;
  }

  /** When the materials were used. Where nobody has said it, that is on the day on which the order is completed. */
  get usedAt(): Moment {
    if (this.openedAt.tarih !== bookingDay()) this.openedAt = currentMoment();
    return this.usage.get().at ?? this.openedAt;
  }

  private saveDraft = (): void =>
    this.draft?.save(() => {
      if (!this.hasUnsavedChanges) return undefined;
      const [lines, usage, serials] = [this.lines.get(), this.usage.get(), this.serials.get()];
      return { head: { about: this.orderCode, lines, gone: this.removedKeys, usage, serials } };
    });

  /** Goes on with what an earlier visit has left. */
  private async restoreDraft(): Promise<boolean> {
    const kind = `order ${this.orderKind} ${keyText(this.orderKey)}`;
    const left = await offerDrafts<CompletionDraft>(this.app, kind, {});
    this.draft = left && left !== 'left' ? left.draft : Draft.start(kind);
    this.draft.onStorageChange = isKept => showStorageState(this.app, isKept);
    if (!left || left === 'left') return false;
    const { lines, gone, usage, serials } = left.head;
    this.lastId = Math.max(0, ...lines.map(line => line.id));
    this.removedKeys.push(...gone);
    this.usage.set(usage);
    this.serials.set(serials);
    // Some of it may have been on its way.
    this.mayBeStored = true;
    this.setLines(lines);
    return true;
  }

  /** The user has given it up. */
  async deleteDraft(): Promise<void> {
    await this.draft?.delete();
  }
  /** Its screen is no longer drawn. */
  onScreenRemoved(componentId: string): void {
    if (!navigation.isOpen(componentId)) this.latestLoad++;
    if (this.draft) settleDraftOnClose(this.draft, componentId, this.mayBeStored);
  }

  private async call(method: string, args: Values): Promise<CallOutcome> {
    this.isSending.set(true);
    try {
      return await this.app.callServer(method, args);
    } finally {
      this.isSending.set(false);
    }
  }
  private parameter = (name: string) => this.app.userSettings().parameter(name);
  get lineValues(): OrderToCompleteLine[] {
    return this.lines.get().map(line => line.values);
  }
  get orderCode(): string {
    return String(this.order.get()[ORDER_KINDS[this.orderKind].codeField] ?? '');
  }

  /** Custom dimensions that the company uses: their number and name. */
  get dimensions(): [n: Dimension, label: string][] {
    if (!isYes(this.parameter('ure.ure.uretimemri.ozelalan.kullan'))) return [];
    return DIMENSIONS.filter(n => isYes(this.parameter(`scf.sif.özelalan.${n}.kullan`))).map(n => [
      n,
      String(this.parameter(`scf.sif.özelalan.${n}.aciklama`) || `Özel Alan ${n}`),
    ]);
  }

  // ---- reading ------------------------------------------------------------------------------------

  private async fetchOrder(): Promise<OrderToComplete | undefined> {
    const wsName = methods.tamamlamaGetir;
    const outcome = await this.call(wsName, {
      params: { _key: this.orderKey, turu: this.orderKind, wsName },
    });
    const result =
      outcome.state === 'done' ? (outcome.reply.result as OrderToComplete | undefined) : undefined;
    return result?.__kalemler && hasKey(result._key) ? result : undefined;
  }

  private async createLines(stored: readonly OrderToCompleteLine[]): Promise<CompletionLine[]> {
    const lines = await Promise.all(stored.map(line => this.withUnitFactors(line)));
    const works = Map.groupBy(lines, line =>
      this.orderKind === 'ISEMRI' ? this.orderKey : line._key_ure_is_emri,
    );
    const own = await Promise.all(
      [...works].map(async ([work, its]) => findCountedLines(its, (await this.fetchMovements(work)) ?? [])),
    );
    return lines.map(values => {
      const isPlanned = !own.some(some => some.has(values));
      return { id: ++this.lastId, values, read: values, isPlanned };
    });
  }
  private fetchMovements = (work: unknown) => fetchMovementsOf(this.app, work, { silent: true });

  /** False when something newer has come meanwhile. */
  private async showOrder(
    { __kalemler, ...order }: OrderToComplete,
    load = this.latestLoad,
  ): Promise<boolean> {
    const lines = await this.createLines(__kalemler);
    if (load !== this.latestLoad) return false;
    this.order.set(order);
    this.lines.set(lines);
    this.removedKeys.length = 0;
    this.hasChangedLines = false;
    this.mayBeStored = false;
    return true;
  }

  /** Main quantities can't be reckoned without knowing how much a unit is. */
  async withUnitFactors(line: OrderToCompleteLine): Promise<OrderToCompleteLine> {
    const name = '_key_scf_stokkart_birimleri_gercek';
    if (!hasKey(line._key_scf_stokkart) || selectedEntry(line[name])?.[2]) return line;
    const units = await fetchUnitChoices(line._key_scf_stokkart, this.app, line[name]);
    const chosen = selectedEntry(line[name])?.[0] ?? units[0]?.[0];
    return units.length ? { ...line, [name]: withSelectedKey(units, chosen) } : line;
  }

  async load(): Promise<void> {
    const mine = ++this.latestLoad;
    this.stage.set('loading');
    const read = await this.fetchOrder();
    if (mine !== this.latestLoad) return;
    if (!read) return this.stage.set('failed');
    if (!(await this.showOrder(read, mine))) return;
    const isBack = await this.restoreDraft();
    this.stage.set('ready');
    if (isBack || !isYes(this.parameter('ure.ure.uretimemri.gerceklesen.soru'))) return;
    const text = 'Miktarlar Ana Gerçekleşene göre güncellensin mi?';
    if ((await this.app.askUser('Güncelle!', text, ['Evet', 'Hayır'], 'Warning')) === 'Evet')
      this.scaleToProduced();
  }

  // ---- what the user does -------------------------------------------------------------------------

  private setLines(lines: readonly CompletionLine[]): void {
    this.hasChangedLines = true;
    this.lines.set(lines);
  }
  private updateLine(id: number, change: (values: OrderToCompleteLine) => OrderToCompleteLine): void {
    this.setLines(
      this.lines.get().map(line => {
        if (line.id !== id) return line;
        const values = change(line.values);
        const isTyped = values.miktar_gercek !== line.values.miktar_gercek;
        return { ...line, values, isPlanned: line.isPlanned && !isTyped };
      }),
    );
  }

  changeValue = (id: number, field: keyof OrderToCompleteLine, value: unknown): void =>
    this.updateLine(id, values => withChangedValue(values, field, value));
  replaceLine = (id: number, values: OrderToCompleteLine): void => this.updateLine(id, () => values);
  addLine = (values: OrderToCompleteLine): void =>
    this.setLines([...this.lines.get(), { id: ++this.lastId, values }]);

  removeLine(id: number): void {
    const line = this.lines.get().find(one => one.id === id);
    if (!line) return;
    if (hasKey(line.values._key)) this.removedKeys.push(line.values._key);
    this.setLines(this.lines.get().filter(one => one !== line));
  }

  fillFromPlan = (): void =>
    this.setLines(this.lines.get().map(line => ({ ...line, values: fillFromPlan(line.values) })));
  scaleToProduced = (): void => this.setLines(scaleToProduced(this.lines.get()));

  // ---- saving and completing ----------------------------------------------------------------------

  /** One thing at a time, however often it is pressed. */
  private async runAlone(work: () => Promise<unknown>): Promise<void> {
    if (this.isBusy.get()) return;
    this.isBusy.set(true);
    this.problem.set('');
    try {
      await work();
    } finally {
      this.isBusy.set(false);
    }
  }

  save = (): Promise<void> => this.runAlone(() => this.saveQuantities());

  /** `times`: how often the order, as it is afterwards, has what was sent. False: it wasn't done, and the user sees why. */
  private async sendAndVerify(
    method: string,
    kart: Values,
    countStored: (now: OrderToComplete) => number,
  ): Promise<boolean> {
    const result = await sendOnce<PendingRequest>({
      prepare: () => ({}),
      notePending: async () => this.draft?.waitUntilWritten(),
      send: () => this.call(method, { kart }),
      find: async () => {
        const now = await this.fetchOrder();
        return now && { matches: Array(countStored(now)).fill(now) };
      },
      askWhichRecord: async () => undefined,
    });
    this.mayBeStored ||= result.state === 'unknown';
    if (result.state === 'stored') savedChanges.reloadLists();
    else this.problem.set(result.state === 'unknown' ? translate._(NO_ANSWER_TEXT) : failureText(result));
    return result.state === 'stored';
  }

  /**
   * How the order stands before anything is sent: a call without an answer may have done its work, and operators go on
   * recording while this screen is open.
   */
  private async takeOverStoredState(): Promise<'completed' | 'ready' | undefined> {
    const read = await this.fetchOrder();
    if (!read) {
      this.problem.set(translate._(NOT_READ_TEXT));
      return undefined;
    }
    if (this.mayBeStored && String(read.durum) === DONE) {
      // A completed order takes no more changes.
      const text = [translate._(ALREADY_COMPLETED_TEXT), ...read.__kalemler.map(describeLine)].join('\n');
      if (!this.countTimesStoredIn(read)) await this.app.askUser('Uyarı!', text, ['Tamam'], 'Warning');
      return 'completed';
    }
    const stored = read.__kalemler.filter(one => !this.removedKeys.some(key => sameKey(key, one._key)));
    if (this.mayBeStored) this.lines.set(adoptStoredKeys(this.lines.get(), stored));
    this.mayBeStored = false;
    const added = await this.createLines(
      stored.filter(one => !this.lineValues.some(({ _key }) => sameKey(_key, one._key))),
    );
    const { lines, changedByOthers } = mergeStoredLines(this.lines.get(), stored);
    this.lines.set([...lines, ...added]);
    const unseen = [...changedByOthers, ...added.map(line => line.values)];
    if (!unseen.length) return 'ready';
    // What was typed stays: the user has to see what it was typed over.
    this.problem.set([translate._(NEW_QUANTITIES_TEXT), ...unseen.map(describeLine)].join('\n'));
    return undefined;
  }

  /** How often the order, as it was read now, has what stands here. */
  private countTimesStoredIn = ({ __kalemler: now }: OrderToComplete): number =>
    now.some(one => this.removedKeys.some(key => sameKey(key, one._key)))
      ? 0
      : countTimesStored(
          this.lines.get(),
          now,
          this.lineValues.map(line => line._key),
        );

  /** Stores the quantities and takes over what the server made of them: only then have new lines their keys. */
  private async saveQuantities(): Promise<boolean> {
    const state = await this.takeOverStoredState();
    if (state === 'completed') await this.closeAsCompleted();
    if (state !== 'ready') return false;
    const kart = createSaveRecord(this.order.get(), this.orderKind, this.lineValues, this.removedKeys);
    if (!(await this.sendAndVerify('ure_uretim_is_emri_tamamla', kart, this.countTimesStoredIn)))
      return false;
    const { made } = ORDER_KINDS[this.orderKind];
    this.app.showMessage(
      `${this.orderCode} kodlu ${made} gerçekleşen miktarları başarıyla değiştirilmiştir`,
      'Success',
    );
    this.hasChangedLines = false;
    const read = await this.fetchOrder();
    // What the network has doubled must not be completed before somebody has seen it.
    const isTwice = !!read && this.countTimesStoredIn(read) > 1;
    // Nor what somebody else has added, or what was taken away here while nobody knew that it was stored.
    const isMore = !!read && !isTwice && read.__kalemler.length > this.lineValues.length;
    if (read) await this.showOrder(read);
    else {
      // What was sent is what the order had then: whoever records something from now on is noticed by it.
      this.lines.set(this.lines.get().map(line => ({ ...line, read: line.values })));
      this.mayBeStored = true;
      this.problem.set(translate._(NOT_READ_TEXT));
    }
    if (isTwice) await this.app.askUser('Uyarı!', STORED_TWICE_TEXT, ['Tamam'], 'Warning');
    if (isMore) this.problem.set(translate._(MORE_LINES_TEXT));
    return !!read && !isTwice && !isMore;
  }

  /** What is asked before an order is completed. Windows without any glass stay in the books as windows, and as glass. */
  private readonly confirmationRules: readonly ConfirmationRule<readonly CompletionLine[]>[] = [
    lines =>
      lines.map(({ values }) =>
        lineKind(values) === PRODUCT
          ? large(formatRealQuantity(values), values.stokaciklama)
          : toBigOrZero(values.miktar_gercek).gt(0) && describeLine(values),
      ),
    lines =>
      findTooLittleUsed(lines, this.order.get().__kalemlerIsEmri).map(([now, planned]) =>
        warning(`${describeLine(now)} kaydedilecek, üretilene göre ${formatRealQuantity(planned)}`, {
          text: 'Üretilene göre doldur',
          apply: this.scaleToProduced,
        }),
      ),
  ];
  private confirmCompletion(): Promise<boolean> {
    const look = async () => ({
      lines: await collectConfirmationLines(this.confirmationRules, this.lines.get()),
    });
    return new SaveConfirmation(
      () => this.app,
      look,
      () => undefined,
    ).confirm(['Kaydet ve Tamamla', 'Emir böyle tamamlansın mı?'], { onlyWithWarnings: true });
  }

  complete = (): Promise<void> =>
    this.runAlone(async () => {
      if (!(await this.confirmCompletion()) || !(await this.saveQuantities())) return;
      const order = this.order.get();
      const tracked = (this.orderKind === 'ISEMRI' ? this.lineValues : (order.__kalemlerIsEmri ?? [])).some(
        isTracked,
      );
      // Operators go on recording while the numbers are read.
      if (tracked && !((await this.askForSerials(this)) && (await this.takeOverStoredState()) === 'ready'))
        return;
      const serials = tracked
        ? this.serials.get()
        : lotsOfLines(this.lineValues, this.parameter('scf.siparis.lot.rezervasyon.dinamik.en.lot'));
      const { tarih, saat } = this.usedAt;
      const { _key, _key_sis_doviz_raporlama, durum } = createStateChange(order._key, DONE);
      const kart = {
        _key,
        durum,
        kodu: this.orderCode,
        tarih_sarf: tarih,
        saat_sarf: saat,
        'fire.urg': this.usage.get().uretimfisiolustur ? 't' : 'f',
        _key_sis_doviz_raporlama,
        __serilotlar: serials,
        siparis_kalem_lot_guncelle: linesForLotUpdate(this.lineValues),
      };
      const isDone = (now: OrderToComplete) => Number(String(now.durum) === DONE);
      if (await this.sendAndVerify(ORDER_KINDS[this.orderKind].method, kart, isDone))
        await this.closeAsCompleted();
    });

  /** The books price a work order by what its operators have recorded. */
  private async needsRepricing(): Promise<boolean> {
    const moves = await this.fetchMovements(this.orderKey);
    return !moves || differsFromMovements(this.lineValues, moves);
  }

  private async closeAsCompleted(): Promise<void> {
    const { name } = ORDER_KINDS[this.orderKind];
    this.hasChangedLines = false;
    this.serials.set([]);
    this.app.showMessage(`${this.orderCode} kodlu ${name} durumu tamamlandı yapılmıştır`, 'Success');
    if (this.orderKind === 'ISEMRI' && (await this.needsRepricing())) {
      const text = translate._('ure00017') + translate._('ure14000.1');
      const priced =
        (await this.app.askUser('İş Emri', text, ['Tamam', 'Vazgeç'], 'Warning')) === 'Tamam' &&
        (await this.call('ure_is_emri_yeniden_fiyatlandir', { kart: { _key: this.order.get()._key } }));
      if (priced && priced.state !== 'done')
        this.app.showMessage(
          [`${this.orderCode}: ${translate._(NOT_PRICED_TEXT)}`, failureReason(priced)],
          'Error',
        );
    }
    await this.draft?.delete();
    this.close(true);
  }
}
