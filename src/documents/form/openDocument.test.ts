import { data, type UserWarehouse } from '@/core/data';
import { correctClock } from '@/core/days';
import { keyText, type Row } from '@/core/keys';
import { grantRights } from '@/core/testing';
import { resultOf, webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { recordConfirmationTexts } from '@/framework/question/testing';
import { type DocumentProps, OpenDocument } from './openDocument';
import { demoCompany, openInCompany, waitForDrafts } from './testing';

// As in a browser: only there the network doubles anything.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));
// An app that was killed no longer holds locks on its drafts.
jest.mock('@/platform/nameLocks', () => ({ nameLocks: { tryLock: async () => true, unlock: () => {} } }));

test('all that a document of last year asks the server is about last year', async () => {
  const call = jest.spyOn(webservice, 'call').mockResolvedValue({ state: 'unknown' });
  const parameters = { sifType: 'FAT', sifTur: '3' };
  const { context } = new OpenDocument({ componentId: 'a', donem_kodu: 1, parameters }, () => ({}));
  await context.session.open({ key: '0' });
  // Whether it was stored after all is looked up in its list.
  await context.app.callServer('scf_fatura_listele');
  expect(call.mock.calls.map(([, args]) => args)).toMatchObject([{ donem_kodu: 1 }, { donem_kodu: 1 }]);
});

test('who may not date documents still says until when an offer holds, where the company wants to know it', async () => {
  const parameters = { sifType: 'TEK', sifTur: '1' };
  const usual = (await openInCompany({ mod: 'New', parameters })).document;
  await usual.leave();
  const result = structuredClone(usual.pages);
  for (const field of result.flatMap(page => page.alanlar))
    if (field.fieldname.endsWith('.sontarih')) field.mandatory = true;
  const { document } = await openInCompany({ mod: 'New', parameters }, { sis_dinamik_ekran_getir: result });
  const form = document.form!;
  const isLocked = (name: string) => form.observableField(name).get().field.readonly;
  expect([isLocked('tarih'), isLocked('sontarih')]).toEqual([true, false]);
  form.setAsUser('sontarih', '2026-12-30');
  await form.waitForRules();
  // A wrong one can be mended.
  expect([document.session.document!.sontarih, isLocked('sontarih')]).toEqual(['2026-12-30', false]);
  await document.leave();
});

test('why a note was refused stands there until that is mended', async () => {
  grantRights();
  demoCompany.resetData();
  const cheese = demoCompany.findRow('scf_stokkart', 'stokkartkodu', 'OZL-LOT');
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'IRS', sifTur: '3' } });
  const { session } = document;
  await session.changeHeader(
    '_key_scf_carikart',
    demoCompany.findRow('scf_carikart', 'carikartkodu', '120.003')._key,
  );
  await session.changeHeader('fisno', 'A-1');
  await session.scanCodes('multi_barcode', [{ no: cheese.barkodu, miktar: '1' }]);
  await document.save();
  expect(document.problem.get()).toContain('lot numaraları eksik');
  const { numarasi: no } = demoCompany.findRow('scf_serilot', '_key_kalemturu', cheese._key);
  await session.scanCodes('multi_serial', [{ no, turu: 'L', miktar: '1' }], session.state.lineIds[0]);
  expect(document.problem.get()).toBe('');
  await document.leave();
});

test.each([
  ['cancelled', { iptal: 'X' }, true],
  ['free', { iptal: '-', kilitli: 'f', muhasebelesme: '-' }, false],
])(
  'whatever the list knew of it, a document that is %s can be changed or not',
  async (_, state, isViewed) => {
    const rows = demoCompany.fetchResult('scf_fatura_listele');
    const { _key, turu } = rows.find((row: any) =>
      Object.entries(state).every(([name, is]) => row[name] === is),
    );
    const parameters = { sifType: 'FAT', sifTur: turu };
    const { document } = await openInCompany({ mod: 'Modify', data: { _key }, parameters });
    expect(document.isReadOnly).toBe(isViewed);
    await document.leave();
  },
);

test('what is ordered in a customer’s second shop goes there', async () => {
  const { _key } = demoCompany.findRow('scf_carikart', 'carikartkodu', '120.004');
  const [first] = demoCompany.fetchResult('scf_carikart_getir', { key: _key }).m_adresler;
  const m_adresler = [first, { ...first, _key: 0, anaadres: '0', adresadi: 'Şube', adres1: 'Çarşı içi' }];
  demoCompany.callServer('scf_carikart_guncelle', { kart: { _key, m_adresler } });
  const cariData = demoCompany.fetchResult('scf_carikart_getir', { key: _key });
  const visit = (at: number) => {
    const _key_scf_carikart_adresleri = cariData.m_adresler[at]._key;
    const parameters = { sifType: 'SIP', sifTur: '2', cariData, _key_scf_carikart_adresleri };
    return openInCompany({ mod: 'New', parameters });
  };
  const { document } = await visit(1);
  expect(document.session.document!.sevkadresi1).toBe('Çarşı içi');
  expect(document.form!.values._key_scf_carikart_adresleri).toMatchObject({ adresadi: 'Şube' });
  expect(document.hasUnsavedChanges).toBe(false);

  // What was left unfinished there is no matter of the first one.
  await document.session.changeHeader('aciklama', 'Yarım kaldı');
  await waitForDrafts(true);
  for (const [at, times] of [
    [0, 0],
    [1, 1],
  ] as const) {
    const { document: next, ask } = await visit(at);
    expect(ask).toHaveBeenCalledTimes(times);
    await next.leave();
  }
});

test('an offer that was refused and has run out is open again, and at its new day’s rate, once it is revised', async () => {
  jest.replaceProperty(data, 'parameters', { '32767.scf.teklif.onay.ontanimli': 'TEKLIF' });
  const parameters = { sifType: 'TEK', sifTur: '1' };
  const offer = { data: demoCompany.findRow('scf_teklif', 'turu', '1'), mod: 'Modify', parameters };
  const old = await openInCompany(offer);
  await old.document.session.changeHeader('onay', 'RET');
  await old.document.session.changeHeader('sontarih', '2026-01-10');
  await old.document.session.changeHeader('_key_sis_doviz', '1837');
  await old.document.session.changeHeader('dovizkuru', '20.5');
  await old.document.save();
  const { document } = await openInCompany({ ...offer, isDataCopy: true });
  expect(document.session.document).toMatchObject({ onay: 'TEKLIF', sontarih: '' });
  expect(document.hasUnsavedChanges).toBe(false);
  const { dovizkuru, tarih } = document.session.document!;
  await document.session.changeHeader('tarih', tarih);
  expect([dovizkuru, Number(dovizkuru) > 21]).toEqual([document.session.document!.dovizkuru, true]);
  await document.leave();
});

test.each<[string, DocumentProps['parameters'], header: string | undefined, line: string, title: string]>([
  ['an order', { sifType: 'SIP', sifTur: '2' }, undefined, 'teslimattarihi', 'Teslimat Tarihi'],
  ['a request', { sifType: 'TLP' }, 'ihtiyactarihi', 'ihtiyactarihi', 'İhtiyaç Tarihi'],
])(
  'the copy of %s has no delivery dates that have passed, and names those to come until the user changes them',
  async (_, parameters, header, field, title) => {
    grantRights();
    demoCompany.resetData();
    const source = (await openInCompany({ mod: 'New', parameters })).document;
    for (const [at, no] of ['2000042000011', '2000042000066', '2000042000028'].entries()) {
      await source.session.scanCodes('multi_barcode', [{ no, miktar: '1' }]);
      const day = ['2026-01-10', '2099-01-10', '2099-01-20'][at];
      await source.session.changeLine(source.session.state.lineIds[at]!, field, day);
    }
    if (header) await source.session.changeHeader(header, '2026-01-10');
    await source.session.changeHeader('fisno', 'TARIH');
    await source.save();
    const data = demoCompany.findRow(source.setup.kind.table, 'fisno', 'TARIH');
    const { document } = await openInCompany({ mod: 'Modify', isDataCopy: true, data, parameters });
    const { session } = document;
    const daysOf = (lines: Row[]) => lines.map(line => line[field]);
    expect([daysOf(session.lines), document.hasUnsavedChanges]).toEqual([
      ['', '2099-01-10', '2099-01-20'],
      false,
    ]);
    if (header) expect((session.document as Row)[header]).toBe('');
    const says = async () =>
      (await recordConfirmationTexts(document)).filter(text => text.includes('önceki belgeden'));
    expect(await says()).toEqual([`${title} önceki belgeden kopyalandı: 10.01.2099, 20.01.2099`]);
    for (const id of session.state.lineIds) await session.changeLine(id, field, '2099-02-01');
    expect(await says()).toEqual([]);
    await document.leave();
  },
);

test('nobody has approved the copy of a request, though the company names no first state for requests', async () => {
  const request = demoCompany.findRow('scf_talep', 'onaybilgi', 'Onaylandı');
  const { document } = await openInCompany({
    mod: 'Modify',
    isDataCopy: true,
    data: request,
    parameters: { sifType: 'TLP' },
  });
  expect(document.session.document!.onay).toBe('TEKLIF');
  await document.leave();
});

test.each<[string, Partial<DocumentProps>]>([
  ['entered', { mod: 'New' }],
  ['copied', { mod: 'Modify', isDataCopy: true, data: demoCompany.findRow('scf_fatura', 'turu', '3') }],
])('an invoice that is %s in last year’s books is of their last day', async (_, props) => {
  const { donem_bitis_tarihi } = data;
  data.donem_bitis_tarihi = '2025-12-31';
  const { document } = await openInCompany({ ...props, parameters: { sifType: 'FAT', sifTur: '3' } });
  data.donem_bitis_tarihi = donem_bitis_tarihi;
  expect([document.session.document!.tarih, document.hasUnsavedChanges]).toEqual(['2025-12-31', false]);
  await document.leave();
});

test.each<[how: string, typed: [string, string] | undefined, hour: string]>([
  ['that stayed open', undefined, '08:10'],
  ['that was brought back', ['fisno', 'F-28'], '08:10'],
  ['whose hour was typed', ['saat', '17:30'], '17:30'],
])('an invoice of last evening %s is of this morning’s day', async (_, typed, hour) => {
  const itIs = (time: string) => {
    demoCompany.setClock(time);
    correctClock(time);
  };
  const invoice = async () =>
    (await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } })).document;
  itIs('2026-12-28 17:50:00');
  const evening = await invoice();
  if (typed) await evening.session.changeHeader(...typed);
  if (typed) await evening.draftWriter.draft!.waitUntilWritten();
  itIs('2026-12-29 08:10:00');
  const document = typed ? await invoice() : evening;
  await document.onNewDay();
  const { tarih, saat } = document.session.document!;
  expect([tarih, saat.slice(0, 5)]).toEqual(['2026-12-29', hour]);
  await document.leave();
  correctClock(undefined);
  demoCompany.setClock('');
});

test('an invoice that is left ready for days is of the present one, also if it was built up anew on another', async () => {
  const { defaults, ...session } = appServices.userSettings();
  const itIs = (bookingDay: string) => {
    demoCompany.setClock(`${bookingDay} 08:00`);
    jest
      .spyOn(appServices, 'userSettings')
      .mockReturnValue({ ...session, defaults: { ...defaults, bookingDay } });
  };
  itIs('2026-12-27');
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  itIs('2026-12-28');
  demoCompany.addFault({ kind: 'lost', method: 'tsifm_getir' });
  await document.session.rereadRecord();
  await document.context.ensureSession();
  itIs('2026-12-29');
  await document.onNewDay();
  expect(document.session.document!.tarih).toBe('2026-12-29');
  await document.leave();
  demoCompany.setClock('');
});

test('a rate that was typed stays when the app moves the day: the server gives a new one with it', async () => {
  const { defaults, ...session } = appServices.userSettings();
  const itIs = (bookingDay: string) =>
    jest
      .spyOn(appServices, 'userSettings')
      .mockReturnValue({ ...session, defaults: { ...defaults, bookingDay } });
  itIs('2026-12-27');
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const rates = () =>
    [document.session.document!, ...document.session.lines].map(({ dovizkuru }) => Number(dovizkuru));
  document.form!.setAsUser('_key_sis_doviz', '1837');
  document.scanQueue.add('multi_barcode', {
    no: demoCompany.findRow('scf_stokkart', 'stokkartkodu', 'KRT-001').barkodu,
  });
  await document.waitForEntries();
  await document.session.changeLine(document.session.state.lineIds[0]!, '_key_sis_doviz', '1837');
  const usual = rates();
  itIs('2026-12-28');
  await document.onNewDay();
  for (const [at, rate] of rates().entries()) expect(rate).not.toBe(usual[at]);
  document.form!.setAsUser('dovizkuru', '50.25');
  await document.form!.waitForRules();
  itIs('2026-12-29');
  await document.onNewDay();
  expect([document.session.document!.tarih, ...rates()]).toEqual(['2026-12-29', 50.25, 50.25]);
  await document.leave();
});

test('while the server adds up, no older total stands where it is read out', async () => {
  grantRights();
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session } = document;
  const after = async (work: Promise<unknown>) => {
    await work;
    await new Promise(setImmediate);
    const { net, aratoplam } = document.form!.values;
    return [net, aratoplam].map(value => value && Number(value));
  };
  const scan = () => session.scanCodes('multi_barcode', [{ no: '2000042000011', miktar: '1' }]);
  await scan();
  const one = await after(session.refreshTotals());
  expect(one).toEqual([expect.any(Number), expect.any(Number)]);
  expect(await after(scan())).toEqual([null, null]);
  expect(await after(session.refreshTotals())).toEqual(one.map(value => 2 * value));
  await document.leave();
});

test('what is printed after the save is this invoice, also where a colleague was faster with its number', async () => {
  grantRights();
  const { document, ask } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { session } = document;
  document.form!.setAsForm('fisno', 'FT000777');
  document.form!.setAsForm('belgeno2', 'YLD2026000000777');
  await document.form!.waitForRules();
  await session.scanCodes('multi_barcode', [{ no: '2000042000011', miktar: '1' }]);
  const theirs = demoCompany.logInColleague();
  const [sold] = demoCompany.fetchResult('scf_fatura_listele', {
    filters: [{ field: 'turu', operator: '=', value: '3' }],
  });
  const copy = { key: sold._key, sifType: 'FAT', sifTur: '3', copy_mode: true };
  const tsifm_key = resultOf<Row>(theirs('tsifm_getir', copy))!._key;
  theirs('tsifm_degistir', { tsifm_key, veri_key: 'belgeno2', deger: 'YLD2026000000777' });
  theirs('tsifm_islem', { tsifm_key, islem_tipi: 'tsifm_save' });

  const answers = ['Hızlı Yazdır', 'Vazgeç'];
  ask.mockImplementation(async title => (title.startsWith('Rapor') ? answers.shift() : 'Tamam'));
  await document.save();
  const [mine] = demoCompany.fetchResult('scf_fatura_listele', {
    sorts: [{ field: '_key', sorttype: 'DESC' }],
  });
  const printed = jest
    .mocked(webservice.call)
    .mock.calls.flatMap(([method, args]) => (method === 'efa_fatura_goruntule' ? [args?.params] : []));
  expect(mine.belgeno2).not.toBe('YLD2026000000777');
  expect(printed).toMatchObject([{ faturano: mine.belgeno2 }]);
});

test('a number that the document has drawn for itself stands in it also when the first answer was lost', async () => {
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  demoCompany.addFault({ kind: 'html', method: 'tsifm_degistir' });
  document.form!.setAsForm('fisno', 'FT000777');
  await document.form!.waitForRules();
  expect(document.session.document!.fisno).toBe('FT000777');
  await document.leave();
});

test('goods that come into a document are a change, so what kept it from being saved is no longer the last word', async () => {
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { editCount } = document.form!;
  const before = editCount.get();
  document.scanQueue.add('multi_barcode', { no: '2000042000028', miktar: '1' });
  await document.scanQueue.waitUntilSent();
  expect(editCount.get()).not.toBe(before);
  await document.leave();
});

test('before goods are moved to another warehouse the question says from where to where', async () => {
  const depolar = ['Merkez Depo', 'Mağaza'].map(
    name => demoCompany.findRow('sis_depo', 'depoadi', name) as UserWarehouse,
  );
  jest.replaceProperty(data, 'subeler', [{ _key: 1, subeadi: 'Merkez', depolar }]);
  const { document, ask } = await openInCompany({ mod: 'New', parameters: { sifType: 'MAL', sifTur: '1' } });
  document.form!.setAsUser('_key_sis_depo_dest', depolar[1]!._key);
  document.scanQueue.add('multi_barcode', { no: '2000042000011', miktar: '1' });
  await document.save();
  const [, text] = ask.mock.calls.find(([title]) => title === 'Kaydet')!;
  expect(text).toContain('Merkez Depo → Mağaza');
});

test('a transfer goes to the only warehouse of the branch that was chosen, but not to where its goods are', async () => {
  const warehouses: (UserWarehouse & Row)[] = demoCompany.fetchResult('sis_depo_listele', { limit: 0 });
  const branches = Map.groupBy(warehouses, one => keyText(one._key_sis_sube));
  const subeler = [...branches].map(([_key, depolar]) => ({ _key, subeadi: _key, depolar }));
  jest.replaceProperty(data, 'subeler', subeler);
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'MAL', sifTur: '1' } });
  const targetAfter = async (name: string, value: unknown) => {
    document.form!.setAsUser(name, value);
    await document.form!.waitForRules();
    return document.session.document!._key_sis_depo_dest?.depoadi;
  };
  const [factory, airport, main] = ['Üretim Deposu', 'Havalimanı Reyonu', 'Merkez Depo'].map(
    name => warehouses.find(({ depoadi }) => depoadi === name)!,
  );
  expect(await targetAfter('_key_sis_sube_dest', main!._key_sis_sube)).toBeUndefined();
  expect(await targetAfter('_key_sis_sube_dest', factory!._key_sis_sube)).toBe('Üretim Deposu');
  expect(await targetAfter('_key_sis_sube_dest', airport!._key_sis_sube)).toBe('Havalimanı Reyonu');
  await targetAfter('_key_sis_depo', factory!._key);
  expect(await targetAfter('_key_sis_sube_dest', factory!._key_sis_sube)).toBe('Havalimanı Reyonu');
  await document.leave();
});

test('an invoice that is paid from a cash box doesn’t keep the box of another branch', async () => {
  const parameters = { sifType: 'FAT', sifTur: '3', isKasaFisi: true };
  const usual = data.ontanimli__key_scf_kasakart;
  const [main, coast] = ['K01', 'K02'].map(code => demoCompany.findRow('scf_kasakart', 'kasakartkodu', code));
  data.ontanimli__key_scf_kasakart = main!._key;
  const { document, ask } = await openInCompany({ mod: 'New', parameters });
  data.ontanimli__key_scf_kasakart = usual;
  const form = document.form!;
  const box = () => document.session.document!._key_scf_kasa?.kasakartkodu;
  const choose = async (name: string, value: unknown) => {
    form.setAsUser(name, value);
    await form.waitForRules();
  };
  await choose('_key_sis_sube_source', main!._key_sis_sube);
  expect(box()).toBe('K01');
  // Also where the line is cut in the middle of it.
  demoCompany.addFault({ kind: 'silent', method: 'tsifm_degistir', field: '_key_scf_kasa' });
  await choose('_key_sis_sube_source', coast!._key_sis_sube);
  expect(box()).toBeUndefined();
  await choose('_key_scf_kasa', coast);
  await choose('_key_sis_sube_source', coast!._key_sis_sube);
  expect(box()).toBe('K02');
  document.scanQueue.add('multi_barcode', { no: '2000042000011', miktar: '1' });
  await document.save();
  expect(ask.mock.calls.find(([title]) => title === 'Kaydet')![1]).toContain(`Kasa: ${coast!.aciklama}`);
  await document.leave();
});

test('an order of last year whose answer was lost is read and shown in its own books', async () => {
  const props = { mod: 'New', parameters: { sifType: 'SIP', sifTur: '2' } } as const;
  const { donem_kodu } = data;
  data.donem_kodu = 2;
  data.datalogin.user_name = 'demo';
  const { document } = await openInCompany(props);
  await document.session.scanCodes('multi_barcode', [{ no: '2000042000011', miktar: '1' }]);
  await document.session.changeHeader('fisno', 'B-2026');
  demoCompany.addFault({ kind: 'cut', method: 'tsifm_islem' });
  demoCompany.addFault({ kind: 'silent', method: 'sis_sistem_zamani_getir' });
  await document.save();
  expect(document.unconfirmedSave.get()).toBeDefined();
  document.onScreenRemoved();

  data.donem_kodu = 3;
  const again = openInCompany(props);
  jest.spyOn(appServices, 'askUser').mockResolvedValue('Belgeyi Göster');
  const shown = jest.spyOn(appServices, 'openScreen').mockResolvedValue(undefined);
  jest.mocked(webservice.call).mockClear();
  await (await again).document.leave();
  const [, { data: found }]: any = shown.mock.calls[0];
  const reads = jest.mocked(webservice.call).mock.calls.filter(([, args]) => args?.key === found._key);
  expect(reads.map(([, args]) => args!.donem_kodu)).toEqual([2]);
  expect(shown.mock.calls[0]).toMatchObject(['Scf2201', { mod: 'View', donem_kodu: 2 }]);
  data.donem_kodu = donem_kodu;
});
