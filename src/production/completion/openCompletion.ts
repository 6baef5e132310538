import { bookingDay } from '@/core/fiscalPeriod';
import { isYes } from '@/core/flags';
import { hasKey, keyText } from '@/core/keys';
import { methods } from '@/core/methods';
import { navigation } from '@/core/navigation';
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
import type { Values } from '@/framework/form/types';
import { failureText, type PendingRequest, sendOnce } from '@/framework/sending/sendOnce';
import { fetchMovementsOf } from '@/production/movements/fetchMovements';
import { createStateChange, DONE } from '@/production/orderStates';
import { DIMENSIONS, type Dimension } from '../formula';
import { timeWithSeconds } from '../time';
import {
  type CompletionLine,
  createSaveRecord,
  differsFromMovements,
  isTracked,
  linesForLotUpdate,
  lotsOfLines,
  type OrderKind,
  type SerialEntry,
} from './completionLines';
import { confirmCompletion, describeLine } from './confirmCompletion';
import { EditedLines, type ReadLine } from './editedLines';
import { fetchLineDetails } from './fetchLineDetails';

/** For each kind of order: the field with its code, its name in messages, and the method that changes its state. */
const ORDER_KINDS = {
  ISEMRI: {
    codeField: 'isemrikodu',
    name: 'İş emrinin',
    nameWhenSaved: 'iş emrinin',
    method: 'ure_is_emri_durum_degistir',
  },
  URETIMEMRI: {
    codeField: 'uretimemrikodu',
    name: 'Üretim emrinin',
    nameWhenSaved: 'üretimin',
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

/** When the materials were used. */
interface Moment {
  tarih: string;
  saat: string;
}
const currentMoment = (): Moment => ({ tarih: bookingDay(), saat: timeWithSeconds() });

/**
 * What the user can enter for the whole order. `at`: when the materials were used, if he has chosen it.
 * `uretimfisiolustur`: waste is booked as if it was produced.
 */
interface Usage {
  at?: Moment;
  uretimfisiolustur: boolean;
}

/** What the user has entered and not saved. Devices store it, so its fields keep their names. */
interface CompletionDraft extends DraftInfo {
  lines: readonly CompletionLine[];
  gone: readonly unknown[];
  usage: Usage;
  serials: readonly SerialEntry[];
}

/** Lets the user scan serials and lots. Undefined if he leaves. */
type AskForSerials = (order: OpenCompletion) => Promise<boolean | undefined>;

/**
 * An order on the completion screen. Its quantities are saved first; only a saved order can be completed. Failures are
 * shown in `problem`.
 */
export class OpenCompletion {
  readonly stage = new Observable<'loading' | 'failed' | 'ready'>('loading');
  /** The order without its lines. */
  readonly order = new Observable<Partial<OrderToComplete>>({});
  readonly lines = new EditedLines();
  readonly usage = new Observable<Usage>({ uretimfisiolustur: false });
  /** When the screen was opened: the time at which materials are booked if the user chooses no other. */
  private openedAt = currentMoment();
  /** Serials and lots that were scanned. They stay if the dialog is closed. */
  readonly serials = new Observable<readonly SerialEntry[]>([]);
  /** The order is being saved or completed. Buttons do nothing meanwhile. */
  readonly isBusy = new Observable(false);
  /** A call is under way. The screen is blocked, because its answer would replace what is typed now. */
  readonly isSending = new Observable(false);
  /** Why the last save failed, or what the user has to check. A translated text, "" if all is well. */
  readonly problem = new Observable('');
  /** A call got no answer. The order is read before anything is sent again. */
  private mayBeStored = false;
  /**
   * Number of the latest reading. The answers of earlier ones are ignored, and all of them once the screen is closed.
   */
  private latestLoad = 0;
  private draft?: Draft<CompletionDraft>;

  constructor(
    readonly orderKind: OrderKind,
    private readonly orderKey: unknown,
    readonly app: AppServices,
    private readonly askForSerials: AskForSerials,
    private readonly close: (isCompleted: boolean) => void,
  ) {
    for (const cell of [this.lines.shown, this.usage, this.serials]) cell.watch(this.saveDraft);
  }

  get hasUnsavedChanges(): boolean {
    return this.lines.hasUnsavedChanges || this.serials.get().length > 0;
  }

  /**
   * When the materials were used: as the user has chosen it, else when the order was opened, or now if a new day has
   * begun since.
   */
  get usedAt(): Moment {
    if (this.openedAt.tarih !== bookingDay()) this.openedAt = currentMoment();
    return this.usage.get().at ?? this.openedAt;
  }

  /** Stores unsaved changes on the device, soon and in the background. */
  private saveDraft = (): void =>
    this.draft?.save(() => {
      if (!this.hasUnsavedChanges) return undefined;
      const [lines, usage, serials] = [this.lines.shown.get(), this.usage.get(), this.serials.get()];
      return { head: { about: this.orderCode, lines, gone: this.lines.removedKeys, usage, serials } };
    });

  /**
   * Asks the user whether he wants to go on with what he hasn't saved earlier. Returns true after restoring it; false,
   * without asking if there is nothing, or if he says no, which deletes the draft. 'left' if he closes the question:
   * the draft stays for the next time.
   */
  private async restoreDraft(): Promise<boolean | 'left'> {
    const kind = `order ${this.orderKind} ${keyText(this.orderKey)}`;
    const left = await offerDrafts<CompletionDraft>(this.app, kind, {});
    if (left === 'left') return left;
    this.draft = left?.draft ?? Draft.start(kind);
    this.draft.onStorageChange = isKept => showStorageState(this.app, isKept);
    if (!left) return false;
    const { lines, gone, usage, serials } = left.head;
    this.usage.set(usage);
    this.serials.set(serials);
    // The last save may have been sent just before the app was closed.
    this.mayBeStored = true;
    this.lines.restore(lines, gone);
    return true;
  }

  /** Deletes the draft, because the user has agreed to lose his changes. */
  async deleteDraft(): Promise<void> {
    await this.draft?.delete();
  }
  /** Called when the screen isn't drawn any more. Keeps or deletes the draft, see `settleDraftOnClose`. */
  onScreenRemoved(componentId: string): void {
    if (!navigation.isOpen(componentId)) this.latestLoad++;
    if (this.draft) settleDraftOnClose(this.draft, componentId, this.mayBeStored);
  }

  /** Calls the server once. The screen is blocked until there is an answer. */
  private async call(method: string, args: Values): Promise<CallOutcome> {
    this.isSending.set(true);
    try {
      return await this.app.callServer(method, args);
    } finally {
      this.isSending.set(false);
    }
  }
  private parameter = (name: string) => this.app.userSettings().parameter(name);
  /** Code of the work order or production order; "" until it is loaded. */
  get orderCode(): string {
    return String(this.order.get()[ORDER_KINDS[this.orderKind].codeField] ?? '');
  }

  /**
   * Number and name of each dimension that the company uses in production, such as [1, 'En'] for the width. [] if it
   * uses none.
   */
  get dimensions(): [n: Dimension, label: string][] {
    if (!isYes(this.parameter('ure.ure.uretimemri.ozelalan.kullan'))) return [];
    return DIMENSIONS.filter(n => isYes(this.parameter(`scf.sif.özelalan.${n}.kullan`))).map(n => [
      n,
      String(this.parameter(`scf.sif.özelalan.${n}.aciklama`) || `Özel Alan ${n}`),
    ]);
  }

  // ---- reading ------------------------------------------------------------------------------------

  /** Reads the order from the server, without showing it. Undefined without an answer, of which the user was told. */
  private async fetchOrder(): Promise<OrderToComplete | undefined> {
    const wsName = methods.tamamlamaGetir;
    const outcome = await this.call(wsName, {
      params: { _key: this.orderKey, turu: this.orderKind, wsName },
    });
    const result =
      outcome.state === 'done' ? (outcome.reply.result as OrderToComplete | undefined) : undefined;
    return result?.__kalemler && hasKey(result._key) ? result : undefined;
  }

  private fetchLineDetails = (stored: readonly OrderToCompleteLine[]): Promise<ReadLine[]> =>
    fetchLineDetails(stored, this.orderKind === 'ISEMRI' ? this.orderKey : undefined, this.app);

  /**
   * Shows the order as it was read, in place of the lines on the screen, whose unsaved changes are gone. Returns false,
   * and shows nothing, if a later reading has begun in the meantime or the screen was closed.
   */
  private async showOrder(
    { __kalemler, ...order }: OrderToComplete,
    load = this.latestLoad,
  ): Promise<boolean> {
    const lines = await this.fetchLineDetails(__kalemler);
    if (load !== this.latestLoad) return false;
    this.order.set(order);
    this.lines.replaceAll(lines);
    this.mayBeStored = false;
    return true;
  }

  /**
   * Reads the order and shows it. If there is a draft of unsaved changes, asks whether to restore it, and closes the
   * screen if the user leaves that question. Without a draft asks whether the materials shall follow from what was
   * made, if the company wants that. Without an answer of the server the screen offers another try.
   */
  async load(): Promise<void> {
    const mine = ++this.latestLoad;
    this.stage.set('loading');
    const read = await this.fetchOrder();
    if (mine !== this.latestLoad) return;
    if (!read) return this.stage.set('failed');
    if (!(await this.showOrder(read, mine))) return;
    const isRestored = await this.restoreDraft();
    if (isRestored === 'left') return this.close(false);
    this.stage.set('ready');
    if (isRestored || !isYes(this.parameter('ure.ure.uretimemri.gerceklesen.soru'))) return;
    const text = 'Miktarlar Ana Gerçekleşene göre güncellensin mi?';
    if ((await this.app.askUser('Güncelle!', text, ['Evet', 'Hayır'], 'Warning')) === 'Evet')
      this.lines.scaleToProduced();
  }

  // ---- saving and completing ----------------------------------------------------------------------

  /**
   * Empties `problem`, runs this work and waits for it, with the buttons locked (`isBusy`). Does nothing if other work
   * is still under way, because a button can be pressed twice.
   */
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

  /** Saves the quantities and doesn't complete the order. Tells the user whether it worked. */
  save = (): Promise<void> => this.runAlone(() => this.saveQuantities());

  /**
   * Sends a change once. If there is no answer, reads the order to see whether it was stored all the same. Returns true
   * if it is stored, and lists read their rows again. Else returns false after showing why, or that nobody knows, in
   * `problem`. `countStored`: returns how often an order that was read has the change, 0 if it hasn't.
   */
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
   * Reads the order before something is sent, and takes over what others have changed. 'ready': go on. 'completed': an
   * earlier try of this user has completed the order. Undefined after showing why he has to check it first: others have
   * saved new quantities, which are listed, or there is no answer.
   */
  private async takeOverStoredState(): Promise<'completed' | 'ready' | undefined> {
    const read = await this.fetchOrder();
    if (!read) {
      this.problem.set(translate._(NOT_READ_TEXT));
      return undefined;
    }
    if (this.mayBeStored && String(read.durum) === DONE) {
      // A completed order can't be changed any more, so the user is told what wasn't saved.
      const text = [translate._(ALREADY_COMPLETED_TEXT), ...read.__kalemler.map(describeLine)].join('\n');
      if (!this.lines.countTimesStoredIn(read)) await this.app.askUser('Uyarı!', text, ['Tamam'], 'Warning');
      return 'completed';
    }
    if (this.mayBeStored) this.lines.adoptStoredKeys(read);
    this.mayBeStored = false;
    const unseen = this.lines.merge(read, await this.fetchLineDetails(this.lines.findLinesOfOthers(read)));
    if (!unseen.length) return 'ready';
    // Typed quantities stay, but the user has to see the new ones before he saves.
    this.problem.set([translate._(NEW_QUANTITIES_TEXT), ...unseen.map(describeLine)].join('\n'));
    return undefined;
  }

  /**
   * Saves the quantities, tells the user so, and reads the order again. Saves nothing if others have changed quantities
   * since he saw them: he has to check those first. Returns true if the order can be completed now. False after telling
   * him why not: not saved, new lines stored twice, or lines of others that he hasn't seen.
   */
  private async saveQuantities(): Promise<boolean> {
    const state = await this.takeOverStoredState();
    if (state === 'completed') await this.closeAsCompleted();
    if (state !== 'ready') return false;
    const { lines } = this;
    const kart = createSaveRecord(this.order.get(), this.orderKind, lines.values, lines.removedKeys);
    if (!(await this.sendAndVerify('ure_uretim_is_emri_tamamla', kart, lines.countTimesStoredIn)))
      return false;
    const { nameWhenSaved } = ORDER_KINDS[this.orderKind];
    this.app.showMessage(
      `${this.orderCode} kodlu ${nameWhenSaved} gerçekleşen miktarları başarıyla değiştirilmiştir`,
      'Success',
    );
    lines.markAsSaved();
    const read = await this.fetchOrder();
    // Lines that are there twice, because the network has repeated the call, must be removed before the order is
    // completed.
    const isTwice = !!read && lines.countTimesStoredIn(read) > 1;
    // Lines that somebody else has added have to be looked at, too.
    const isMore = !!read && !isTwice && read.__kalemler.length > lines.values.length;
    if (read) await this.showOrder(read);
    else {
      this.mayBeStored = true;
      this.problem.set(translate._(NOT_READ_TEXT));
    }
    if (isTwice) await this.app.askUser('Uyarı!', STORED_TWICE_TEXT, ['Tamam'], 'Warning');
    if (isMore) this.problem.set(translate._(MORE_LINES_TEXT));
    return !!read && !isTwice && !isMore;
  }

  /**
   * Saves the quantities, lets the user scan serials and lots if products have any, completes the order on the server
   * and closes the screen. Asks before only if less was used than planned. If he leaves a step or something fails, he
   * is told why and the order stays open; quantities that were saved by then stay saved.
   */
  complete = (): Promise<void> =>
    this.runAlone(async () => {
      if (
        !(await confirmCompletion(this.app, this.lines, this.order.get().__kalemlerIsEmri)) ||
        !(await this.saveQuantities())
      )
        return;
      const order = this.order.get();
      const tracked = (this.orderKind === 'ISEMRI' ? this.lines.values : (order.__kalemlerIsEmri ?? [])).some(
        isTracked,
      );
      // Operators may have recorded something while the user was scanning.
      if (tracked && !((await this.askForSerials(this)) && (await this.takeOverStoredState()) === 'ready'))
        return;
      const serials = tracked
        ? this.serials.get()
        : lotsOfLines(this.lines.values, this.parameter('scf.siparis.lot.rezervasyon.dinamik.en.lot'));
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
        siparis_kalem_lot_guncelle: linesForLotUpdate(this.lines.values),
      };
      const isDone = (now: OrderToComplete) => Number(String(now.durum) === DONE);
      if (await this.sendAndVerify(ORDER_KINDS[this.orderKind].method, kart, isDone))
        await this.closeAsCompleted();
    });

  /** True if the quantities are others than operators have recorded, or that can't be read. */
  private async needsRepricing(): Promise<boolean> {
    const moves = await fetchMovementsOf(this.app, this.orderKey, { silent: true });
    return !moves || differsFromMovements(this.lines.values, moves);
  }

  /**
   * Ends the screen after the server has completed the order: tells the user so, deletes the draft and closes it. If a
   * work order's quantities aren't those that operators have recorded, first asks whether to compute its costs again;
   * the screen closes whatever comes of that.
   */
  private async closeAsCompleted(): Promise<void> {
    const { name } = ORDER_KINDS[this.orderKind];
    this.lines.markAsSaved();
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
