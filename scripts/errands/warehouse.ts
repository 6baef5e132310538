/** Errands for shelf slips, stocktakes and production orders. */
import { keyOf } from '@/core/keys';
import { methods, shelfSlipSources } from '@/core/methods';
import { appServices } from '@/framework/appServices';
import { scanOf } from '@/framework/barcode/testing';
import { OpenForm } from '@/framework/form/openForm';
import type { CompletionScreen } from '@/production/completion/CompletionScreen';
import { OpenCompletion } from '@/production/completion/openCompletion';
import { closeShelfSlip } from '@/shelves/slips/closeShelfSlip';
import { OpenShelfSlip } from '@/shelves/slips/openShelfSlip';
import { OpenStocktake } from '@/warehouse/stocktakes/openStocktake';
import {
  addActions,
  addNote,
  day,
  drawScreen,
  errand,
  fetchResult,
  fetchRow,
  formDefinition,
  goToNextDay,
  loadList,
  type PropsOf,
  type Row,
  setAnswers,
  setScreenAnswers,
  takeOpened,
  wait,
  waitUntil,
} from './app';

// ---- Shelf slips
const SLIPS = ['in', 'out', 'move'];
async function openSlip(kind: number) {
  const [model] = await loadList('Scf7100');
  await addActions(model, model.context)[kind]!.run(undefined, model.context);
  const slip = await drawScreen(
    'Scf7101',
    takeOpened('Scf7101')!,
    OpenShelfSlip,
    OpenShelfSlip.prototype.load,
  );
  await waitUntil(() => slip.model.isReady.get());
  await wait(50);
  return slip.model;
}
async function startSlip(slip: OpenShelfSlip) {
  const problem = await slip.startSlip();
  if (problem) addNote('does not start', problem);
  await wait(50);
}
async function scanCodes(slip: OpenShelfSlip, ...codes: string[]) {
  const work = slip.recorder.get()!;
  for (const code of codes) {
    work.scans.add('barkod', scanOf(code));
    await work.scans.waitUntilSent();
    await wait(30);
  }
  await work.sender.ongoingAdd;
  await wait(100);
  for (const { text, reason } of work.scans.failedCodes) addNote(`does not take ${text}`, reason);
}
const fetchShelfStock = (): Row[] => fetchResult(methods.rafYeriStokMiktar, { limit: 500 });

for (const [kind, name] of SLIPS.entries())
  for (const [when, date] of [
    ['today', () => day()],
    ['five days ago', () => day(-5)],
  ] as const)
    errand(`${when}: shelf slip ${name}`, async () => {
      const slip = await openSlip(kind);
      slip.changeHeader({
        belgeturu: shelfSlipSources.none,
        aciklama: 'Yer',
        ...(when !== 'today' && { tarih: date() }),
      });
      await wait(50);
      await startSlip(slip);
      const shelves: Row[] = fetchResult('scf_rafyeri_listele', { limit: 100 }).filter(
        (one: Row) => String(keyOf(one._key_sis_depo)) === String(slip.header.get()._key_sis_depo),
      );
      const stock = fetchShelfStock().filter(row => shelves.some(({ kod }) => kod === row.kod));
      const cards: Row[] = fetchResult('scf_stokkart_listele', { limit: 100 });
      const card = cards.find(
        one => one.barkodu && one.takip === '-' && stock.some(row => row.stokkartkodu === one.stokkartkodu),
      )!;
      const from = stock.find(row => row.stokkartkodu === card.stokkartkodu)!.kod;
      const to = shelves.find(({ kod }) => kod !== from)!.kod;
      const way = [[to], [from], [from, to]][kind]!;
      await scanCodes(slip, `2 ${card.barkodu}`, ...way, way.at(-1)!);
      await goToNextDay();
      await scanCodes(slip, card.barkodu, ...way, way.at(-1)!);
      addNote('closes', await closeShelfSlip(slip));
    });
for (const [source, into] of [
  ['siparis', 'Fatura'],
  ['siparis', 'İrsaliye'],
  ['irsaliye', 'Fatura'],
] as const)
  errand(`${source} becomes ${into}: shelf slip out`, async () => {
    const slip = await openSlip(1);
    slip.changeHeader({ belgeturu: shelfSlipSources[source === 'siparis' ? 'SIP' : 'IRS'] });
    const row: any =
      source === 'siparis'
        ? fetchRow('scf_siparis', 'fisno', 'SP000028')
        : fetchRow('scf_irsaliye', 'fisno', 'IR000001');
    await slip.addFoundDocument([row]);
    await startSlip(slip);
    const lines: Row[] = fetchResult('scf_rafyeri_fisi_belge_kalemleri_listele', {
      params: { belgeKeys: [row._key] },
    });
    for (const line of lines.filter(one => Number(one.kalanmiktar) > 0)) {
      const shelf = fetchShelfStock().find(one => one.stokkartkodu === line.stokkartkodu)?.kod;
      if (shelf) await scanCodes(slip, `${Number(line.kalanmiktar)} ${line.barkodlar}`, shelf, shelf);
    }
    await goToNextDay();
    setAnswers({ 'Belge Oluştur': into, Yazdır: 'Hayır' });
    setScreenAnswers({ Scf7101CikisFisi: props => saveUnchanged('Scf7101CikisFisi', props) });
    addNote('closes', await closeShelfSlip(slip));
  });
/** Saves a form without a change and returns what it answers. */
async function saveUnchanged(name: string, props: Row) {
  let given: unknown;
  const form = new OpenForm(formDefinition(name)!, props, appServices, answer => {
    given = answer;
  });
  await form.load();
  await form.form!.waitForRules();
  await form.save();
  return given;
}

// ---- Stocktakes
for (const codes of [
  ['1', '2'],
  ['1.5', '3'],
])
  errand(`${codes.join(' and ')} pieces, one corrected: count`, async () => {
    const [model] = await loadList('Scf2350');
    model.context.openRecord('Modify', fetchRow('scf_sayimfisi', 'fisno', 'SY000002'));
    const count = await drawScreen(
      'Scf2361',
      takeOpened('Scf2361')!,
      OpenStocktake,
      OpenStocktake.prototype.load,
    );
    await wait(200);
    const { scans } = count.model;
    const scan = async (kind: string, code: Row) => {
      scans.add(kind, code);
      await scans.waitUntilSent();
      await wait(50);
    };
    for (const [n, miktar] of codes.entries())
      await scan('multi_barcode', {
        no: fetchRow('scf_stokkart', 'stokkartkodu', ['KRT-001', 'KRT-004'][n]).barkodu,
        miktar,
        kareBarkod: '',
      });
    await goToNextDay();
    await scan('multi_serial', { no: '240115', miktar: '2', turu: 'L' });
    const [first] = scans.log.get();
    if (first) scans.correctQuantity(first, '7');
    await scans.waitUntilSent();
    await wait(100);
    addNote(
      'has counted',
      scans.log.get().map(({ name, amount }: Row) => `${name} ${amount}`),
    );
    await count.leave();
  });

// ---- Production orders
for (const [turu, table] of [
  ['ISEMRI', 'ure_is_emri'],
  ['URETIMEMRI', 'ure_uretim_emri'],
] as const)
  for (const how of ['saved', 'completed', 'saved tomorrow', 'dated five days ago'])
    errand(`${how}: ${table}`, async () => {
      const rows: Row[] = fetchResult(`${table}_listele`, { limit: 50 });
      const row =
        rows.find(one => one.isemrikodu === 'IE-003') ?? rows.find(one => String(one.durum) !== '3')!;
      const completion = await drawScreen(
        'Ure3201',
        { title: 'T', turu, _key: row._key } satisfies PropsOf<typeof CompletionScreen>,
        OpenCompletion,
        OpenCompletion.prototype.load,
      );
      const { model } = completion;
      await waitUntil(() => model.stage.get() !== 'loading');
      model.lines.fillFromPlan();
      const line = model.lines.shown.get()[1];
      if (line) model.lines.changeValue(line.id, 'miktar_gercek', '4');
      if (how === 'dated five days ago')
        model.usage.set({ ...model.usage.get(), at: { tarih: day(-5), saat: '08:15' } });
      if (how === 'saved tomorrow') await goToNextDay();
      setAnswers({ 'Seri - Lot': true });
      await (how === 'completed' ? model.complete() : model.save());
      if (!completion.isClosed()) addNote('does not save', model.problem.get());
      await completion.leave();
    });
