/*
 * Runs the product form and its line forms against a demo server in the same process. openCard
 * opens a card with test services; its line function queues what the user does, and each line form
 * takes the next piece of work when it opens. Saving returns the card as it was sent, while
 * `stored` reads back what the server has kept. All tests share one server, so a card changed by
 * one test stays changed for those after it, and new cards need codes of their own.
 */
import { parseJson } from '@/core/json';
import type { CallOutcome } from '@/core/webservice';
import type { FormModel } from '@/framework/form/formModel';
import { editLine } from '@/framework/form/formSteps';
import type { FormOpenProps } from '@/framework/form/openedRecord';
import { OpenForm } from '@/framework/form/openForm';
import { OpenLine } from '@/framework/form/openLine';
import { createTestServices } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { createErp } from '../../../demo-server/erp.ts';
import { writeJson } from '../../../demo-server/json.ts';
import * as card from './productForm';

const demo = createErp();
const session_id = demo.answerCall('login', { username: 'demo', password: 'demo' }).msg;
/**
 * The reply is written as JSON and parsed again, so that the forms get values as they would arrive
 * over a connection, and no objects shared with the server. The arguments come last and can
 * replace the session, company or period.
 */
const call = (method: string, args: Values): any =>
  parseJson(writeJson(demo.answerCall(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args })));
/**
 * Returns the card's row in the list, or undefined for an unknown code, with which `stored` would
 * fail.
 */
const stock = (code: string) =>
  call('scf_stokkart_listele', { filters: [{ field: 'stokkartkodu', operator: '=', value: code }] })
    .result[0];
const stored = (code: string) => call('scf_stokkart_getir', { key: stock(code)._key }).result;

/** What the user does in a line form: true accepts it. */
type Work = (form: FormModel, world: ReturnType<typeof createTestServices>) => Promise<boolean>;

async function openCard(props: FormOpenProps, answers = {}) {
  // Work that waits for a line form to open, taken in order. A unit takes the first, and a barcode
  // opened inside it the next.
  const works: Work[] = [];
  // Only exports with a `line` become screens here. They are found through the product form's
  // module, which exports the line forms again; the product form itself is opened directly below.
  const world = createTestServices({
    answers,
    server(method, args): CallOutcome {
      const reply = call(method, args);
      // Any code but 200 is a refusal, with the server's message as the only reason.
      return Number(reply.code) === 200
        ? { state: 'done', reply }
        : { state: 'refused', reply, reasons: [String(reply.msg)] };
    },
    parameters: {
      'scf.stok.kdvdurum': 'D',
      'scf.stok.barkod.eanonnumara': '20',
      'scf.stok.barkod.ondalik': 3,
    },
    screens: Object.fromEntries(
      Object.values(card).flatMap(screen =>
        'line' in screen
          ? [
              [
                screen.line.code,
                (opening: any) =>
                  new Promise(resolve => {
                    const open = new OpenLine(screen.line, opening, world, resolve);
                    // There has to be one piece of work for each line form that opens, inner ones
                    // included.
                    const work = works.shift()!;
                    const after = async () => {
                      // A promise settles only once, so the resolve below has no effect if saving
                      // has already delivered the line. If a check refuses the line, that resolve
                      // ends the opening, and the test doesn't hang.
                      if (await work(open.form, world)) await open.saveAndClose();
                      resolve(undefined); // Left, also where it wasn't accepted.
                    };
                    void after();
                  }),
              ],
            ]
          : [],
      ),
    ),
  });
  const close = jest.fn();
  const open = new OpenForm(card.ProductForm.def, props, world, close);
  await open.load();
  const form = open.form!;
  return {
    form,
    world,
    open,
    close,
    /** Opens a line, or a new one, and works in it; inner lines take the next works. */
    async line(tag: string, index: number | undefined, ...todo: Work[]) {
      // Queued before the line opens, because its screen takes the work at once.
      works.push(...todo);
      // Lines are addressed by id, not by position. Without an id, editLine starts a new line.
      const id = index === undefined ? undefined : form.lineList(tag).list[index]!.id;
      await editLine(world, form, tag, id);
    },
    async save(): Promise<Values> {
      await open.save();
      expect(open.problem.get()).toBe('');
      // The last call that carried a card: this is the body sent, not the state on the server.
      return world.calls.findLast(one => 'kart' in one.args)?.args.kart;
    },
  };
}

const fill =
  (values: Values, accepts = true): Work =>
  async form => {
    // Set as if the user had typed it. This doesn't wait for the rules; work that depends on their
    // result has to call waitForRules itself.
    for (const [name, value] of Object.entries(values)) form.setAsUser(name, value);
    return accepts;
  };
/** In a unit: one more barcode. */
const addBarcode =
  (accepts = true): Work =>
  async (form, world) => {
    // Waits until the inner barcode form is closed, which takes the next work in the queue.
    // `accepts` is about the unit around it, not about the barcode.
    await editLine(world, form, 'm_barkodlar');
    return accepts;
  };
const codes = (unit: Values) => (unit.m_barkodlar ?? []).map((one: Values) => one.barkod);

const kilo = { _key_sis_stok_birim_listesi: { _key: 5, birimadi: 'Kilogram' } };

test('a new card has its main unit, and each unit its own barcodes, however often it is opened', async () => {
  const { line, save, form } = await openCard({ mod: 'New', parameters: { _barkodNo: 'N1' } });
  form.setAsUser('stokkartkodu', 'T.1');
  form.setAsUser('aciklama', 'Deneme');
  await line('m_birimler', 0, addBarcode(), fill({ barkod: 'N2' }));
  await line('m_birimler', 0, addBarcode(), fill({ barkod: 'N3' }));
  await line('m_birimler', undefined, addBarcode(), fill({ barkod: 'N4' }));
  expect(form.lines('m_birimler')).toHaveLength(1); // It has to say which unit it is.
  await line(
    'm_birimler',
    undefined,
    async (unit, world) => {
      await fill(kilo)(unit, world);
      return addBarcode()(unit, world);
    },
    fill({ barkod: 'N5', turu: 'M' }),
  );
  const { m_birimler, m_silinecek_birimler } = await save();
  // N1 comes from the screen parameter through the initial main unit. N4 is gone together with the
  // unit that was refused. N5 is of the kind M, so its decimals are the company's parameter 3, as
  // text.
  expect(m_birimler.map(codes)).toEqual([['N1', 'N2', 'N3'], ['N5']]);
  expect(m_birimler).toMatchObject([
    { _key: 0, anabirim: '1', kdvdurumu7: 'D', _key_sis_doviz7: 1 },
    { _key: 0, anabirim: '0', kdvdurumu7: 'D', _key_sis_doviz7: 1, m_barkodlar: [{ ondalik: '3' }] },
  ]);
  expect(m_silinecek_birimler).toBeUndefined();
  expect(stored('T.1').m_birimler[0]._key_sis_stok_birim_listesi.birimadi).toBe('Adet');
});

test('a price that was emptied is asked for, and 0 is one', async () => {
  const { line, save, world } = await openCard({ mod: 'Modify', data: stock('KRT-002') });
  // The whole line is refused because of fiyat1, so the valid 0 in fiyat2 isn't taken over either.
  await line('m_birimler', 0, fill({ fiyat1: null, fiyat2: '0' }));
  expect(world.messages).toEqual(['Fiyat 1 alanlarını doldurunuz!']);
  await line('m_birimler', 0, fill({ fiyat1: '0' }));
  expect((await save()).m_birimler).toMatchObject([{ fiyat1: '0' }]);
});

// The name is the answer given to the question about the conflict; the last two values are the
// price and currency that must be stored. Each run uses its own card, since the first one changes
// its price.
test.each([
  ['Benimki Kalsın', 'KRT-002', 120, 'TL'],
  ['Sunucudaki Kalsın', 'KRT-003', 5, 'USD'],
])(
  'of a price in lira and one in dollars, entered by two people, one counts: %s',
  async (whose, code, ...price) => {
    const { line, save, world } = await openCard(
      { mod: 'Modify', data: stock(code) },
      { 'Bu Arada Değişmiş': whose },
    );
    const { _key, m_birimler } = stored(code);
    await line('m_birimler', 0, fill({ fiyat1: '120' }));
    const dollar = call('sis_doviz_listele', {}).result.find((one: Values) => one.adi === 'USD');
    const theirs = { _key: m_birimler[0]._key, fiyat1: '5', _key_sis_doviz1: dollar._key };
    // Goes straight to the server, past the form's services, as a second person would. The card is
    // already open by then, so the form still holds the old price.
    call('scf_stokkart_guncelle', { kart: { _key, m_birimler: [theirs] } });
    await save();
    // Price and currency differ, but they are one conflict and cause one question.
    expect(world.questionTitles.filter(title => title === 'Bu Arada Değişmiş')).toHaveLength(1);
    const [{ fiyat1, _key_sis_doviz1: currency }] = stored(code).m_birimler;
    // Both have to come from the same person: 120 TL or 5 USD, but never 120 USD.
    expect([Number(fiyat1), currency.adi]).toEqual(price);
  },
);

test('a copied card has its main unit, although nobody has opened its units', async () => {
  const { save, form } = await openCard({ mod: 'Copy', data: stock('KRT-001') });
  form.setAsUser('stokkartkodu', 'T.3');
  await save();
  // Compares only the main unit's mark and the first price, since keys and barcodes differ in a
  // copy.
  const told = ({ m_birimler }: Values) => m_birimler.map((unit: Values) => [unit.anabirim, unit.fiyat1]);
  expect(told(stored('T.3'))).toEqual(told(stored('KRT-001')));
});

test('a copy leaves the barcodes with their card, and takes a new one along', async () => {
  const { line, save, form } = await openCard({ mod: 'Copy', data: stock('OZL-EK') });
  form.setAsUser('stokkartkodu', 'T.2');
  await line('m_birimler', 0, addBarcode(), fill({ barkod: 'K1' }));
  // The 1 is the id of a line, not its position.
  form.lineList('m_alternatifler').remove(1);
  const { m_birimler, m_silinecek_alternatifler, m_tedarikciler } = await save();
  expect(m_birimler.map(codes)).toEqual([['K1']]);
  expect(m_birimler[0]).toMatchObject({ _key: 0, anabirim: '1' });
  // A line removed from a copy leaves nothing to delete, because it was never stored for the new
  // card. The copied supplier has key 0, like a new line.
  expect([m_silinecek_alternatifler, m_tedarikciler[0]._key]).toEqual([[], 0]);
  expect(stored('OZL-EK').m_alternatifler).toHaveLength(1);
});

// Only the RANDOM button looks at the barcode's kind: M asks for MIKTARLI, others for RANDOM, both
// with the prefix 20 from the parameters above. KG is sent as it is, without a prefix.
test.each([
  ['S', 'press:RANDOM', { turu: 'RANDOM', onnumara: '20' }],
  ['M', 'press:RANDOM', { turu: 'MIKTARLI', onnumara: '20' }],
  ['M', 'press:KG', { turu: 'KG', onnumara: '' }],
])('a barcode of the kind %s made by the server: %s', async (turu, press, params) => {
  const { line, world, form } = await openCard({ mod: 'Modify', data: stock('KRT-002') });
  await line('m_birimler', 0, addBarcode(), async barcode => {
    barcode.setAsUser('turu', turu);
    barcode.emit(press);
    // The server's answer arrives later. Accepting the line before that would save it without the
    // barcode.
    await barcode.waitForRules();
    return true;
  });
  expect(world.calls.findLast(one => one.method === 'scf_stokkart_barkod_uret')?.args.params).toEqual(params);
  expect(codes(form.lines('m_birimler')[0]!)[1]).toMatch(/^\d{13}$/);
});

test('a box doesn’t get the barcode of its pieces, nor a piece the same one twice', async () => {
  const { line, world, form } = await openCard({ mod: 'Modify', data: stock('KRT-004') });
  const [piece, box] = form.lines('m_birimler').map(unit => codes(unit)[0]);
  // The first attempt finds the barcode in another unit, the second among the unit's own barcodes,
  // which are looked up separately. Each gives one message.
  await line('m_birimler', 1, addBarcode(), fill({ barkod: piece }));
  await line('m_birimler', 0, addBarcode(), fill({ barkod: piece }));
  expect(form.lines('m_birimler').map(codes)).toEqual([[piece], [box]]);
  expect(world.messages).toEqual(Array(2).fill('Bu barkod kartta zaten var.'));
});

// The gap is the first empty level with a filled one right below it. With 1, 2 and 4 filled, level
// 3 is empty and 4 is not, so it is 3. Levels left empty at the end are no gap.
test.each([
  [[2], 'Grup 1'],
  [[1, 2, 4], 'Grup 3'],
  [[1, 2, 3], undefined],
])('a place in the product tree with the levels %j', async (levels, gap) => {
  const { line, world, form } = await openCard({ mod: 'Modify', data: stock('KRT-002') });
  const values = levels.map(n => [`_key_scf_malzeme_kategori_${n}`, { _key: n }]);
  await line('m_kategoriler', undefined, fill(Object.fromEntries(values)));
  expect(form.lines('m_kategoriler')).toHaveLength(gap ? 0 : 1);
  if (gap) expect(world.messages.join()).toContain(gap);
});

test('barcodes and their removal stay with their unit until the card is saved', async () => {
  // Read before anything changes, because the key of the removed barcode is needed at the end.
  const box = stored('KRT-001').m_birimler;
  const { line, save } = await openCard({ mod: 'Modify', data: stock('KRT-001') });
  const remove: Work = async form => {
    form.lineList('m_barkodlar').remove(form.lineList('m_barkodlar').list[0]!.id);
    return true;
  };
  await line('m_birimler', 0, addBarcode(), fill({ barkod: 'A1' }));
  await line('m_birimler', 0, remove);
  await line('m_birimler', 0, addBarcode(), fill({ barkod: 'A2' }));
  // The barcode itself is accepted, but the unit around it is left, so LEFT is dropped with it.
  await line('m_birimler', 0, addBarcode(false), fill({ barkod: 'LEFT' }));
  const { m_birimler } = await save();
  expect(m_birimler).toHaveLength(1);
  expect(codes(m_birimler[0])).toEqual(['A1', 'A2']);
  // The removed barcode is reported inside its unit, by the key it had on the server.
  expect(m_birimler[0]).toMatchObject({ anabirim: '1', m_silinecek_barkodlar: [box[0].m_barkodlar[0]._key] });
  expect(codes(stored('KRT-001').m_birimler[0])).toEqual(['A1', 'A2']);
});

test('another main category empties those below the one before', async () => {
  const { line, form } = await openCard({ mod: 'New' });
  const level = (n: number) => `_key_scf_malzeme_kategori_${n}`;
  await line('m_kategoriler', undefined, async category => {
    category.setAsUser(level(1), { _key: 5 });
    category.setAsUser(level(2), { _key: 6 });
    await category.waitForRules();
    // Choosing a level after the one above it keeps both; only a later change above empties it.
    expect(category.values[level(2)]).toEqual({ _key: 6 });
    category.setAsUser(level(1), { _key: 7 });
    await category.waitForRules();
    return true;
  });
  const [category] = form.lines('m_kategoriler');
  // The level is null, not absent.
  expect([category![level(1)], category![level(2)]]).toEqual([{ _key: 7 }, null]);
});
