import { data } from '@/core/data';
import { parseJson, toJson } from '@/core/json';
import { documentSession } from '@/documents/documentSession';
import type { EditedItems } from '@/framework/session/editedItems';
import { EditingSession, type Row } from '@/framework/session/editingSession';
import { type EditLog, fromDraftEntries, toDraftEntries } from '@/framework/session/editLog';
import { detailName, lineName } from '@/framework/session/lineInfo';
import type { SessionProtocol } from '@/framework/session/sessionProtocol';
import { serviceSession } from '@/service/form/serviceSession';
import { createDemoCompany, createRandom, keepClockRunning } from '../demo-server/testing.ts';

/**
 * A login ends while somebody edits a document: the app rebuilds it in a new session. Whatever was done before, and whichever
 * answer was lost on the way, it has to be the document that stood on the screen. Roads are walked at random; one that fails is
 * printed, and ROAD=123 walks it alone. ROADS=2000 walks more.
 */

// As in a browser, where the network can send a call twice.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));
keepClockRunning();

const demo = createDemoCompany();
beforeAll(() => demo.setLoggedInUser());

/** Returns what the user sees of a document: its lines with details, and the items below them. */
const shown = (doc: Row): string[] => [
  `driver: ${doc.surucuad ?? ''}`,
  ...(doc.m_kalemler ?? doc.m_malzemehizmet)
    .map((line: Row) =>
      [
        lineName(line),
        Number(line.miktar),
        Number(line.birimfiyati).toFixed(2),
        Number(line.indirim1 ?? 0),
        ...[...(line.m_varyantlar ?? []), ...(line.m_seriler ?? [])]
          .filter(one => Number(one.miktar))
          .map(one => `${detailName(one)} ${Number(one.miktar)}`)
          .sort(),
      ].join(' '),
    )
    .sort(),
  ...(doc.m_altlar ?? []).map(
    (item: Row) => `${item.kalemturu} ${item.turu} ${Number(item.oran)} ${item.aciklama}`,
  ),
];

const ONLY_IN_DOCUMENTS = ['editFooter', 'deleteFooter', 'header', 'addShirts'];
const FAULTS = ['cut', 'silent', 'closed'] as const;

async function walk(seed: number, protocol: SessionProtocol): Promise<string[]> {
  const { chance, integerBelow, pick: one } = createRandom(seed);
  const road: string[] = [];
  demo.resetData();
  demo.clearFaults();
  demo.setLoggedInUser();
  const startApp = () => new EditingSession(protocol, async (method, args) => demo.callServer(method, args));
  let session = startApp();
  const isService = protocol === serviceSession;
  const table = isService ? 'shy_servisformu' : 'scf_fatura';
  const numbers = isService ? ['SRV000010', 'SRV000011'] : ['FT000060', 'FT000010', 'FT000020'];
  const stored = chance(0.3) && demo.findRow(table, 'fisno', one(numbers));
  const key = stored ? stored._key : '0';
  await session.open(
    isService ? { shy_key: key } : { key, sifType: 'FAT', sifTur: stored ? stored.turu : '3' },
  );
  if (stored) road.push(`opened ${stored.fisno}`);
  const cards: Row[] = demo
    .fetchResult('scf_stokkart_listele', { limit: 50 })
    .filter((card: Row) => card.barkodu && !['S', 'L'].includes(card.takip) && !Number(card.ozelliksayisi))
    .slice(0, 4);
  if (!stored && !isService)
    await session.changeHeader(
      '_key_scf_carikart',
      demo.findRow('scf_carikart', 'carikartkodu', '120.003')._key,
    );
  const scan = () =>
    session.scanCodes('multi_barcode', [{ no: one(cards).barkodu, miktar: String(1 + integerBelow(3)) }]);
  await scan();
  await scan();
  const shirt = demo.findRow('scf_stokkart', 'stokkartkodu', 'OZL-VARYANT');
  const sizes: Row[] = demo.fetchResult('scf_stokkart_getir', { key: shirt._key }).m_varyantlar;
  const addShirts = () =>
    session.addLines([
      {
        kalem_turu: 'MLZM',
        key: shirt._key,
        m_varyantlar: sizes.slice(0, 2).map(({ _key }) => ({ _key, miktar: 1 + integerBelow(3) })),
      },
    ]);
  const scanLot = () =>
    session.scanCodes('multi_serial', [{ no: one(['PEY-3', 'PEY-4']), miktar: '1', turu: 'L' }]);

  const value = () =>
    one([
      ['miktar', String(1 + integerBelow(9))],
      ['indirim1', String(integerBelow(5) * 5)],
      ['birimfiyati', String(10 + integerBelow(90))],
    ] as const);
  /** The next call does its work, but its answer is lost; or the network sends it twice. */
  const mayFail = (what: string) => {
    // Goods that came in twice are taken out by DoubledCallGuard, which watches the session.
    const kind = chance(0.25) ? one(what.trim() === 'scan' ? FAULTS.slice(0, 2) : FAULTS) : undefined;
    if (kind) demo.addFault({ kind });
    road.push(`${what}${kind ? ` (${kind})` : ''}`);
  };
  const edits: Record<string, () => Promise<unknown>> = {
    scan: async () => {
      mayFail('scan');
      await scan();
    },
    addShirts: async () => {
      mayFail('scan');
      road.push('  (shirts)');
      await addShirts();
    },
    scanLot: async () => {
      mayFail('scan');
      road.push('  (lot)');
      await scanLot();
    },
    editDetail: async () => {
      const found = session.lines.findIndex(line => line.m_varyantlar?.length || line.m_seriler?.length);
      if (found < 0) return;
      const line = session.lines[found]!;
      const list = line.m_varyantlar?.length ? 'm_varyantlar' : 'm_seriler';
      const name = detailName(one(line[list] as Row[]));
      const edit = session.editLine(session.state.lineIds[found]!);
      const miktar = String(1 + integerBelow(9));
      mayFail(`${lineName(line)} ${name} = ${miktar}`);
      await edit.changeDetail({ list, name, value: { miktar } });
      const end = one(['commit', 'undo'] as const);
      mayFail(`  ${end}`);
      await edit[end]();
    },
    deleteLine: async () => {
      const id = one(session.state.lineIds);
      if (id === undefined) return;
      mayFail(`delete ${lineName(session.findLine(id)!)}`);
      await session.deleteLine(id);
    },
    changeLine: async () => {
      const id = one(session.state.lineIds);
      if (id === undefined) return;
      const [name, to] = value();
      mayFail(`${lineName(session.findLine(id)!)}: ${name} = ${to}`);
      await session.changeLine(id, name, to);
    },
    editLine: async () => {
      const id = one(session.state.lineIds);
      if (id === undefined) return;
      const edit = session.editLine(id);
      road.push(`open ${lineName(session.findLine(id)!)}`);
      for (let times = 1 + integerBelow(2); times > 0; times--) {
        const [name, to] = value();
        mayFail(`  ${name} = ${to}`);
        await edit.change(name, to);
      }
      if (chance(0.2)) {
        mayFail('  scan');
        await scan();
      }
      const end = one([
        'commit',
        'commit',
        'undo',
        'undo',
        'delete',
        'commit, then undo',
        'undo, then change',
      ] as const);
      mayFail(`  ${end}`);
      if (end === 'delete') await session.deleteLine(id);
      else await edit[end.startsWith('commit') ? 'commit' : 'undo']();
      if (end === 'commit, then undo') await edit.undo();
      if (end === 'undo, then change') {
        const [name, to] = value();
        road.push(`  ${name} = ${to}`);
        await edit.change(name, to);
        await edit.commit();
      }
    },
    editFooter: async () => {
      const { footers } = session;
      const at = footers.length && chance(0.6) ? integerBelow(footers.length) : undefined;
      const edit = session.editFooter(at === undefined ? undefined : () => at);
      road.push(at === undefined ? 'new discount' : `open discount ${at}`);
      await edit.openOnServer();
      for (const [name, to] of [
        ['oran', String(1 + integerBelow(9))],
        ['aciklama', `i${integerBelow(99)}`],
      ] as const) {
        if (at !== undefined && chance(0.5)) continue;
        mayFail(`  ${name} = ${to}`);
        await edit.change(name, to);
      }
      const end = one(['commit', 'commit', 'undo'] as const);
      mayFail(`  ${end}`);
      await edit[end]();
    },
    deleteFooter: async () => {
      if (!session.footers.length) return;
      const at = integerBelow(session.footers.length);
      mayFail(`delete discount ${at}`);
      await session.deleteFooter(() => at);
    },
    header: async () => {
      const text = `D${integerBelow(99)}`;
      mayFail(`surucuad = ${text}`);
      await session.changeHeader('surucuad', text);
    },
  };

  for (let restart = 1; restart <= 2; restart++) {
    const possible = Object.keys(edits).filter(name => !isService || !ONLY_IN_DOCUMENTS.includes(name));
    for (let turn = 1 + integerBelow(5); turn > 0; turn--) await edits[one(possible)]!();
    demo.clearFaults();
    await session.syncWithServer();
    const before = shown(session.document!);
    let draft: { log: EditLog; edited: EditedItems } | undefined;
    if (chance(0.5)) {
      road.push('--- the app is killed');
      const onDevice = toJson([toDraftEntries(session.editLogWithUnanswered), session.editedItems]);
      const [entries, edited]: any = parseJson(onDevice);
      draft = { log: fromDraftEntries(entries), edited };
      const { openArguments } = session.editLog;
      session = startApp();
      await session.open(openArguments);
    } else {
      road.push('--- new login');
      demo.addFault({ kind: 'lost' });
      await session.rereadRecord();
    }
    let result: Awaited<ReturnType<EditingSession['rebuildInNewSession']>>;
    for (let tries = 0; tries < 3 && !result; tries++)
      result = await session.rebuildInNewSession(draft?.log, draft?.edited);
    const after = shown(session.document!);
    if (JSON.stringify(before) !== JSON.stringify(after))
      return [`road ${seed}, restart ${restart}`, ...road, 'before:', ...before, 'after:', ...after];
  }
  return [];
}

const { ROAD, ROADS = 100 } = process.env;
test.each([
  ['document', documentSession],
  ['service form', serviceSession],
])(
  'a %s is the same after a new login, whatever was done to it',
  async (_, protocol) => {
    const failed: string[][] = [];
    const seeds = ROAD ? [Number(ROAD)] : Array.from({ length: Number(ROADS) }, (_, at) => at + 1);
    for (const seed of seeds) {
      data.reloginNumber++;
      const story = await walk(seed, protocol);
      if (story.length) failed.push(story);
    }
    // The shortest one tells most.
    const [shortest = []] = failed.sort((a, b) => a.length - b.length);
    expect(`${failed.length} of ${seeds.length} failed\n${shortest.join('\n')}`).toBe(
      `0 of ${seeds.length} failed\n`,
    );
  },
  300_000,
);
