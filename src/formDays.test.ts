import type { CallOutcome } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { valueName } from '@/framework/form/template';
import { askUserWith, createTestServices } from '@/framework/form/testing';
import type { FormDefinition, Values } from '@/framework/form/types';
import { createDemoCompany, createRandom, Phone, testRandomDays } from '../demo-server/testing.ts';

/**
 * Days at a desk, walked at random: records are entered and changed while answers are late, lost and doubled, and the app is
 * killed. Each is stored once, as it was typed when it was called saved, and nothing that was typed goes without a word.
 * DAYS=500 walks more of them, DAY=7 begins with that one.
 */

// As in a browser, where the network can send a call twice.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));
let mockPhone: Phone;
jest.mock('@/platform/storage', () => ({ storage: mockPhone?.storage() }));
jest.mock('@/framework/drafts/deviceCipher');

/**
 * A kind of record. `texts`: a field that tells its records apart, and one that is changed. `lines`: a tab, and a field
 * of its lines.
 */
interface Records {
  api: string;
  load(): { def: FormDefinition };
  texts: readonly [string, string];
  lines?: readonly [tag: string, text: string];
}
const KINDS = {
  Gts1001: {
    api: 'gts_gorev',
    load: () => require('@/crm/tasks/taskForm').TaskForm,
    texts: ['aciklama', 'note'],
    lines: ['m_notlar', 'konu'],
  },
  Scf2191: {
    api: 'scf_marka',
    load: () => require('@/stock/brands/brandForm').BrandForm,
    texts: ['kod', 'marka'],
  },
  Scf3101: {
    api: 'scf_kasaislemleri',
    load: () => require('@/cash/slips/cashSlipForm').CashSlipForm,
    texts: ['aciklama', 'belgeno'],
  },
} satisfies Record<string, Records>;
type Kind = keyof typeof KINDS;
const recordsOf = ({ kind }: { kind: Kind }): Records => KINDS[kind];

interface Paper {
  tag: string;
  kind: Kind;
  /** Key of the stored record that is changed; none for a new one. */
  key?: unknown;
  open: import('@/framework/form/openForm').OpenForm;
  isClosed: boolean;
  typed: string;
  /** The texts of lines that the user has added; for a stored record, of all lines that must be there. */
  lines: string[];
  /** The user has seen the record open. */
  isSeen: boolean;
  /** The user has read that the record is stored, and that what he typed since is added to it. */
  isFound?: boolean;
}

const wait = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms));

async function walk(seed: number, where: number): Promise<void> {
  const die = createRandom(seed);
  const { chance, pick: one } = die;
  const demo = createDemoCompany('demo', where);
  const chosen = await demo.fetchLoginData();
  const wrong: string[] = [];
  const blame = (text: string) => {
    phone.addToLog(`  !!! ${text}`);
    wrong.push(text);
  };
  /**
   * A change has arrived long after it was given up. It may have replaced a newer one, because the server doesn't know
   * their order.
   */
  let isOvertaken = false;
  const isChange = (method: string) => /_(ekle|guncelle)$/.test(method);
  function callServer(method: string, args: Values, how?: 'lost' | 'late'): CallOutcome {
    if (how === 'lost') demo.addFault({ kind: how, method });
    const outcome = demo.callServer(method, args);
    isOvertaken ||= how === 'late' && method.endsWith('_guncelle');
    if (isChange(method)) phone.addToLog(`  server: ${method} ${outcome.state} ${how ?? ''}`);
    return outcome;
  }
  /** Adds a line to a stored record, as a colleague would. */
  function changeAsColleague(): void {
    const known = archive.filter(of => recordsOf(of).lines);
    if (!known.length) return;
    const of = one(known);
    const { api, lines } = recordsOf(of);
    const text = `C${seed}-${++serial}`;
    const kart = { _key: of.key, [lines![0]]: [{ _key: 0, [lines![1]]: text }] };
    const { state } = demo.callAsColleague(`${api}_guncelle`, { kart }, 'demo');
    phone.addToLog(`  a colleague adds ${text} to ${of.tag}: ${state}`);
    if (state === 'done') of.lines.push(text);
  }
  const phone = new Phone(die, { callServer, isChange, changeAsColleague });
  mockPhone = phone;
  const told: string[] = [];
  /** The user is in a dead spot, where no answer arrives. */
  let isDark = false;

  function launch() {
    const { callServer: call, userSettings, whileRunning, fillField } = phone.launchApp(chosen);
    const { OpenForm } =
      jest.requireActual<typeof import('@/framework/form/openForm')>('@/framework/form/openForm');
    const io: AppServices = {
      ...createTestServices(),
      userSettings,
      async callServer(method, args, options) {
        const outcome = await call(method, args, options?.ms);
        return isDark ? whileRunning({ state: 'unknown' }) : outcome;
      },
      showMessage(text) {
        phone.addToLog(`  ! ${text}`);
        told.push([text].flat().join(' '));
        if (paper && told.at(-1)!.startsWith('Önceki denemeniz')) paper.isFound = true;
      },
      askUser: askUserWith(async (title, question, choices) => {
        told.push(`${title}: ${question}`);
        // The user looks whether the record is stored, and answers accordingly.
        const answer = choices.includes('Tekrar Gönder')
          ? paper && storedOf(paper).length
            ? choices.find(text => text === 'Evet')
            : 'Tekrar Gönder'
          : choices[0];
        phone.addToLog(`  ? ${title}: ${question.replaceAll('\n', ' / ')} [${choices}] -> ${answer}`);
        return whileRunning(answer);
      }),
    };
    return { io, fill: fillField, OpenForm };
  }

  const papers: Paper[] = [];
  const archive: Paper[] = [];
  let paper: Paper | undefined;
  let serial = 0;

  const listed = ({ kind }: Pick<Paper, 'kind'>): Values[] =>
    demo.fetchResult(`${recordsOf({ kind }).api}_listele`, { limit: 1000, params: { __tumdonemler: true } });
  const storedOf = (of: Paper): Values[] => {
    const [name] = recordsOf(of).texts;
    return listed(of).filter(row => String(row[name]) === of.tag);
  };

  /**
   * Waits for the app to find records that the network has doubled, and removes them. Notes a fault if the user wasn't
   * told.
   */
  async function removesTwins(of: Paper): Promise<void> {
    const { length } = phone.log;
    await wait(120_000);
    // If the duplicate is found later, the message names the record.
    const isTold =
      told.some(text => text.includes('birden çok')) ||
      phone.log.some(line => line.includes('birden çok') && line.includes(of.tag));
    // Without an answer to the search the app can't know of the duplicate.
    const isBlind = phone.log.slice(length - 3).some(line => /_(getir|listele) +(?!\d)\S/.test(line));
    if (!isTold && !isBlind) blame(`${of.tag} is stored twice, and nobody says so`);
    for (const { _key } of storedOf(of).slice(1)) demo.callServer(`${recordsOf(of).api}_sil`, { key: _key });
  }

  const linesIn = (of: { kind: Kind }, record: Values): string[] => {
    const [tag, name] = recordsOf(of).lines ?? [''];
    return (record[tag] ?? []).map((line: Values) => String(line[name!]));
  };

  async function end(of: Paper, how: 'saved' | 'given up'): Promise<void> {
    phone.addToLog(`  ${of.tag} ${how}`);
    papers.splice(papers.indexOf(of), 1);
    if (paper === of) paper = undefined;
    if (how !== 'saved') return;
    if (storedOf(of).length > 1) await removesTwins(of);
    const [row] = storedOf(of);
    if (!row) return blame(`${of.tag} is called saved, and isn't stored`);
    const now = demo.fetchResult(`${recordsOf(of).api}_getir`, { key: row._key });
    const text = now[recordsOf(of).texts[1]];
    if (text !== of.typed && !isOvertaken)
      blame(`${of.tag}: ${of.typed} was called saved, ${text} is stored`);
    const known = archive.find(({ tag }) => tag === of.tag);
    if (!known) archive.push({ ...of, key: row._key });
    known?.lines.push(...of.lines);
    const stored = linesIn(of, now);
    for (const line of (known ?? of).lines) {
      const times = stored.filter(one => one === line).length;
      const isTold = () => phone.log.some(one => one.includes('iki kez') && one.includes(line));
      // The user is told a little later of a change that the network has doubled.
      if (times === 2 && !isTold()) await wait(120_000);
      if (times !== 1 && !(times === 2 && isTold()))
        blame(`${of.tag}: line ${line} is stored ${times} times`);
    }
  }

  async function settle({ open }: Paper): Promise<void> {
    await open.form?.waitForRules();
    await wait(300);
  }

  async function begin(kind: Kind, key?: unknown): Promise<void> {
    const left = papers.find(one => one.kind === kind && one.key === key);
    const { load, texts, lines } = recordsOf({ kind });
    const data = key ? { _key: key } : sources[kind];
    const next: Paper = {
      tag:
        archive.find(one => one.key === key)?.tag ?? (key ? left?.tag : undefined) ?? `T${seed}-${++serial}`,
      kind,
      key,
      isClosed: false,
      typed: '',
      lines: [],
      isSeen: false,
      open: undefined as never,
    };
    next.open = new app.OpenForm(load().def, { mod: key ? 'Modify' : 'Copy', data }, app.io, (_, stays) => {
      next.isClosed ||= !stays;
    });
    await next.open.load();
    if (left && told.some(text => text.includes('kayıt yapılmış'))) await end(left, 'saved');
    const { form } = next.open;
    if (!form) return;
    const isBack = told.some(text => text.includes('getirilsin mi'));
    if (isBack && !papers.includes(left!)) blame('what was ended is offered');
    if (left && papers.includes(left) && !isBack && left.isFound && !key) left.key = storedOf(left)[0]?._key;
    else if (left && papers.includes(left)) {
      if (!isBack && left.isSeen) blame(`${left.tag} is gone`);
      papers.splice(papers.indexOf(left), 1);
      if (isBack) {
        if (left.isSeen && form.values[texts[1]] !== left.typed)
          blame(`${left.tag} comes back with ${form.values[texts[1]]} and not ${left.typed}`);
        next.tag = left.tag;
        next.typed = String(form.values[texts[1]] ?? '');
        const back = linesIn(left, { [lines?.[0] ?? '']: lines && form.lines(lines[0]) });
        next.lines = left.lines.filter(line => back.includes(line));
        if (left.isSeen && next.lines.length < left.lines.length)
          blame(`${left.tag} comes back without ${left.lines}`);
      }
    }
    papers.push(next);
    paper = next;
    if (!key) await app.fill(form, texts[0], next.tag);
    await types(next);
  }
  async function types(of: Paper): Promise<void> {
    of.typed = `Y${++serial}`;
    of.isSeen = false;
    const { texts, lines } = recordsOf(of);
    const form = of.open.form!;
    await app.fill(form, texts[1], of.typed);
    if (!lines || chance(0.5)) return;
    const [tag, name] = lines;
    const text = `L${seed}-${++serial}`;
    of.lines.push(text);
    form.lineList(tag).add({ values: { [name]: text }, names: [name] });
    form.markAsChanged(tag);
  }

  const doings: Record<string, (of: Paper) => unknown> = {
    types,
    async saves(of) {
      // The document number is set here: only its field on a screen would fetch one.
      for (const { fieldname } of of.open.form?.missingFields() ?? [])
        of.open.form!.setAsUser(valueName(fieldname), `N${seed}-${++serial}`);
      await of.open.save();
      const problem = of.open.problem.get();
      if (problem) phone.addToLog(`  reads: ${problem}`);
      if (of.isClosed) await end(of, 'saved');
      else if (!problem && !told.length) blame(`${of.tag}: nothing is said of its save`);
    },
    async again(of) {
      if (of.open.stage.get().at !== 'failed') return;
      of.open.retry();
      while (of.open.stage.get().at === 'loading') await wait(100);
    },
    async leaves(of) {
      if (chance(0.6)) return;
      await of.open.leave();
      if (!of.isClosed) return;
      if (told.some(text => text.startsWith('Değişiklik Kaydedilmedi'))) await end(of, 'given up');
      else paper = undefined;
    },
  };
  async function step(name: string, does: () => unknown): Promise<void> {
    if (phone.hasFaults && chance(0.2)) changeAsColleague();
    isDark = phone.hasFaults && chance(0.25);
    phone.addToLog(`${name}${isDark ? ' in a dead spot' : ''}`);
    told.length = 0;
    const isAlive = await phone.runUntil(
      (async () => {
        await does();
        if (paper) await settle(paper);
      })(),
    );
    if (isAlive && paper?.open.form) paper.isSeen = true;
    if (isAlive) return;
    paper = undefined;
    app = launch();
  }

  let app = launch();
  const sources = Object.fromEntries(
    Object.keys(KINDS).map(kind => [kind, listed({ kind: kind as Kind })[0]]),
  ) as Record<Kind, Values>;
  for (let turn = 0; turn < 25; turn++) {
    const known = archive.length && chance(0.5) ? one(archive) : undefined;
    const kind = known?.kind ?? one(Object.keys(KINDS) as Kind[]);
    const name = one(paper && !paper.open.form ? ['again', 'leaves'] : ['saves', ...Object.keys(doings)]);
    if (paper) await step(name, () => doings[name]!(paper!));
    else await step('begins', () => begin(kind, known?.key));
  }
  phone.hasFaults = false;
  void phone.killApp();
  app = launch();
  paper = undefined;
  // In the end the user finishes what he had left open.
  for (let turn = 0; papers.length && turn < 10; turn++) {
    const { kind, key } = papers[0]!;
    await step('evening', () => begin(kind, key));
    if (paper) await step('saves', () => doings.saves!(paper!));
  }
  for (const { tag } of papers) blame(`${tag} can't be saved`);
  if (wrong.length) throw new Error([...phone.log, ...wrong].join('\n'));
}

testRandomDays('each record is stored once, as it was typed', walk, 16, [105, 331, 5059]);
