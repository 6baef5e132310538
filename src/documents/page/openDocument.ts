import { Cell } from '@/core/cell';
import { changes } from '@/core/changes';
import { data } from '@/core/data';
import { today } from '@/core/days';
import { hasKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { showNumber, toBig } from '@/core/numbers';
import { translate } from '@/core/translate';
import { type NotTaken, ScanQueue } from '@/framework/barcode/queue';
import { duringSave, ioOf, refusal, showStop } from '@/framework/form/formRoad';
import { FormModel } from '@/framework/form/model';
import type { Stage } from '@/framework/form/open';
import { type Page, valueName } from '@/framework/form/template';
import type { Sheet, Values } from '@/framework/form/types';
import { DATE_RIGHT } from '@/framework/form/vouchers';
import { inPeriod, outside } from '@/framework/io';
import { Draft } from '@/framework/kept/draft';
import { hasTerminalApp, sales } from '@/framework/payment/sales';
import { warningFor } from '@/framework/payment/takeMoney';
import {
  EditingSession,
  entriesOf,
  type Journal,
  journalOf,
  type LineId,
  type Row,
  type Surplus,
} from '@/framework/session/editingSession';
import { cardOf } from '@/framework/session/lineCard';
import { LiveFields } from '@/framework/session/liveFields';
import { patientCall } from '@/framework/session/patientCall';
import { confirm, steady } from '@/framework/session/road';
import type { Road } from '../documentRoad';
import { documentSession } from '../documentSession';
import { defaultAuthority, type EntryProps, isUnsaved, readEntry, refText } from '../entry';
import { offerWithholding, subtotal } from '../lines/lineSteps';
import {
  aboutDocument,
  differences,
  draftKind,
  isWorthKeeping,
  type KeptMore,
  offerDocument,
  openingFields,
  stampOf,
  type Totals,
  totalsOf,
} from '../save/recovery';
import { type Approval, hasArrived, type SaveScreen, saveDocument } from '../save/save';
import { addPicked, type BatchKind, type ScanOptions, scanCodes } from '../scan/scan';
import { headerChanged, offerReturnLines } from './header';
import { ALIASES, allLockedBut, documentPages, headerLook, merge, type Settings } from './looks';
import { askForTransferredRates } from './rates';
import { transfer } from './transfers';

export interface DocumentProps extends EntryProps {
  componentId: string;
  alertParams?: { alertApproveParams?: Approval; alertCancelParams?: Approval };
}

const APPROVE: Approval = { title: 'Kaydet', subject: 'Kaydetme işlemini onaylıyor musunuz?' };
const CANCEL: Approval = { title: 'Değişiklik Kaydedilmedi', subject: 'sis00250' };
const TURNS = 3;

const settingsNow = (): Settings => ({
  periodStart: data.donem_baslangic_tarihi,
  mainCurrency: data.firmsInfo.anadovizkey ?? data.anadovizkey,
  warehouses: data.subeler.flatMap(branch =>
    branch.depolar.map((depot): [unknown, string] => [depot._key, `${branch.subeadi} + ${depot.depoadi}`]),
  ),
});

/** One opened document on its whole way: session, header form, copy on the device, save and leave. */
export class OpenDocument {
  readonly stage = new Cell<Stage>({ at: 'loading' });
  readonly saving = new Cell(false);
  readonly problem = new Cell('');
  readonly page = new Cell<string | undefined>(undefined);
  /** The line that a scan or a choice touched last. */
  readonly marked = new Cell<LineId | undefined>(undefined);
  readonly session: EditingSession;
  readonly of;
  readonly road: Road;
  readonly settings = settingsNow();
  /** Codes on their way into the document. */
  readonly scans = new ScanQueue<BatchKind>((kind, rows) => this.enter(kind, rows));
  /** Orders that were transferred by their number. */
  readonly taken = new Set<string>();
  /** A promotion was applied: a second one on the same lines would count twice. */
  promoted = false;
  pages: Page[] = [];
  private live?: LiveFields;
  private draft?: Draft<KeptMore>;
  private keeping = false;
  private restoring = false;
  private restoration?: Promise<boolean>;
  /** Codes that count more than once, and are meant to. */
  private readonly plural = new Set<string>();
  private wasEnded = false;
  /** The usual withholding was proposed. */
  private isProposed = false;
  private closed = false;
  /** The date with which a save of it has gone out that wasn't refused. */
  private sent?: string;
  /** Steps that the document began with; what was brought back from the device is the user's own from the start. */
  private begun = -1;

  constructor(
    readonly props: DocumentProps,
    readonly parts: (document: OpenDocument) => Sheet['parts'],
  ) {
    this.session = new EditingSession(
      documentSession,
      inPeriod({ ...outside, call: patientCall }, props.donem_kodu).call,
    );
    const { may, par } = outside.session();
    const text = (key: string) => (par(key) === undefined ? undefined : String(par(key)));
    this.of = readEntry(props, { may, par: text });
    const { title = this.of.kind.title } = props;
    const name = this.of.sub?.name;
    const full = name ? `${translate._(title)} - ${translate._(name)}` : translate._(title);
    const renewed = async (unsaved = false) => {
      const { ended } = this.session.state;
      if (!this.restoring && (ended === 'lost' || (ended && unsaved))) this.restoration = this.restore();
      const goesOn = !this.restoring || (await this.restoration) !== false;
      return goesOn && !this.session.state.ended;
    };
    const io = inPeriod(outside, props.donem_kodu);
    this.road = { of: this.of, session: this.session, io, title: full, renewed };
    this.session.shown.watch(() => this.follow());
    this.session.onSurplus = surplus => void this.tellSurplus(surplus);
    this.session.onLoss = names =>
      void outside.ask(
        'Uyarı!',
        `${translate._('Silinen satırla birlikte sunucu şunu da sildi, yeniden ekleyin:')} ${names.join(', ')}`,
        ['Tamam'],
        'Warning',
      );
    this.scans.scans.watch(() => this.keep());
  }

  get title(): string {
    return this.road.title;
  }
  get form(): FormModel | undefined {
    const stage = this.stage.get();
    return stage.at === 'ready' ? stage.form : undefined;
  }
  get isViewed(): boolean {
    return this.of.mode === 'View';
  }
  get linesLocked(): boolean {
    return this.isViewed || this.of.linesLocked || this.of.pricesOnly;
  }

  // ---- opening ------------------------------------------------------------------------------------

  async load(): Promise<void> {
    this.stage.set({ at: 'loading' });
    const { of, road, props } = this;
    if (of.mode === 'Modify' && props.isAuthView === false) {
      const text = `${translate._('Yetki ya da yetkileriniz yok, ')}${this.title}`;
      await road.io.ask('Yetki Hatası', text, ['Tamam'], 'Information');
      return this.close();
    }
    const [template, opened] = await Promise.all([
      outside.call('sis_dinamik_ekran_getir', {
        screen_name: `scf2201.${of.kind.template}`,
        screen_type: '',
        params: { __belgeturufilter: of.turu },
      }),
      this.session.open(openingFields(of)),
    ]);
    const failed = [template, opened].find(outcome => outcome.state !== 'done');
    if (failed || template.state !== 'done') {
      const reasons = failed?.state === 'refused' ? failed.reasons : [];
      return this.stage.set({ at: 'failed', reasons: reasons.length ? reasons : ['Belge açılamadı.'] });
    }
    this.pages = documentPages(template.reply.result as Page[], of, this.settings);
    this.restoring = true;
    const doc = this.session.document!;
    const day = String(doc.tarih).slice(0, 10);
    const first = { stamp: stampOf(doc), at: day === today() && doc.saat ? `${day} ${doc.saat}` : '' };
    road.opened = first;
    const isFresh = of.mode === 'New' && !of.copy && !of.parameters.aktarType;
    const isStored = !isUnsaved(of);
    const kept =
      !this.isViewed && (isFresh || isStored)
        ? await offerDocument(road, isStored ? first.stamp : undefined)
        : undefined;
    if (kept === 'left') return this.leaveNow();
    if (kept && !(await this.buildUp(kept.head.totals, journalOf(kept.list)))) {
      // What can't be built up again now stays on the device, and is offered the next time.
      kept.draft.release();
      return this.leaveNow();
    }
    if (kept && !isStored) {
      const { at = first.at, sent } = kept.head;
      Object.assign(road, { opened: { ...first, at }, unheard: sent });
    }
    if (!kept && of.mode === 'New') await this.preset();
    if (!this.isViewed) this.draft = kept?.draft ?? Draft.start(draftKind(of));
    if (this.draft) this.draft.onState = isKept => this.tellKeeping(isKept);
    this.restoring = false;
    this.keeping = !this.isViewed;
    this.draw();
    if (!kept) {
      this.begun = this.steps;
      return;
    }
    for (const [kind, entry] of kept.head.waiting) this.scans.add(kind as BatchKind, entry);
    this.keep();
    if (road.unheard) await this.lookWhetherSaved();
  }

  private async lookWhetherSaved(): Promise<void> {
    this.saving.set(true);
    if (await hasArrived(this.road, this.saveScreen(this.form!))) this.leaveNow();
    this.saving.set(false);
  }

  /** What a new document starts with, beside the server's own defaults. */
  private async preset(): Promise<void> {
    const { of, session, road } = this;
    const { parameters } = of;
    const codes = data.ontanimliyetkikodlari;
    const first: [string, unknown][] = [
      ['_key_sis_seviyekodu', defaultAuthority(of, codes)?._key],
      ['_key_sis_seviyekodu_kasafisi', of.cash ? defaultAuthority(of, codes, true)?._key : undefined],
      ['_key_scf_satiselemani', parameters.isSatisElemani && refText(parameters.satisElemaniData)],
      ['_key_scf_kasa', (of.cash || parameters.isSipOntanimliKasa) && data.ontanimli__key_scf_kasakart],
      ['_key_miy_firsat', refText(parameters.potansiyelFirsatData)],
    ];
    for (const [field, key] of first)
      if (hasKey(key) && key && field in session.document!)
        await session.change(field, key, {}, undefined, true);
    const account = parameters.cariData ?? parameters.potansiyelData;
    if (hasKey(refText(account))) await headerChanged(road, '_key_scf_carikart', account, account);
    if (parameters.aktarType && of.row._key) {
      await transfer(road, [refText(of.row)], parameters.fisTur);
      await askForTransferredRates(road);
    }
  }

  private draw(): void {
    const { of, session, road } = this;
    const names = this.pages
      .filter(page => !page.tagname)
      .flatMap(page => page.alanlar.map(field => valueName(field.fieldname)));
    const numbers = this.pages
      .flatMap(page => page.alanlar)
      .filter(field => field.widgettype === 'keyedit')
      .map(field => valueName(field.fieldname));
    const values = (): Values => {
      const doc = session.document ?? ({} as Row);
      const chosen = (name: string) => (Array.isArray(doc[name]) ? doc[name].at(-1) : doc[name]);
      return {
        ...Object.fromEntries(
          names.map(name => [name, (ALIASES.includes(name) ? chosen(name) : doc[name]) ?? null]),
        ),
        aratoplam: subtotal(doc),
      };
    };
    const live = new LiveFields(() => this.form, values);
    this.live = live;
    const sheet: Sheet = {
      code: 'Scf2201',
      lead: ['_key_scf_carikart', 'net'],
      dateRight: DATE_RIGHT,
      look: f => {
        const looks = headerLook(of, live.looked(session.document ?? {}, f), this.settings);
        return of.pricesOnly ? merge(looks, allLockedBut(this.pages, [])) : looks;
      },
      rules: [
        ...live.rules,
        {
          on: names,
          run: (_form, _io, { field, value, row }) =>
            live.send(field, async () => {
              await headerChanged(this.road, field, value, row);
              if (field === '_key_scf_carikart' && hasKey(refText(value))) await this.takeReturns();
            }),
        },
        {
          // A number that a field has drawn for itself.
          on: numbers,
          by: 'form',
          async run(_form, _io, { field, value, by }) {
            if (by !== 'form' || !value || session.document?.[field] === value) return;
            const send = () => session.change(field, value, {}, undefined, true);
            await live.send(field, () => steady(road, send));
          },
        },
        {
          on: 'tab:Alt Toplamlar',
          async run() {
            if (!session.state.saved) await session.refresh();
            live.show();
          },
        },
        {
          on: 'tab:Stopaj',
          run: async () => {
            if (this.isViewed || this.isProposed) return;
            this.isProposed = await offerWithholding(road);
            live.show();
          },
        },
      ],
      parts: this.parts(this),
    };
    const form = new FormModel(
      sheet,
      {
        // The session's values are shown as they are, also those of a new document; only an unsaved one draws numbers.
        mode: this.isViewed ? 'View' : 'Modify',
        copy: isUnsaved(of),
        record: { ...session.document, ...values(), m_kalemler: [], m_altlar: [] },
        row: of.row,
        opener: of.parameters,
        linesLocked: of.linesLocked,
        pages: this.pages,
      },
      outside.session(),
      model => ioOf(outside, model),
    );
    this.stage.set({ at: 'ready', form });
  }

  /** The header follows the session after anything but its own changes. */
  showHeader(): void {
    this.live?.show();
  }

  private async takeReturns(): Promise<void> {
    if (this.of.mode !== 'New') return;
    const rows = await offerReturnLines(this.road);
    if (rows?.length) await this.addRows(rows);
  }

  // ---- lines --------------------------------------------------------------------------------------

  /** Shows a stock just added, where the user has switched that on. */
  showStock?: ScanOptions['showStock'];

  /** Codes of any kind; why not, when they should stay where they were entered. */
  async enter(kind: BatchKind, rows: Row[], line?: LineId): Promise<true | NotTaken> {
    const scanned = await scanCodes(this.road, kind, rows, {
      line,
      showStock: this.showStock,
      byWarehouse: data.isDepoMiktarScreenDefaultEnabled && this.of.may('scf.scf2350'),
    });
    if (scanned.line !== undefined) this.marked.set(scanned.line);
    for (const read of scanned.reads ?? []) this.scans.tell(read);
    if (scanned.missing) {
      const [entry] = rows as [Row];
      const text = String(entry.no ?? `${entry.start} – ${entry.end}`);
      this.scans.bring([{ kind, entry, text, state: 'failed', reason: scanned.missing, partly: true }]);
    }
    return scanned.taken || { reason: scanned.reason, dropped: scanned.dropped };
  }

  async addRows(rows: Row[]): Promise<void> {
    this.marked.set(await addPicked(this.road, rows, this.showStock));
  }

  // ---- while it is open ---------------------------------------------------------------------------

  private follow(): void {
    const { ended } = this.session.state;
    this.keep();
    const isNews = ended === 'lost' && !this.wasEnded;
    this.wasEnded = !!ended;
    if (isNews && !this.restoring && !this.closed && this.form) this.restoration = this.restore();
  }

  /** Keeps the newest state on the device. */
  private keep(): void {
    const { session, scans, road } = this;
    const { document: doc, saved } = session.state;
    if (!this.keeping || this.restoring || saved || !doc) return;
    const { journal } = session;
    const isChanged = isUnsaved(this.of) ? isWorthKeeping(doc) : journal.steps.some(step => !step.quiet);
    if (!isChanged && !scans.scans.get().length) return;
    this.draft?.keep(() => {
      const sent = new Set(journal.steps.flatMap(step => step.fields.barkod_seri_bilgisi ?? []));
      const waiting = scans.scans.get().filter(scan => !sent.has(scan.entry) && !scan.partly);
      const head: KeptMore = {
        totals: totalsOf(doc),
        stamp: road.opened?.stamp,
        at: road.opened?.at,
        sent: this.sent ?? road.unheard,
        about: aboutDocument(doc),
        waiting: waiting.map(({ kind, entry }) => [kind, entry]),
      };
      return { head, list: entriesOf(journal) };
    });
  }

  private tellKeeping(isKept: boolean): void {
    if (isKept) outside.say('Belge yeniden cihazda saklanıyor.', 'Info');
    else
      void outside.ask(
        'Uyarı!',
        'Cihazda yer kalmadı: girdikleriniz saklanamıyor. Uygulama kapanırsa kaybolurlar. Belgeyi kaydedin ya da yer açın.',
        ['Tamam'],
        'Warning',
      );
  }

  /** The server has taken in twice what was sent once. */
  private async tellSurplus({ rows, sent, added, lines }: Surplus): Promise<void> {
    const { session } = this;
    const code = rows.map(row => row.no ?? row.key).join(', ');
    if (this.plural.has(code)) return;
    const names = lines.map(({ line }) => cardOf(line).aciklama ?? '');
    const text =
      `${[...new Set(names)].join(', ')}: ${showNumber(sent)} ${translate._('gönderildi')}, ` +
      `${showNumber(added)} ${translate._('eklendi. Bağlantı kesilince sunucu aynı işlemi iki kez yapabilir.')}`;
    const answer = await outside.ask('Uyarı!', text, ['Düzelt', 'Doğru'], 'Warning');
    if (answer === 'Doğru') this.plural.add(code);
    if (answer !== 'Düzelt') return;
    // Either the lines came twice, or their quantities did.
    if (lines.length === 2 * rows.length)
      for (const { id } of lines.slice(rows.length)) await session.deleteLine(id);
    else
      for (const { id, added: more } of lines) {
        const quantity = toBig(session.lineOf(id)?.miktar);
        if (quantity) await session.changeLine(id, 'miktar', quantity.minus(more.div(2)).toFixed());
      }
  }

  /** The server has dropped the session: the document is built up again in a new one. */
  private async restore(): Promise<boolean> {
    this.restoring = true;
    const before = totalsOf(this.session.document ?? {});
    const goesOn = (await this.buildUp(before)) === 'go on';
    this.restoring = false;
    this.showHeader();
    this.follow();
    return goesOn;
  }

  /** Undefined: the document isn't there. "look": the user wants to see what has changed before going on. */
  private async buildUp(before: Totals, journal?: Journal): Promise<'go on' | 'look' | undefined> {
    const { session, road, of } = this;
    for (let turn = 1; ; turn++) {
      const missing = await session.rebuild(journal);
      if (missing === 'refused') {
        await road.io.ask('Uyarı!', 'Belge yeniden açılamadı.', ['Tamam'], 'Warning');
        return undefined;
      }
      if (missing) {
        const changes = differences(of, missing, before, totalsOf(session.document!), this.titleOf);
        if (!changes.length) {
          road.io.say('Veriler getirildi', 'Default');
          return 'go on';
        }
        const text = `${translate._('Belge yeniden oluşturuldu, ancak öncekinden farklı:')}\n${changes.join('\n')}`;
        const goesOn = await confirm(road.io, 'Uyarı!', text, 'Warning', ['Devam Et', 'Belgeye Bak']);
        return goesOn ? 'go on' : 'look';
      }
      const question = 'Kaydedilmemiş verilerin bir kısmı getirilemedi. Yeniden denensin mi?';
      if (turn % TURNS === 0 && !(await confirm(road.io, 'Uyarı!', question))) return undefined;
    }
  }

  private titleOf = (name: string): string =>
    translate._(
      this.pages.flatMap(page => page.alanlar).find(field => valueName(field.fieldname) === name)?.title ??
        name,
    );

  // ---- save and leave -----------------------------------------------------------------------------

  async save(): Promise<void> {
    const { form } = this;
    if (!form || this.isViewed || this.saving.get()) return;
    await duringSave(outside, this, async () => {
      const refused = refusal(form);
      if (refused) return showStop(outside, this, refused);
      if (!(await this.allScanned())) return;
      if (await saveDocument(this.road, this.saveScreen(form))) this.close();
    });
  }

  /** Codes still on their way belong to the document; those that failed may stay out only if the user says so. */
  private async allScanned(): Promise<boolean> {
    await this.scans.settled();
    const codes = this.scans.failed.map(({ entry }) => entry.no ?? entry.start).join(', ');
    const question = `${translate._('Belgeye eklenemeyen kodlar var:')} ${codes}. ${translate._('Bunlar olmadan kaydedilsin mi?')}`;
    return !codes || confirm(outside, 'Uyarı!', question, 'Warning');
  }

  private saveScreen(form: FormModel): SaveScreen {
    return {
      approval: this.props.alertParams?.alertApproveParams ?? APPROVE,
      missing: () => form.missing().map(field => field.title),
      stopped: text => {
        this.problem.set(text);
        const [first] = form.missing();
        if (!first) return;
        form.demanding.set(true);
        this.page.set(first.page.pagename);
        form.target.set(undefined);
        form.target.set(first.fieldname);
      },
      terminalWantsScenario: () => hasTerminalApp(outside),
      sending: async isOut => {
        this.sent = isOut ? String(this.session.document?.tarih) : undefined;
        this.keep();
        await this.draft?.settled();
      },
      unsure: () => changes.note(),
      stored: async key => {
        this.keeping = false;
        changes.note();
        if (hasKey(key) && this.of.parameters.isCallbackActive)
          navigation.answer(this.props.componentId, { key }, true);
        await sales.settle(this.session.document);
        await this.draft?.forget();
      },
    };
  }

  private get steps(): number {
    return this.session.journal.steps.filter(step => !step.quiet).length;
  }

  /** Leaving now would lose what the user has done. */
  private get isTouched(): boolean {
    return this.steps > this.begun || !!this.form?.isTouched || this.scans.scans.get().length > 0;
  }

  /** Money that was taken for it. */
  warning = async (): Promise<string | undefined> =>
    this.isViewed ? undefined : warningFor(this.session.document);

  async leave(): Promise<void> {
    if (this.saving.get()) return;
    const cancel = this.props.alertParams?.alertCancelParams ?? CANCEL;
    const free = this.isViewed || !this.form || cancel.shouldPopUp === false;
    const money = await this.warning();
    const asks = money ?? (!free && this.isTouched && cancel.subject);
    if (asks && !(await confirm(outside, cancel.title, asks, money ? 'Warning' : 'Info'))) return;
    this.keeping = false;
    if (!free) await this.draft?.forget();
    this.leaveNow();
  }

  private leaveNow(): void {
    for (const { id } of this.scans.scans.get()) this.scans.drop(id);
    if (!this.isViewed)
      void this.session.forget().then(outcome => {
        if (outcome?.state === 'refused') outside.say(outcome.reasons, 'Error');
      });
    this.close();
  }

  /**
   * When all screens were closed at once: who went to the menu has agreed to lose the document. Who lost the login has
   * not, nor has anybody whose screen broke.
   */
  vanish(): void {
    if (!data.session_id) this.draft?.release();
    if (this.closed || !data.session_id || navigation.isOpen(this.props.componentId)) return;
    this.closed = true;
    this.keeping = false;
    void this.draft?.forget();
    if (!this.isViewed) void this.session.forget();
  }

  private close(): void {
    this.closed = true;
    this.keeping = false;
    navigation.pop(this.props.componentId);
  }
}
