/*
 * These tests drive the production slip against scripted server replies and check what is sent,
 * said or asked. Most open a stored slip for stock 7 with quantity 2 and one line, change it as a
 * user would, wait for the rules or save, and then read the recorded calls. Whether the server can
 * work materials out is decided by the reply handed to the opening helper. The last test runs a
 * single line's form by itself, without a slip around it.
 */
import { FormModel } from '@/framework/form/formModel';
import { servicesForForm } from '@/framework/form/formSteps';
import { OpenForm } from '@/framework/form/openForm';
import { field, page } from '@/framework/form/template';
import { createTestServices, type TestSetup } from '@/framework/form/testing';
import { recordConfirmationTexts } from '@/framework/question/testing';
import { trackLookup } from '@/ui/lookup/lookup';
import { computeUnitPrice, ProductionSlipForm, ProductionSlipLineForm } from './productionSlip';

/**
 * The one line of the stored slip. Its amount of 100 differs from price times rate times quantity,
 * 1 × 30 × 4 = 120, so a recalculation nobody asked for would show.
 */
const line = {
  _key: 5,
  _key_scf_stokkart: { _key: 9 },
  miktar: '4',
  tutari: '100',
  fireorani: '10',
  dovizkuru: '30',
  birimfiyati: '1',
};
const numbers = ['miktar', 'dovizkuru', 'birimfiyati', 'yerelbirimfiyati', 'tutari'];
/**
 * The second page is the list tab whose tag m_kalemler ties it to the slip's lines. The last test
 * turns the same page into a normal one to open a line directly.
 */
const pages = [
  page('Genel', [
    field('scf_uretim_fisi._key_scf_stokkart', 'Stok', 'lookup', { infofields: ['aciklama'] }),
    field('scf_uretim_fisi.miktar', 'Miktar', 'numeric'),
  ]),
  {
    ...page(
      'Kalemler',
      numbers.map(name => field(`scf_uretim_fisi_kalemi.${name}`, name, 'numeric')),
    ),
    pagetype: 'Liste',
    tagname: 'm_kalemler',
  },
];

/**
 * Without the first argument the server has no reply for working out materials, which is how the
 * failing cases are set up. Any other setting, such as rights or answers, goes on to the test
 * services.
 */
async function open(
  computed?: object,
  { mod = 'Modify', ...around }: TestSetup & { mod?: 'New' | 'Modify' } = {},
) {
  // The replies given here replace the whole key that comes with the spread settings, so a test's
  // own replies are merged in once more at the end, where they win over the defaults.
  const app = createTestServices({
    ...around,
    replies: {
      sis_dinamik_ekran_getir: pages,
      scf_uretim_fisi_getir: { _key: 1, _key_scf_stokkart: { _key: 7 }, miktar: '2', m_kalemler: [line] },
      scf_stokkart_birimleri_listele: [
        { _key: 70, birimkod: 'AD', carpan: '1' },
        { _key: 71, birimkod: 'KL', carpan: '12' },
      ],
      // The code "box" finds stock 8 in unit 71, the one that holds 12; other codes give an empty
      // list, which stands for a barcode not found.
      scf_barkod_okut: ({ barkodlist: [code] }: any) =>
        code === 'box' ? [{ stokkart: { _key: 8, stokkartturu: 'KK' }, _key_secilibirim: 71 }] : [],
      scf_uretim_fisi_guncelle: {},
      scf_uretim_fisi_ekle: {},
      ...(computed && { scf_uretim_fisi_fiyat_hesapla: computed }),
      ...around.replies,
    },
  });
  const form = new OpenForm(ProductionSlipForm.def, { mod, data: { _key: 1 } }, app, () => {});
  await form.load();
  // Opening starts rules that read the units from the server, so a test must not begin before they
  // are done.
  await form.form!.waitForRules();
  return { open: form, form: form.form!, io: app };
}
/**
 * Gives the first update or insert that was called, or undefined if nothing was saved; the tests
 * of a refused save rely on that undefined.
 */
const sent = (app: ReturnType<typeof createTestServices>) =>
  app.calls.find(call => /_(guncelle|ekle)$/.test(call.method))?.args.kart;

// 100 with 10 percent lost is 110, and 50 without loss makes 160. Over 2 pieces that is 80, and 20
// percent on top gives 96. A quantity of 0 has no price instead of a division by zero.
test('the price of one piece holds what is lost and the percentage', () => {
  const lines = [line, { tutari: '50', fireorani: '0' }];
  expect(computeUnitPrice(lines, '2', '20')).toBe('96');
  expect(computeUnitPrice(lines, '0', '20')).toBeUndefined();
});

// No reply for the calculation is scripted, so the stored line must survive the button and still
// go out with the save.
test('materials stay when the server does not work them out', async () => {
  const { open: slip, form, io: app } = await open();
  form.emit('press:hesapla');
  await form.waitForRules();
  await slip.save();
  expect(sent(app).m_kalemler).toHaveLength(1);
});

test('whoever has the materials worked out reads what came of it, wherever he looks', async () => {
  const { form, io: app } = await open({ m_kalemler: [{ tutari: '6' }, { tutari: '2' }] });
  form.emit('press:hesapla');
  await form.waitForRules();
  expect(app.messages.join()).toMatch(/^2 malzeme hesaplandı. Birim fiyat: \d/);
});

// Without rights the message ends after the count, and the whole text is compared so that no price
// can slip in behind it. The line amounts and the calculated price must be hidden too.
test('who may see no amounts isn’t told what the materials were bought for', async () => {
  const { form, io: app } = await open({ m_kalemler: [{ tutari: '6' }] }, { rights: [] });
  form.emit('press:hesapla');
  await form.waitForRules();
  expect(app.messages).toEqual(['1 malzeme hesaplandı.']);
  expect(form.hiddenLineFields('m_kalemler')).toContain('tutari');
  expect(form.shownFields.map(field => field.fieldname).join()).not.toContain('hesaplananfiyat');
});

test('whoever has them worked out while the code of the product is still looked up waits for it', async () => {
  const { form, io: app } = await open({ m_kalemler: [{ tutari: '6' }] }, { mod: 'New' });
  form.setAsUser('miktar', '2');
  // The product is set a moment after the button is pressed. Had the button not waited, a new slip
  // would have no main material yet and the first message would ask for it.
  const found = trackLookup(Promise.resolve().then(() => form.setAsUser('_key_scf_stokkart', { _key: 8 })));
  form.emit('press:hesapla');
  await found;
  await form.pendingCallCount.until(calls => !calls);
  await form.waitForRules();
  expect(app.messages.join()).toMatch(/^1 malzeme hesaplandı/);
});

test('a button works while the slip’s number is still being drawn', async () => {
  const { form, io: app } = await open({ m_kalemler: [{ tutari: '6' }] });
  const number = Promise.withResolvers<void>();
  // This lookup stays unresolved until the end of the test, so the message has to come while it is
  // still pending. Awaiting it here would hang.
  void trackLookup(number.promise, Number.POSITIVE_INFINITY);
  form.emit('press:hesapla');
  await form.waitForRules();
  expect(app.messages.join()).toMatch(/^1 malzeme hesaplandı/);
  number.resolve();
});

// Without a calculation the line of stock 7 would be saved under stock 8, so the save must be
// refused and point to "Hesapla". With one, the new lines replace the old.
test('another main material never goes with the lines of the old one', async () => {
  const failing = await open();
  failing.form.setAsUser('_key_scf_stokkart', { _key: 8 }, { _key: 8 });
  await failing.open.save();
  expect(sent(failing.io)).toBeUndefined();
  expect(failing.open.problem.get()).toContain('Hesapla');

  const {
    open: slip,
    form,
    io: app,
  } = await open({
    m_kalemler: [{ tutari: '6', _key_scf_stokkart_birimleri: [[3, 'AD'], 3] }, { tutari: '2' }],
  });
  form.setAsUser('_key_scf_stokkart', { _key: 8 }, { _key: 8 });
  await slip.save();
  // The request must already name the new material, 8, and not the 7 from the stored record.
  expect(
    app.calls.find(call => call.method === 'scf_uretim_fisi_fiyat_hesapla')!.args.kart._key_scf_stokkart,
  ).toBe(8);
  expect(sent(app).m_kalemler).toHaveLength(2);
  // The unit came as [[3, 'AD'], 3], a list of choices ending with the chosen key; what is sent
  // must be the bare 3.
  expect(sent(app).m_kalemler[0]._key_scf_stokkart_birimleri).toBe(3);
});

test.each(['before', 'after'])('boxes chosen %s another material are boxes of that one', async when => {
  // Unit keys follow from the stock, 70 and 71 for stock 7 and 80 and 81 for stock 8, so a unit
  // left over from the old material can be told by its key.
  const units = (of: number) => [
    { _key: of, birimkod: 'AD', carpan: '1' },
    { _key: of + 1, birimkod: 'KL', carpan: '12' },
  ];
  const replies = {
    scf_stokkart_birimleri_listele: ({ filters: [{ value }] }: any) => units(Number(value) * 10),
    scf_uretim_fisi_fiyat_hesapla: { m_kalemler: [{ tutari: '6' }] },
  };
  const { open: slip, form, io: app } = await open(undefined, { replies });
  expect(form.values.$birimler[0]._key).toBe(70);
  if (when === 'before') form.setAsUser('_key_scf_stokkart_birimleri', 71);
  form.setAsUser('_key_scf_stokkart', { _key: 8 }, { _key: 8 });
  if (when === 'after') form.setAsUser('_key_scf_stokkart_birimleri', 71);
  form.setAsUser('miktar', '5');
  await slip.save();
  // Unit 71 is KL of the old stock and becomes 81, the KL of the new one, in both orders. 5 boxes
  // of 12 make 60.
  expect(sent(app)).toMatchObject({ _key_scf_stokkart: 8, _key_scf_stokkart_birimleri: 81, anamiktar: '60' });
});

// The unknown code comes first and gives the one message; after the second code the queue must be
// empty of both.
test('the code on a box means boxes, and takes away the codes before it that were none', async () => {
  const { form, io: app } = await open(undefined, { mod: 'New' });
  for (const no of ['?', 'box']) {
    form.scanQueue.add('multi_barcode', { no });
    await form.waitForRules();
  }
  expect(form.values).toMatchObject({ _key_scf_stokkart: { _key: 8 }, _key_scf_stokkart_birimleri: 71 });
  expect(app.messages).toEqual(['Barkod bulunamadı']);
  expect(form.scanQueue.codes.get()).toEqual([]);
});

test('another product that is scanned brings its materials along, as one that is typed does', async () => {
  const { open: slip, form, io: app } = await open({ m_kalemler: [{ tutari: '6' }] });
  form.scanQueue.add('multi_barcode', { no: 'box' });
  // The save follows the scan at once, so it has to wait for the product and its new materials.
  await slip.save();
  expect(sent(app)).toMatchObject({ _key_scf_stokkart: 8, m_kalemler: [{ tutari: '6' }] });
});

test('a new slip takes its materials along, also when nobody pressed "Hesapla"', async () => {
  const enter = async (computed?: object) => {
    const { open: slip, form, io: app } = await open(computed, { mod: 'New' });
    form.setAsUser('_key_scf_stokkart', { _key: 8 }, { _key: 8 });
    form.setAsUser('miktar', '3');
    await slip.save();
    return app;
  };
  // With a reply the save itself fetches the line. Without one the user is asked about saving with
  // no materials, and nothing may be sent.
  expect(sent(await enter({ m_kalemler: [{ tutari: '6' }] })).m_kalemler).toHaveLength(1);
  const without = await enter();
  expect(without.questionTitles).toContain('Malzeme Yok');
  expect(sent(without)).toBeUndefined();
});

// The quantity goes from 2 to 5. Agreeing brings the server's amount of 6, declining keeps the
// stored 100.
test.each([
  ['Hesapla', '6'],
  ['Hayır', '100'],
])('materials of another quantity are worked out anew if the user wants it: %s', async (said, tutari) => {
  const answers = { 'Miktar Değişti': said };
  const { open: slip, form, io: app } = await open({ m_kalemler: [{ tutari: '6' }] }, { answers });
  form.setAsUser('miktar', '5');
  await slip.save();
  expect(sent(app).m_kalemler).toMatchObject([{ tutari }]);
});

test('materials that could not be worked out for another quantity are not saved with it, unless the user says so', async () => {
  const answers = { 'Miktar Değişti': 'Hesapla' };
  const { open: slip, form, io: app } = await open(undefined, { answers });
  form.setAsUser('miktar', '5');
  await slip.save();
  expect(sent(app)).toBeUndefined();
  // The services hold this same object, so the changed answer counts for the second save.
  // Declining accepts the old line with quantity 5.
  answers['Miktar Değişti'] = 'Hayır';
  await slip.save();
  expect(sent(app)).toMatchObject({ miktar: '5', m_kalemler: [{ tutari: '100' }] });
});

test('materials worked out for pieces are not stored with as many boxes, nor those of another day or place', async () => {
  // Each round opens a fresh slip and changes one field, because the question's title lists all
  // changed fields together.
  for (const [name, value, title] of [
    ['_key_scf_stokkart_birimleri', 71, 'Birim Değişti'],
    ['_key_sis_depo', 8, 'Depo Değişti'],
    ['tarih', '2026-01-02', 'Tarih Değişti'],
    ['fiyatturu', '2', 'Fiyat Türü Değişti'],
  ] as const) {
    const answers = { [title]: 'Hesapla' };
    const { open: slip, form, io: app } = await open({ m_kalemler: [{ tutari: '6' }] }, { answers });
    form.setAsUser(name, value);
    await slip.save();
    expect(app.questionTitles).toContain(title);
    expect(sent(app).m_kalemler).toMatchObject([{ tutari: '6' }]);
  }
});

test('three boxes are 36 pieces for the stock, also when nobody could say how much a box is as the slip was opened', async () => {
  let units: unknown = { state: 'unknown' };
  // A function is needed here so that each call reads the current value: the units are unknown on
  // opening and known by the time of the save.
  const replies = { scf_stokkart_birimleri_listele: () => units };
  const { open: slip, form, io: app } = await open({ m_kalemler: [line] }, { replies });
  units = [{ _key: 71, birimkod: 'KL', carpan: '12' }];
  form.setAsUser('_key_scf_stokkart_birimleri', 71);
  form.setAsUser('miktar', '3');
  await slip.save();
  expect(sent(app)).toMatchObject({ miktar: '3', anamiktar: '36' });
});

test('whoever saves another quantity, or a copy with it, reads of what it is', async () => {
  const record = { _key: 1, _key_scf_stokkart: { _key: 7, aciklama: 'Kahvaltı Kolisi' }, miktar: '2' };
  const { open: slip, form } = await open(undefined, { replies: { scf_uretim_fisi_getir: record } });
  form.setAsUser('miktar', '5');
  expect(await recordConfirmationTexts(slip)).toEqual(['Kahvaltı Kolisi', 'Miktar: 5']);
});

test('the price of one piece follows a corrected line and the percentage; "Hesapla" asks before it takes the correction away', async () => {
  const answers: Record<string, string> = { Hesapla: 'Vazgeç' };
  const { form, io: app } = await open({ m_kalemler: [{ tutari: '6' }] }, { answers });
  const lines = form.lineList('m_kalemler');
  lines.change(lines.list[0]!.id, { values: { ...line, tutari: '50' }, names: ['tutari'] });
  form.markAsChanged('m_kalemler');
  await form.waitForRules();
  // 50 with 10 percent lost is 55, over 2 pieces 27.5; the 20 percent set next makes it 33.
  expect(form.values.hesaplananfiyat).toBe('27.5');
  form.setAsUser('fiyatyuzde', '20');
  await form.waitForRules();
  expect(form.values.hesaplananfiyat).toBe('33');
  form.emit('press:hesapla');
  await form.waitForRules();
  // Declining must stop before the server is asked, so no calculation call may exist yet.
  expect(app.calls.filter(call => call.method === 'scf_uretim_fisi_fiyat_hesapla')).toEqual([]);
  answers.Hesapla = 'Hesapla';
  form.emit('press:hesapla');
  await form.waitForRules();
  expect(form.lines('m_kalemler')).toMatchObject([{ tutari: '6' }]);
});

test('price and rate give one amount, whichever is typed; a price of 0 counts, and opening changes nothing', async () => {
  const app = createTestServices({ replies: { scf_stokkart_birimleri_listele: [] } });
  const form = new FormModel(
    ProductionSlipLineForm.line,
    { mode: 'Modify', record: line, pages: [{ ...pages[1]!, pagetype: 'Normal', tagname: undefined }] },
    app.userSettings(),
    model => servicesForForm(app, model),
  );
  await form.runOpeningRules();
  await form.waitForRules();
  // The amount is still 100 and not 120, so opening has not recalculated it.
  expect(form.values).toMatchObject({ dovizkuru: '30', tutari: '100' });
  // Each amount is price × rate × the quantity of 4: 2.5 × 30 × 4 = 300, then 2.5 × 32 × 4 = 320.
  // The steps build on each other, so their order matters.
  for (const [name, value, tutari] of [
    ['birimfiyati', '2.5', '300'],
    ['dovizkuru', '32', '320'],
    ['birimfiyati', '0', '0'],
  ] as const) {
    form.setAsUser(name, value);
    await form.waitForRules();
    expect(form.values.tutari).toBe(tutari);
  }
});
