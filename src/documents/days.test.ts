import type { CallOutcome } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { askUserWith, createTestServices } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { isSameValue } from '@/framework/sending/compare';
import { detailName } from '@/framework/session/lineInfo';
import { createDemoCompany, createRandom, Phone, testRandomDays } from '../../demo-server/testing.ts';
import type { OpenDocument } from './form/openDocument';

/**
 * Days of a seller, walked at random: what stood on the screen when a document was called saved is what is stored, once, and
 * nothing that was typed goes without a word. A day that goes wrong tells its story. DAYS=500 walks more of them, DAY=7
 * begins with that one.
 */

// As in a browser: only there the network doubles anything.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));
let mockPhone: Phone;
jest.mock('@/platform/storage', () => ({ storage: mockPhone?.storage() }));
jest.mock('@/framework/drafts/deviceCipher');

interface Kind {
  sifType: string;
  sifTur: string;
}
const KINDS: Kind[] = [
  { sifType: 'FAT', sifTur: '3' },
  { sifType: 'SIP', sifTur: '2' },
  { sifType: 'TEK', sifTur: '1' },
  { sifType: 'IRS', sifTur: '3' },
];

const keyOf = (value: any): string => String(value?._key ?? value);
const cardOf = (line: Values): string => keyOf(line._key_kalemturu);
const amount = (value: unknown) => Number(value ?? 0);

/** What a customer would check on a document, by the name of what can be typed: "miktar 1234" is the quantity of that card. */
function seenIn(doc: Values): Map<string, unknown> {
  const seen = new Map<string, unknown>();
  for (const name of [
    '_key_scf_carikart',
    'tarih',
    'aciklama',
    'fisno',
    'surucuad',
    '_key_sis_doviz',
    '_key_sis_depo_source',
    'dovizkuru',
  ])
    seen.set(name, keyOf(doc[name]));
  for (const item of doc.m_altlar) seen.set(`discount ${item.aciklama}`, item.oran);
  for (const line of doc.m_kalemler) {
    const card = cardOf(line);
    const quantity = amount(seen.get(`miktar ${card}`)) + amount(line.miktar);
    for (const name of ['birimfiyati', 'indirim1', '_key_sis_doviz', 'tutari'])
      if (!seen.has(`${name} ${card}`)) seen.set(`${name} ${card}`, keyOf(line[name]));
    seen.set(`miktar ${card}`, quantity);
    for (const one of [...line.m_varyantlar, ...line.m_seriler]) {
      const name = `${detailName(one)} ${card}`;
      seen.set(name, amount(seen.get(name)) + amount(one.miktar));
    }
  }
  return seen;
}

/** A document that the seller has begun, and what he knows of it. */
interface Paper {
  /** Stands in its notes, by which it is found. */
  tag: string;
  kind: Kind;
  open: OpenDocument;
  /** Key of the stored document that he changes; none for a new one. */
  key?: unknown;
  /** Of the one that he copies. */
  source?: unknown;
  /** What he has typed, and all that stood there when he last looked. */
  typed: Map<string, unknown>;
  known: Map<string, unknown>;
  /** What he has agreed to. */
  agreed?: Map<string, unknown>;
  end?: 'saved' | 'given up';
}

const ACCOUNT = '_key_scf_carikart';
const wait = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms));
const OFFER = 'getirilsin mi';
const FOUND = 'belge kaydedilmiş';
const APPROVE = 'Kaydetme işlemini onaylıyor musunuz';
const GIVE_UP = 'Değişiklik Kaydedilmedi';

async function walk(seed: number, where: number): Promise<void> {
  const die = createRandom(seed);
  const { chance, integerBelow, pick: one } = die;
  const demo = createDemoCompany('demo', where);
  const chosen = await demo.fetchLoginData();
  const wrong: string[] = [];
  const blame = (text: string) => {
    phone.addToLog(`  !!! ${text}`);
    wrong.push(text);
  };
  /** What has been stored under each tag, in order. */
  const stored = new Map<string, { key: unknown; seen: Map<string, unknown> }[]>();
  /** By the session that it stood in. */
  const sent = new Map<string, Paper>();

  function callServer(method: string, args: Values, how?: 'lost' | 'late'): CallOutcome {
    if (how === 'lost') demo.addFault({ kind: how, method });
    if (how === 'late' && args.islem_tipi !== 'tsifm_save') return { state: 'unknown' };
    const outcome = demo.callServer(method, args);
    if (outcome.state !== 'done' || args.islem_tipi !== 'tsifm_save') return outcome;
    // As anybody sees it who opens it now.
    const { tag, kind } = sent.get(keyOf(args.tsifm_key))!;
    const { sifType, sifTur } = kind;
    const read: any = demo.callAsColleague('tsifm_getir', { key: outcome.reply.key, sifType, sifTur });
    const now = seenIn(read.reply.result);
    phone.addToLog(`  stored ${tag}`);
    stored.set(tag, [...(stored.get(tag) ?? []), { key: outcome.reply.key, seen: now }]);
    return outcome;
  }
  const isChange = (_: string, args: Values) => args.islem_tipi === 'tsifm_save';
  const phone = new Phone(die, { callServer, isChange, changeAsColleague });
  mockPhone = phone;

  // ---- the app, until it is killed
  function launch() {
    const { callServer: call, userSettings, whileRunning, fillField } = phone.launchApp(chosen);
    const { navigation } = jest.requireActual<typeof import('@/core/navigation')>('@/core/navigation');
    const { OpenDocument } = jest.requireActual<typeof import('./form/openDocument')>('./form/openDocument');
    const { LineEditor } = jest.requireActual<typeof import('@/framework/session/lineEditor')>(
      '@/framework/session/lineEditor',
    );
    const { createLineEditor } =
      jest.requireActual<typeof import('./lines/lineEditor')>('./lines/lineEditor');
    const steps = jest.requireActual<typeof import('./lines/lineChanges')>('./lines/lineChanges');
    const pop = jest.spyOn(navigation, 'pop').mockReturnValue();
    const isClosed = (id: string) => pop.mock.calls.some(([closed]) => closed === id);
    jest.spyOn(navigation, 'isOpen').mockImplementation(id => !isClosed(id));

    const io: AppServices = {
      ...createTestServices({ defaults: { day: '2026-12-15' } }),
      userSettings,
      async callServer(method, args, options = {}) {
        if (args?.islem_tipi === 'tsifm_save') sent.set(keyOf(args.tsifm_key), paper!);
        const outcome = await call(method, args, options.ms);
        const code = outcome.state === 'unknown' ? 0 : Number(outcome.reply.code);
        // So says the road of all calls.
        if (!options.silent && ![200, 202, 401].includes(code))
          io.showMessage('Sunucuya ulaşılamadı.', 'Error');
        return outcome;
      },
      showMessage(text, type = 'Warning') {
        phone.addToLog(`  ! ${text}`);
        if (type === 'Warning' || type === 'Error') told.push([text].flat().join(' '));
      },
      askUser: askUserWith(async (title, question, choices) => {
        const answer = answerTo(title, question, choices);
        phone.addToLog(`  ? ${title}: ${question.replaceAll('\n', ' / ')} [${choices}] -> ${answer}`);
        return whileRunning(answer);
      }),
    };
    return {
      io,
      fill: fillField,
      isClosed,
      OpenDocument,
      OpenItem: LineEditor,
      lineEditor: createLineEditor,
      ...steps,
    };
  }

  // ---- what he sees and answers
  const told: string[] = [];
  function answerTo(title: string, question: string, choices: readonly string[]): string | undefined {
    if (title === 'Rapor ekranına gidilsin mi?') return 'Vazgeç';
    // The rate that was agreed stays.
    if (title === 'Döviz Kuru Değişikliği!') return 'Vazgeç';
    if (question.includes(APPROVE)) paper!.agreed = seenIn(paper!.open.session.document!);
    else told.push(`${title}: ${question}`);
    // What has become of it meanwhile he agrees to as well.
    if (choices[0] === 'Devam Et' && paper?.agreed) paper.agreed = seenIn(paper.open.session.document!);
    // He looks whether it is what he has sent.
    const last = paper && stored.get(paper.tag)?.at(-1)?.seen;
    const isIt =
      last && [...(paper!.agreed ?? [])].every(([name, value]) => isSameValue(last.get(name), value));
    return choices.includes('Tekrar Gönder') && !isIt ? 'Tekrar Gönder' : choices[0];
  }

  /** What he has typed stands there, or he was told that it doesn't. `isBack`: what was on its way into the lines may have been lost with the app. */
  function look(when: string, of: Paper, isBack = false): void {
    const { typed, open, tag } = of;
    const seen = seenIn(open.session.document!);
    for (const [name, value] of typed) {
      const now = seen.get(name);
      const isThere =
        isSameValue(now, value) || (isBack && name.includes(' ') && isSameValue(now, of.known.get(name)));
      if (!isThere && !told.length) blame(`${tag} ${when}: ${name} is ${now} and not ${value}`);
      if (!isSameValue(now, value)) typed.delete(name);
    }
    of.known = seen;
    told.length = 0;
  }

  function judge({ tag, end, key, agreed }: Paper): void {
    const all = stored.get(tag) ?? [];
    const times = new Set(all.map(one => keyOf(one.key))).size;
    if (times !== (end === 'saved' || key ? 1 : 0)) blame(`${tag} is ${end}, and stored ${times} times`);
    const last = all.at(-1);
    if (end !== 'saved' || !last) return;
    // Who does without a number gets the server's, and nobody reads all that a colleague has filled in before he agrees.
    for (const [name, value] of agreed!)
      if (!isSameValue(last.seen.get(name), value) && (value || !['fisno', 'surucuad'].includes(name)))
        blame(`${tag}: ${name} was ${value}, stored is ${last.seen.get(name)}`);
  }
  function end(of: Paper, how: Paper['end']): void {
    of.end = how;
    phone.addToLog(`  ${of.tag} ${how}`);
    papers.splice(papers.indexOf(of), 1);
    if (paper === of) paper = undefined;
    judge(of);
    if (how === 'saved' && !of.key) archive.push({ ...of, key: stored.get(of.tag)?.[0]?.key });
  }

  // ---- what he does
  const account = demo.findRow('scf_carikart', 'carikartkodu', '120.003');
  const cards: Values[] = demo
    .fetchResult('scf_stokkart_listele', { limit: 50 })
    .filter(
      (card: Values) => card.barkodu && !['S', 'L'].includes(card.takip) && !Number(card.ozelliksayisi),
    );
  const [shirt, cheese] = ['OZL-VARYANT', 'OZL-LOT'].map(code =>
    demo.findRow('scf_stokkart', 'stokkartkodu', code),
  ) as [Values, Values];
  const sizes: Values[] = demo.fetchResult('scf_stokkart_getir', { key: shirt._key }).m_varyantlar;
  const currencies = (demo.fetchResult('sis_doviz_listele') as Values[]).slice(0, 3).map(one => one._key);
  const warehouses = (demo.fetchResult('sis_depo_listele') as Values[]).slice(0, 2).map(one => one._key);
  /** All that aren't stored or given up, and the one that is open. */
  const papers: Paper[] = [];
  let paper: Paper | undefined;
  /** New ones that have been stored: he opens them again, and so do others. */
  const archive: Paper[] = [];
  let serial = 0;

  function changeAsColleague(): void {
    if (!archive.length) return;
    const { tag, key, kind } = one(archive);
    const does = demo.logInColleague();
    const opened: any = does('tsifm_getir', { key, sifType: kind.sifType, sifTur: kind.sifTur });
    const tsifm_key = opened.reply.result._key;
    const [veri_key, deger] = one([
      ['surucuad', `Başkası ${++serial}`],
      ['surucutelefon', `0${serial}`],
    ]);
    does('tsifm_degistir', { tsifm_key, veri_key, deger });
    const { state } = does('tsifm_islem', { tsifm_key, islem_tipi: 'tsifm_save', params: '' });
    phone.addToLog(`  a colleague changes ${veri_key} of ${tag}: ${state}`);
  }

  /** He has typed something, and had a moment to look at it. */
  const isBegun = ({ key, typed, known }: Paper) => (key ? typed : known).size > 0;

  /** Codes that aren't in are tried again, and then done without. */
  async function settle({ open }: Paper): Promise<void> {
    for (let turn = 0; turn < 3; turn++) {
      await open.scanQueue.waitUntilSent();
      for (const { id } of open.scanQueue.failedCodes) {
        told.push('code');
        if (turn < 2) open.scanQueue.retry(id);
        else open.scanQueue.remove(id);
      }
    }
    await open.form!.waitForRules();
    // Nobody is quicker, and what is put right takes several calls.
    do await wait(300);
    while (open.session.state.pendingCalls);
  }

  /** Whatever it was made from, one that is stored is told about with the next of its kind. */
  function hears(left?: Paper): void {
    const news = told.find(text => text.includes(FOUND));
    const found = news && (papers.find(one => news.includes(` ${one.tag} `)) ?? left);
    if (found) end(found, 'saved');
  }

  /** A new one, one that is stored, or a copy of such a one. */
  async function begin({ kind, key, source }: Pick<Paper, 'kind' | 'key' | 'source'>): Promise<void> {
    const left = papers.find(one => one.kind === kind && one.key === key && one.source === source);
    const componentId = `document ${++serial}`;
    const tag = archive.find(one => one.key === key)?.tag ?? `B${serial}`;
    const { sifType, sifTur } = kind;
    const stands = key ?? source;
    const how = stands ? { mod: 'Modify', data: { _key: stands }, isDataCopy: !!source } : { mod: 'New' };
    const props = { componentId, ...how, parameters: { sifType, sifTur } };
    const open = new app.OpenDocument(props, () => ({}), app.io, app.io.callServer);
    const next: Paper = { tag, kind, key, source, open, typed: new Map(), known: new Map() };
    paper = next;
    await open.load();
    hears(left);
    if (!open.form) {
      paper = undefined;
      return;
    }
    const isBack = told.some(text => text.includes(OFFER));
    if (isBack && !left) blame('what was begun elsewhere is offered');
    if (left && !left.end) {
      if (!isBack && isBegun(left)) blame(`${left.tag} is gone`);
      if (isBack) {
        paper = Object.assign(left, { open });
        await settle(left);
        const others = told.filter(text => !text.includes(OFFER));
        told.splice(0, told.length, ...others);
        return look('comes back', left, true);
      }
      papers.splice(papers.indexOf(left), 1);
    }
    papers.push(next);
    if (key) return;
    next.typed.set(ACCOUNT, keyOf(account));
    open.form.setAsUser(ACCOUNT, account, account);
    await fill(next, 'aciklama', tag);
    // Its field draws a free one.
    await fill(next, 'fisno', tag);
  }
  /** The app can be killed over half a word: then nobody has typed the whole. */
  async function fill({ open, typed }: Paper, name: string, text: string): Promise<void> {
    typed.delete(name);
    await app.fill(open.form!, name, text);
    typed.set(name, text);
  }
  type Known = Pick<Paper, 'typed' | 'known'>;
  const add = ({ typed, known }: Known, card: unknown, more: unknown, of = 'miktar') => {
    const name = `${of} ${card}`;
    typed.set(name, amount(typed.get(name) ?? known.get(name)) + amount(more));
  };
  const doings: Record<string, (paper: Paper) => unknown> = {
    scans(of) {
      const card = one(cards);
      add(of, card._key, 1);
      of.open.scanQueue.add('multi_barcode', { no: card.barkodu, miktar: '1' });
    },
    async picks(of) {
      const rows = [one(cards), one(cards)].map(
        (card): Values => ({ ...card, selectedMiktar: String(1 + integerBelow(5)) }),
      );
      for (const { _key, selectedMiktar } of rows) add(of, _key, selectedMiktar);
      await of.open.addSelectedRows(rows);
    },
    async entersMany(of) {
      const rows = [one(cards), one(cards), one(cards)].map(({ _key, barkodu }) => {
        const miktar = 1 + integerBelow(3);
        add(of, _key, miktar);
        return { no: barkodu, miktar: String(miktar) };
      });
      for (let turn = 0; turn < 4; turn++)
        if ((await of.open.enterCodes('multi_barcode', rows)) === true) return;
      told.push('codes');
    },
    async changesALine({ open, typed, known, tag }) {
      const { lines, state } = open.session;
      if (!lines.length) return;
      const at = integerBelow(lines.length);
      const card = cardOf(lines[at]!);
      if (lines.filter(line => cardOf(line) === card).length > 1) return;
      const { m_varyantlar, m_seriler } = lines[at]!;
      const list = m_varyantlar.length ? 'm_varyantlar' : 'm_seriler';
      const parts: Values[] = [...m_varyantlar, ...m_seriler];
      const name = parts.length ? detailName(one(parts)) : one(['miktar', 'birimfiyati', 'indirim1']);
      const value = String(1 + integerBelow(50));
      const editor = `${tag} line ${++serial}`;
      const before = new Map(typed);
      typed.set(`${name} ${card}`, value);
      if (parts.length) add({ typed, known }, card, Number(value) - amount(known.get(`${name} ${card}`)));
      const item = app.lineEditor(editor, open, state.lineIds[at]!, {});
      await item.openForEditing();
      if (parts.length) await item.changeDetail({ list, name, value: { miktar: value } });
      else await app.fill(item.form, name, value);
      for (let turn = 0; turn < 3 && !app.isClosed(editor); turn++) await item.saveAndClose();
      if (app.isClosed(editor)) return;
      for (const changed of typed.keys()) typed.set(changed, before.get(changed) ?? known.get(changed));
      await item.leave();
    },
    async picksShirts(of) {
      if (of.open.session.lines.some(line => cardOf(line) === keyOf(shirt))) return;
      const m_varyantlar = sizes.slice(0, 2).map(({ _key }) => ({ _key, miktar: 1 + integerBelow(3) }));
      for (const { miktar } of m_varyantlar) add(of, shirt._key, miktar);
      await of.open.addSelectedRows([{ ...shirt, selectedMiktar: 1, m_varyantlar }]);
    },
    entersALot(of) {
      // The lots of a copy are still to come.
      if (of.source) return;
      const no = one(['PEY-3', 'PEY-4']);
      add(of, cheese._key, 1);
      add(of, cheese._key, 1, no);
      of.open.scanQueue.add('multi_serial', { no, miktar: '1', turu: 'L' });
    },
    async givesADiscount({ open, typed, tag }) {
      const editor = `${tag} discount ${++serial}`;
      const page = { ...open.pages.find(({ tagname }) => tagname === 'm_altlar')!, tagname: undefined };
      const edit = open.session.editFooter();
      const fieldStates = () => ({});
      const item = new app.OpenItem(editor, {
        record: open,
        edit,
        pages: [page],
        isReadOnly: false,
        fieldStates,
      });
      await item.openForEditing();
      await app.fill(item.form, 'aciklama', editor);
      await app.fill(item.form, 'oran', '5');
      for (let turn = 0; turn < 3 && !app.isClosed(editor); turn++) await item.saveAndClose();
      if (app.isClosed(editor)) typed.set(`discount ${editor}`, '5');
      else await item.leave();
    },
    async takesADiscountBack({ open, typed }) {
      const { footers } = open.session;
      if (!footers.length) return;
      const gone = one(footers);
      // The others stay.
      for (const { aciklama, oran } of footers) typed.set(`discount ${aciklama}`, oran);
      typed.delete(`discount ${gone.aciklama}`);
      await app.deleteFooter(open.context, gone);
    },
    async removesALine(of) {
      const { open, typed } = of;
      const { lines, state } = open.session;
      if (!lines.length) return;
      const at = integerBelow(lines.length);
      const line = lines[at]!;
      for (const name of [...typed.keys()])
        if (name.endsWith(cardOf(line)) && !name.startsWith('miktar')) typed.delete(name);
      add(of, cardOf(line), -amount(line.miktar));
      await app.deleteLine(open.context, state.lineIds[at]!);
    },
    async changesTheHeader(of) {
      const { open, typed, known } = of;
      const [name, value] = one([
        ['tarih', '2026-12-14'],
        ['tarih', '2026-12-15'],
        ['surucuad', `Sürücü ${++serial}`],
        ['_key_sis_doviz', one(currencies)],
        ['_key_sis_depo_source', one(warehouses)],
        ['dovizkuru', String(30 + integerBelow(20))],
      ]);
      const doc = open.session.document!;
      const isFree = name! in doc && (name !== 'dovizkuru' || doc._key_sis_doviz.adi !== 'TL');
      if (isSameValue(known.get(name!), value) || !isFree) return;
      if (name === '_key_sis_doviz') typed.delete('dovizkuru');
      if (name === 'tarih') typed.set('dovizkuru', known.get('dovizkuru'));
      if (['surucuad', 'dovizkuru'].includes(name!)) return fill(of, name!, value);
      typed.set(name!, keyOf(value));
      open.form!.setAsUser(name!, value);
    },
    async saves(of) {
      if (of.open.form!.missingFields().length) await fill(of, 'fisno', of.tag);
      await of.open.save();
      if (app.isClosed(of.open.props.componentId)) end(of, 'saved');
    },
    async leaves(of) {
      if (chance(0.7)) return;
      await of.open.leave();
      if (!app.isClosed(of.open.props.componentId)) return;
      if (told.some(text => text.startsWith(GIVE_UP)) || !of.known.size) end(of, 'given up');
      else paper = undefined;
    },
  };

  async function step(name: string, does: () => unknown): Promise<void> {
    phone.addToLog(name);
    told.length = 0;
    const isAlive = await phone.runUntil(
      (async () => {
        await does();
        if (paper) await settle(paper);
      })(),
    );
    if (isAlive && paper) look(name, paper);
    if (isAlive) return;
    // What he has read is told only once.
    hears();
    paper = undefined;
    app = launch();
  }

  let app = launch();
  for (let turn = 0; turn < 20; turn++) {
    const name = paper ? one(Object.keys(doings)) : 'begins';
    const again = archive.length && chance(0.5) ? one(archive) : undefined;
    const what = again
      ? { kind: again.kind, [one(['key', 'key', 'source'])]: again.key }
      : { kind: one(KINDS) };
    await step(name, () => (paper ? doings[name]!(paper) : begin(what)));
  }
  phone.hasFaults = false;
  void phone.killApp();
  app = launch();
  paper = undefined;
  // What was left open is finished.
  for (const one of [...papers]) {
    if (one.end) continue;
    await step('evening', () => begin(one));
    if (paper) await step('scans', () => doings.scans!(paper!));
    if (paper) await step('saves', () => doings.saves!(paper!));
    // There may be less in stock than he has promised.
    if (
      papers
        .find(one => one === paper)
        ?.open.problem.get()
        .match(/yeterli miktar yok|lot numaraları eksik/)
    )
      end(paper!, 'given up');
  }
  for (const { tag } of papers) blame(`${tag} can't be saved`);

  if (wrong.length) throw new Error([...phone.log, ...wrong].join('\n'));
}

testRandomDays('each document is stored once, as it was seen', walk, 16, [132, 525, 2068]);
