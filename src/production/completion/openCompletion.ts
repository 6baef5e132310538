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
import { DIMENSIONS, type Dimension } from '../formula';
import { PRODUCT } from '../movements/kinds';
import { movesOf } from '../movements/read';
import { DONE, stateChange } from '../states';
import { clockTime } from '../time';
import { unitChoices } from '../units';
import {
  adoptKeys,
  caughtUp,
  changed,
  counted,
  fillFromPlan,
  isTracked,
  knownLots,
  lineKind,
  lotUpdates,
  type OrderKind,
  type OrderLine,
  overrules,
  type SerialEntry,
  saveRecord,
  scaleToMade,
  timesStored,
  unused,
} from './lines';

const WORDS = {
  ISEMRI: {
    code: 'isemrikodu',
    name: 'İş emrinin',
    made: 'iş emrinin',
    method: 'ure_is_emri_durum_degistir',
  },
  URETIMEMRI: {
    code: 'uretimemrikodu',
    name: 'Üretim emrinin',
    made: 'üretimin',
    method: 'ure_uretim_emri_durum_degistir',
  },
} as const;

const NOT_READ = 'Emir okunamadı. Bağlantınızı kontrol edip tekrar deneyin.';
const TWICE =
  'Bağlantı kesilince ağ kaydı yeniden göndermiş: eklediğiniz satırlar iki kez var. Fazlasını silin.';
const OTHERS = 'Emirde ekranınızda olmayan satırlar da vardı, şimdi görünüyor. Kontrol edip tekrar deneyin.';
const NEWS = 'Bu arada yeni miktarlar kaydedildi. Miktarları kontrol edip tekrar deneyin.';
const LATE =
  'Emir önceki denemenizle tamamlanmış. Ondan sonra değiştirdikleriniz kaydedilmedi, emirdeki miktarlar:';
const UNPRICED =
  'yeniden fiyatlandırılmamış olabilir. İş emri listesinde "Yeniden Fiyatlandır" ile tekrarlayın.';
const NO_ANSWER =
  'Sunucudan yanıt alınamadı. Girdiğiniz miktarlar duruyor; tekrar denediğinizde önce emrin son durumu okunur.';

const quantityOf = (line: OrderToCompleteLine): string =>
  `${formatNumber(line.miktar_gercek)} ${selectedEntry(line._key_scf_stokkart_birimleri_gercek)?.[1] ?? ''}`.trim();
const quantityText = (line: OrderToCompleteLine): string => `${line.stokaciklama}: ${quantityOf(line)}`;

/** When the materials were used. */
interface Moment {
  tarih: string;
  saat: string;
}
const moment = (): Moment => ({ tarih: bookingDay(), saat: clockTime() });

/** `at`: as the user has chosen it. `uretimfisiolustur`: what was lost is booked as produced. */
interface Usage {
  at?: Moment;
  uretimfisiolustur: boolean;
}

/** What was typed and isn't stored yet. */
interface KeptOrder extends DraftInfo {
  lines: readonly OrderLine[];
  gone: unknown[];
  usage: Usage;
  serials: readonly SerialEntry[];
}

/** Asks for serials and lots; undefined: not now. */
type AskSerials = (order: OpenCompletion) => Promise<boolean | undefined>;

/** An order on its way to being completed: what was made and used is saved first, and only that is completed. */
export class OpenCompletion {
  readonly stage = new Observable<'loading' | 'failed' | 'ready'>('loading');
  readonly order = new Observable<Partial<OrderToComplete>>({});
  readonly lines = new Observable<readonly OrderLine[]>([]);
  readonly usage = new Observable<Usage>({ uretimfisiolustur: false });
  private opened = moment();
  /** What has been read of the materials' serials and lots; it outlives its dialog. */
  readonly serials = new Observable<readonly SerialEntry[]>([]);
  readonly busy = new Observable(false);
  /** A call is under way: what would be typed now would be lost with its answer. */
  readonly sending = new Observable(false);
  readonly problem = new Observable('');
  private readonly gone: unknown[] = [];
  private lastId = 0;
  /** Lines differ from what the server has. */
  private isChanged = false;
  /** A call got no answer: what the server has by now must be read before anything is sent again. */
  private unsure = false;
  /** Only the newest reading opens the screen, and none once that is closed. */
  private newest = 0;
  private draft?: Draft<KeptOrder>;

  constructor(
    readonly turu: OrderKind,
    private readonly key: unknown,
    readonly app: AppServices,
    private readonly askSerials: AskSerials,
    private readonly close: (completed: true) => void,
  ) {
    for (const cell of [this.lines, this.usage, this.serials]) cell.watch(this.keep);
  }

  /** Leaving now would lose what the user has entered. */
  get isTouched(): boolean {
    return this.isChanged || this.serials.get().length > 0;
  }

  /** When the materials were used. Where nobody has said it, that is on the day on which the order is completed. */
  get usedAt(): Moment {
    if (this.opened.tarih !== bookingDay()) this.opened = moment();
    return this.usage.get().at ?? this.opened;
  }

  private keep = (): void =>
    this.draft?.save(() => {
      if (!this.isTouched) return undefined;
      const [lines, usage, serials] = [this.lines.get(), this.usage.get(), this.serials.get()];
      return { head: { about: this.code, lines, gone: this.gone, usage, serials } };
    });

  /** Goes on with what an earlier visit has left. */
  private async bringBack(): Promise<boolean> {
    const kind = `order ${this.turu} ${keyText(this.key)}`;
    const left = await offerDrafts<KeptOrder>(this.app, kind, {});
    this.draft = left && left !== 'left' ? left.draft : Draft.start(kind);
    this.draft.onStorageChange = isKept => showStorageState(this.app, isKept);
    if (!left || left === 'left') return false;
    const { lines, gone, usage, serials } = left.head;
    this.lastId = Math.max(0, ...lines.map(line => line.id));
    this.gone.push(...gone);
    this.usage.set(usage);
    this.serials.set(serials);
    // Some of it may have been on its way.
    this.unsure = true;
    this.setLines(lines);
    return true;
  }

  /** The user has given it up. */
  async forget(): Promise<void> {
    await this.draft?.delete();
  }
  /** Its screen is no longer drawn. */
  vanish(componentId: string): void {
    if (!navigation.isOpen(componentId)) this.newest++;
    if (this.draft) settleDraftOnClose(this.draft, componentId, this.unsure);
  }

  private async call(method: string, args: Values): Promise<CallOutcome> {
    this.sending.set(true);
    try {
      return await this.app.callServer(method, args);
    } finally {
      this.sending.set(false);
    }
  }
  private par = (name: string) => this.app.userSettings().parameter(name);
  get values(): OrderToCompleteLine[] {
    return this.lines.get().map(line => line.values);
  }
  get code(): string {
    return String(this.order.get()[WORDS[this.turu].code] ?? '');
  }

  /** Custom dimensions that the company uses: their number and name. */
  get dimensions(): [n: Dimension, label: string][] {
    if (!isYes(this.par('ure.ure.uretimemri.ozelalan.kullan'))) return [];
    return DIMENSIONS.filter(n => isYes(this.par(`scf.sif.özelalan.${n}.kullan`))).map(n => [
      n,
      String(this.par(`scf.sif.özelalan.${n}.aciklama`) || `Özel Alan ${n}`),
    ]);
  }

  // ---- reading ------------------------------------------------------------------------------------

  private async read(): Promise<OrderToComplete | undefined> {
    const wsName = methods.tamamlamaGetir;
    const outcome = await this.call(wsName, { params: { _key: this.key, turu: this.turu, wsName } });
    const result =
      outcome.state === 'done' ? (outcome.reply.result as OrderToComplete | undefined) : undefined;
    return result?.__kalemler && hasKey(result._key) ? result : undefined;
  }

  private async asRead(stored: readonly OrderToCompleteLine[]): Promise<OrderLine[]> {
    const lines = await Promise.all(stored.map(line => this.withFactors(line)));
    const works = Map.groupBy(lines, line => (this.turu === 'ISEMRI' ? this.key : line._key_ure_is_emri));
    const own = await Promise.all(
      [...works].map(async ([work, its]) => counted(its, (await this.movesOf(work)) ?? [])),
    );
    return lines.map(values => {
      const isPlanned = !own.some(some => some.has(values));
      return { id: ++this.lastId, values, read: values, isPlanned };
    });
  }
  private movesOf = (work: unknown) => movesOf(this.app, work, { silent: true });

  /** False when something newer has come meanwhile. */
  private async show({ __kalemler, ...order }: OrderToComplete, mine = this.newest): Promise<boolean> {
    const lines = await this.asRead(__kalemler);
    if (mine !== this.newest) return false;
    this.order.set(order);
    this.lines.set(lines);
    this.gone.length = 0;
    this.isChanged = false;
    this.unsure = false;
    return true;
  }

  /** Main quantities can't be reckoned without knowing how much a unit is. */
  async withFactors(line: OrderToCompleteLine): Promise<OrderToCompleteLine> {
    const name = '_key_scf_stokkart_birimleri_gercek';
    if (!hasKey(line._key_scf_stokkart) || selectedEntry(line[name])?.[2]) return line;
    const units = await unitChoices(line._key_scf_stokkart, this.app, line[name]);
    const chosen = selectedEntry(line[name])?.[0] ?? units[0]?.[0];
    return units.length ? { ...line, [name]: withSelectedKey(units, chosen) } : line;
  }

  async load(): Promise<void> {
    const mine = ++this.newest;
    this.stage.set('loading');
    const read = await this.read();
    if (mine !== this.newest) return;
    if (!read) return this.stage.set('failed');
    if (!(await this.show(read, mine))) return;
    const isBack = await this.bringBack();
    this.stage.set('ready');
    if (isBack || !isYes(this.par('ure.ure.uretimemri.gerceklesen.soru'))) return;
    const text = 'Miktarlar Ana Gerçekleşene göre güncellensin mi?';
    if ((await this.app.askUser('Güncelle!', text, ['Evet', 'Hayır'], 'Warning')) === 'Evet') this.scale();
  }

  // ---- what the user does -------------------------------------------------------------------------

  private setLines(lines: readonly OrderLine[]): void {
    this.isChanged = true;
    this.lines.set(lines);
  }
  private put(id: number, change: (values: OrderToCompleteLine) => OrderToCompleteLine): void {
    this.setLines(
      this.lines.get().map(line => {
        if (line.id !== id) return line;
        const values = change(line.values);
        const isTyped = values.miktar_gercek !== line.values.miktar_gercek;
        return { ...line, values, isPlanned: line.isPlanned && !isTyped };
      }),
    );
  }

  change = (id: number, field: keyof OrderToCompleteLine, value: unknown): void =>
    this.put(id, values => changed(values, field, value));
  replace = (id: number, values: OrderToCompleteLine): void => this.put(id, () => values);
  add = (values: OrderToCompleteLine): void =>
    this.setLines([...this.lines.get(), { id: ++this.lastId, values }]);

  remove(id: number): void {
    const line = this.lines.get().find(one => one.id === id);
    if (!line) return;
    if (hasKey(line.values._key)) this.gone.push(line.values._key);
    this.setLines(this.lines.get().filter(one => one !== line));
  }

  fill = (): void =>
    this.setLines(this.lines.get().map(line => ({ ...line, values: fillFromPlan(line.values) })));
  scale = (): void => this.setLines(scaleToMade(this.lines.get()));

  // ---- saving and completing ----------------------------------------------------------------------

  /** One thing at a time, however often it is pressed. */
  private async once(work: () => Promise<unknown>): Promise<void> {
    if (this.busy.get()) return;
    this.busy.set(true);
    this.problem.set('');
    try {
      await work();
    } finally {
      this.busy.set(false);
    }
  }

  save = (): Promise<void> => this.once(() => this.store());

  /** `times`: how often the order, as it is afterwards, has what was sent. False: it wasn't done, and the user sees why. */
  private async deliver(
    method: string,
    kart: Values,
    times: (now: OrderToComplete) => number,
  ): Promise<boolean> {
    const fate = await sendOnce<PendingRequest>({
      prepare: () => ({}),
      notePending: async () => this.draft?.waitUntilWritten(),
      send: () => this.call(method, { kart }),
      find: async () => {
        const now = await this.read();
        return now && { matches: Array(times(now)).fill(now) };
      },
      askWhichRecord: async () => undefined,
    });
    this.unsure ||= fate.state === 'unknown';
    if (fate.state === 'stored') savedChanges.reloadLists();
    else this.problem.set(fate.state === 'unknown' ? translate._(NO_ANSWER) : failureText(fate));
    return fate.state === 'stored';
  }

  /**
   * How the order stands before anything is sent: a call without an answer may have done its work, and operators go on
   * recording while this screen is open.
   */
  private async catchUp(): Promise<'completed' | 'ready' | undefined> {
    const read = await this.read();
    if (!read) {
      this.problem.set(translate._(NOT_READ));
      return undefined;
    }
    if (this.unsure && String(read.durum) === DONE) {
      // A completed order takes no more changes.
      const text = [translate._(LATE), ...read.__kalemler.map(quantityText)].join('\n');
      if (!this.timesIn(read)) await this.app.askUser('Uyarı!', text, ['Tamam'], 'Warning');
      return 'completed';
    }
    const stored = read.__kalemler.filter(one => !this.gone.some(key => sameKey(key, one._key)));
    if (this.unsure) this.lines.set(adoptKeys(this.lines.get(), stored));
    this.unsure = false;
    const added = await this.asRead(
      stored.filter(one => !this.values.some(({ _key }) => sameKey(_key, one._key))),
    );
    const { lines, news } = caughtUp(this.lines.get(), stored);
    this.lines.set([...lines, ...added]);
    const unseen = [...news, ...added.map(line => line.values)];
    if (!unseen.length) return 'ready';
    // What was typed stays: the user has to see what it was typed over.
    this.problem.set([translate._(NEWS), ...unseen.map(quantityText)].join('\n'));
    return undefined;
  }

  /** How often the order, as it was read now, has what stands here. */
  private timesIn = ({ __kalemler: now }: OrderToComplete): number =>
    now.some(one => this.gone.some(key => sameKey(key, one._key)))
      ? 0
      : timesStored(
          this.lines.get(),
          now,
          this.values.map(line => line._key),
        );

  /** Stores the quantities and takes over what the server made of them: only then have new lines their keys. */
  private async store(): Promise<boolean> {
    const state = await this.catchUp();
    if (state === 'completed') await this.completed();
    if (state !== 'ready') return false;
    const kart = saveRecord(this.order.get(), this.turu, this.values, this.gone);
    if (!(await this.deliver('ure_uretim_is_emri_tamamla', kart, this.timesIn))) return false;
    const { made } = WORDS[this.turu];
    this.app.showMessage(
      `${this.code} kodlu ${made} gerçekleşen miktarları başarıyla değiştirilmiştir`,
      'Success',
    );
    this.isChanged = false;
    const read = await this.read();
    // What the network has doubled must not be completed before somebody has seen it.
    const isTwice = !!read && this.timesIn(read) > 1;
    // Nor what somebody else has added, or what was taken away here while nobody knew that it was stored.
    const isMore = !!read && !isTwice && read.__kalemler.length > this.values.length;
    if (read) await this.show(read);
    else {
      // What was sent is what the order had then: whoever records something from now on is noticed by it.
      this.lines.set(this.lines.get().map(line => ({ ...line, read: line.values })));
      this.unsure = true;
      this.problem.set(translate._(NOT_READ));
    }
    if (isTwice) await this.app.askUser('Uyarı!', TWICE, ['Tamam'], 'Warning');
    if (isMore) this.problem.set(translate._(OTHERS));
    return !!read && !isTwice && !isMore;
  }

  /** What is asked before an order is completed. Windows without any glass stay in the books as windows, and as glass. */
  private readonly facts: readonly ConfirmationRule<readonly OrderLine[]>[] = [
    lines =>
      lines.map(({ values }) =>
        lineKind(values) === PRODUCT
          ? large(quantityOf(values), values.stokaciklama)
          : toBigOrZero(values.miktar_gercek).gt(0) && quantityText(values),
      ),
    lines =>
      unused(lines, this.order.get().__kalemlerIsEmri).map(([now, planned]) =>
        warning(`${quantityText(now)} kaydedilecek, üretilene göre ${quantityOf(planned)}`, {
          text: 'Üretilene göre doldur',
          apply: this.scale,
        }),
      ),
  ];
  private isAgreed(): Promise<boolean> {
    const look = async () => ({ lines: await collectConfirmationLines(this.facts, this.lines.get()) });
    return new SaveConfirmation(
      () => this.app,
      look,
      () => undefined,
    ).confirm(['Kaydet ve Tamamla', 'Emir böyle tamamlansın mı?'], { onlyWithWarnings: true });
  }

  complete = (): Promise<void> =>
    this.once(async () => {
      if (!(await this.isAgreed()) || !(await this.store())) return;
      const order = this.order.get();
      const tracked = (this.turu === 'ISEMRI' ? this.values : (order.__kalemlerIsEmri ?? [])).some(isTracked);
      // Operators go on recording while the numbers are read.
      if (tracked && !((await this.askSerials(this)) && (await this.catchUp()) === 'ready')) return;
      const serials = tracked
        ? this.serials.get()
        : knownLots(this.values, this.par('scf.siparis.lot.rezervasyon.dinamik.en.lot'));
      const { tarih, saat } = this.usedAt;
      const { _key, _key_sis_doviz_raporlama, durum } = stateChange(order._key, DONE);
      const kart = {
        _key,
        durum,
        kodu: this.code,
        tarih_sarf: tarih,
        saat_sarf: saat,
        'fire.urg': this.usage.get().uretimfisiolustur ? 't' : 'f',
        _key_sis_doviz_raporlama,
        __serilotlar: serials,
        siparis_kalem_lot_guncelle: lotUpdates(this.values),
      };
      const isDone = (now: OrderToComplete) => Number(String(now.durum) === DONE);
      if (await this.deliver(WORDS[this.turu].method, kart, isDone)) await this.completed();
    });

  /** The books price a work order by what its operators have recorded. */
  private async isOverruled(): Promise<boolean> {
    const moves = await this.movesOf(this.key);
    return !moves || overrules(this.values, moves);
  }

  private async completed(): Promise<void> {
    const { name } = WORDS[this.turu];
    this.isChanged = false;
    this.serials.set([]);
    this.app.showMessage(`${this.code} kodlu ${name} durumu tamamlandı yapılmıştır`, 'Success');
    if (this.turu === 'ISEMRI' && (await this.isOverruled())) {
      const text = translate._('ure00017') + translate._('ure14000.1');
      const priced =
        (await this.app.askUser('İş Emri', text, ['Tamam', 'Vazgeç'], 'Warning')) === 'Tamam' &&
        (await this.call('ure_is_emri_yeniden_fiyatlandir', { kart: { _key: this.order.get()._key } }));
      if (priced && priced.state !== 'done')
        this.app.showMessage([`${this.code}: ${translate._(UNPRICED)}`, failureReason(priced)], 'Error');
    }
    await this.draft?.delete();
    this.close(true);
  }
}
