import { barcode } from '../demo-server/inventedNames.ts';
import { chooseAccount, openNewInvoice } from './commonSteps.ts';
import { expect, testRandomTasks } from './randomUser.ts';

/** Random tasks, typed key by key: what was on the screen at "Kaydet" must be what the server has stored. */

const GOODS = [1, 2, 3, 6, 7].map(at => ({ code: barcode(at), card: `KRT-00${at}` }));
const digits = (text: string) => Number(text.replace(/[^\d,-]/g, '').replace(',', '.'));

/** What an invoice's line shows: quantity and unit price. */
interface Line {
  many: number;
  price: number;
}

testRandomTasks('an invoice is saved as it was shown', [1, 2], async me => {
  const { app, page, random } = me;
  const { chance, integerBelow, pick } = random;
  await app.login();
  await openNewInvoice(app);
  await chooseAccount(app, '120.003', 'Dağserpen Turizm İşletmeleri A.Ş.');
  await page.getByRole('tab', { name: 'Kalemler' }).click();

  /** What the user wanted to enter, by product code. */
  const expected = new Map<string, Partial<Line>>();
  const add = (card: string, many: number) =>
    expected.set(card, { ...expected.get(card), many: (expected.get(card)?.many ?? 0) + many });
  const line = (card: string) =>
    page.getByRole('button', { name: /^\d+\. [^:]+$/ }).filter({ hasText: card });
  const amount = () => String(1 + integerBelow(40));

  const actions = {
    async scans() {
      const { code, card } = pick(GOODS);
      await me.scan(code);
      add(card, 1);
      return card;
    },
    async scansMany() {
      const { code, card } = pick(GOODS);
      const many = amount();
      await me.fill('Miktar', many);
      await me.pause(250, 400);
      await me.scan(code);
      add(card, Number(many));
    },
    async corrects() {
      const card = await actions.scans();
      const many = amount();
      await page.getByRole('status').getByRole('button').first().click();
      await me.type(many);
      await me.tap('Tamam');
      add(card, Number(many) - 1);
    },
    async countsVariants() {
      if (expected.has('OZL-VARYANT')) return actions.scans();
      await me.scan(barcode(76));
      let sum = 0;
      for (const cell of ['M Kırmızı', 'S Mavi']) {
        const many = String(1 + integerBelow(12));
        await me.fill(cell, many);
        sum += Number(many);
      }
      await me.tap('Kaydet');
      await expect(me.field('S Mavi')).toBeHidden();
      add('OZL-VARYANT', sum);
    },
    async countsALot() {
      if (expected.has('OZL-LOT')) return actions.scans();
      await me.scan(barcode(70));
      await line('OZL-LOT').click();
      await me.tap('Lot Listesi');
      await page.getByRole('checkbox', { name: /PEY-3/ }).click();
      const many = amount();
      await me.fill('Miktar', many);
      await me.tap('Tamam (1)');
      add('OZL-LOT', Number(many));
    },
    async changesALine() {
      const card = pick([...expected.keys()].filter(one => one.startsWith('KRT')));
      if (!card) return actions.scans();
      await line(card).click();
      const many = amount();
      await me.fill('Miktar', many);
      if (chance(0.3)) {
        await me.pause(250, 400);
        // A barcode scanned into a number field must not change it.
        await me.scan(pick(GOODS).code);
      }
      expected.set(card, { ...expected.get(card), many: Number(many) });
      if (chance(0.5)) {
        const price = `${integerBelow(500)},${1 + integerBelow(9)}`;
        await me.fill('Birim Fiyatı', price);
        expected.get(card)!.price = digits(price);
      }
      await me.tap('Kaydet');
      await expect(me.field('Birim Fiyatı')).toBeHidden();
    },
  };
  for (let turn = 0; turn < 6; turn++) {
    if (chance(0.5)) me.disturbServer();
    await actions[pick(Object.keys(actions) as (keyof typeof actions)[])]();
  }

  await me.tap('Kaydet');
  const question = page.getByRole('dialog').filter({ hasText: 'onaylıyor musunuz' });
  await expect(question).toBeVisible();
  const shown = await page.getByRole('button', { name: /^\d+\. [^:]+$/ }).allInnerTexts();
  const seen = new Map(
    shown.map(text => {
      const [card, many, , price] = text.split('\n');
      return [card!, { many: digits(many!), price: digits(price!) }] as const;
    }),
  );
  me.addToLog(JSON.stringify([...seen]));
  await me.tap('Tamam');
  await expect(page.getByText(/Fatura kaydedildi/)).toBeVisible();
  const number = /Fiş No: (\S+)/.exec(await page.getByText(/Fatura kaydedildi/).innerText())![1]!;
  const [{ _key: key }] = me.fetchRows('scf_fatura', 'fisno', number) as any;
  const { result } = me.callServer('tsifm_getir', { key, sifType: 'FAT', sifTur: '3' });
  const stored = new Map(
    result.m_kalemler.map((row: any) => [
      row._key_kalemturu.stokkartkodu,
      { many: Number(row.miktar), price: Number(Number(row.birimfiyati).toFixed(2)) },
    ]),
  );
  expect(stored).toEqual(seen);
  for (const [card, wanted] of expected) expect(stored.get(card), card).toMatchObject(wanted);
});

testRandomTasks('a stocktake has the scanned and typed quantities', [1, 2], async me => {
  const { app, page, random } = me;
  const { chance, integerBelow, pick } = random;
  await app.login('depo');
  const [slip] = me.fetchRows('scf_sayimfisi', 'fisno', 'SY000002') as any;
  const counted = () => {
    const sums = new Map<string, number>();
    for (const { stokkodu, sayimmiktari } of me.fetchRows(
      'scf_sayimfisi_kalemi',
      '_key_scf_sayimfisi',
      slip._key,
    ))
      sums.set(stokkodu, (sums.get(stokkodu) ?? 0) + Number(sayimmiktari));
    return sums;
  };
  const expected = counted();
  const add = (card: string, many: number) => expected.set(card, (expected.get(card) ?? 0) + many);
  await app.openScreen('Scf2350');
  await page.getByTestId('SY000002').click();
  await expect(page.getByTestId('barkod-input')).toBeFocused();
  for (let turn = 0; turn < 8; turn++) {
    if (chance(0.4)) me.disturbServer();
    const { code, card } = pick(GOODS);
    const many = String(2 + integerBelow(40));
    const isBefore = chance(0.2);
    await me.scan(isBefore ? `${many} ${code}` : code);
    const isAfter = !isBefore && chance(0.6);
    if (isAfter) await me.typeOnKeypad(many);
    add(card, isBefore || isAfter ? Number(many) : 1);
    await me.pause(60, chance(0.3) ? 3000 : 500);
  }
  await me.tap('Geri');
  const isLeft = expect(page.getByRole('heading', { name: 'Depo Sayım Fişi' })).toBeHidden();
  // If scans are still being sent, the app asks whether to leave.
  const stays = page.getByRole('button', { name: 'Sayıma Dön' });
  if (await Promise.race([isLeft.then(() => false), stays.waitFor({ timeout: 0 }).then(() => true)])) {
    await me.tap('Sayıma Dön');
    await expect(page.getByText('Gönderiliyor')).toBeHidden();
    await me.tap('Geri');
  }
  await isLeft;
  expect(counted()).toEqual(expected);
});

testRandomTasks('a record is saved as it was shown', [1], async me => {
  const { app, page, random } = me;
  const { chance, integerBelow, pick } = random;
  const [screen, api] = pick([
    ['Scf1101', 'scf_carikart'],
    ['Scf3101', 'scf_kasaislemleri'],
    ['Gts1001', 'gts_gorev'],
    ['Scf2101', 'scf_stokkart'],
  ] as const);
  await app.login();
  const data = pick(me.callServer(`${api}_listele`, { limit: 10 }).result as any[]);
  me.addToLog(`${screen} ${data._key}`);
  await app.openScreen(screen, { mod: 'Modify', data });
  const boxes = page.locator('input[data-testid], textarea[data-testid]').filter({ visible: true });
  await expect(boxes.first()).toBeVisible();
  const read = () =>
    boxes.evaluateAll(all =>
      all.map((one: any) => ({
        name: one.dataset.testid as string,
        value: one.value as string,
        isNumber: one.inputMode === 'decimal',
        isLocked: one.readOnly as boolean,
      })),
    );
  const free = (await read()).filter(
    ({ name, isLocked }) => !isLocked && /aciklama|belgeno|not|adres|unvan|ozelalan|^borc|tutar/.test(name),
  );
  for (let turn = 0; turn < 4 && free.length; turn++) {
    if (chance(0.5)) me.disturbServer();
    const [{ name, isNumber }] = free.splice(integerBelow(free.length), 1) as [(typeof free)[0]];
    const text = isNumber
      ? `${1 + integerBelow(900)},${10 + integerBelow(89)}`
      : pick(['Çığ düştü', 'Işık söndü', 'Öğle arası']);
    me.addToLog(`into ${name}`);
    await page.getByTestId(name).click();
    await me.type(text);
    const now = await page.getByTestId(name).inputValue();
    // In a text field, the text is inserted where it was tapped.
    if (isNumber) expect(digits(now), name).toBe(digits(text));
    else expect(now, name).toContain(text);
  }
  const seen = await read();
  await me.tap('Kaydet', 'Tamam');
  // After a cash slip the app offers to print it: decline.
  if (screen === 'Scf3101') await me.tap('Vazgeç');
  await expect(page.getByTestId('Kaydet')).toBeHidden();
  const { result } = me.callServer(`${api}_getir`, { key: data._key });
  for (const { name, value, isNumber } of seen)
    if (typeof result[name] === 'string')
      expect(isNumber ? Number(result[name]) : result[name], name).toBe(isNumber ? digits(value) : value);
});

testRandomTasks('a restaurant table pays what was ordered', [7], async me => {
  const { app, page, random } = me;
  const { chance, integerBelow } = random;
  /** What the user has ordered: quantity and price of each dish. */
  const expected = new Map<string, Line>();
  const stored = () => {
    const lines = new Map<string, Line>();
    for (const one of me.fetchRows('rst_masa_siparis', 'masano', '5'))
      if (one.durum === 'A' && one.odemealindi === 'H')
        lines.set(one.stokadi, { many: Number(one.miktar), price: Number(one.birimfiyati) });
    return lines;
  };
  await app.login('garson');
  await app.openScreen('Rst1000');
  await me.tap(/^Masa 5,/, 'Bar', 'Soğuk İçecekler');
  const menu = new Map([
    ['Ayran', 55],
    ['Kola', 75],
    ['Su', 25],
    ['Limonata', 90],
  ]);
  for (const [dish, price] of menu) {
    if (dish !== 'Su' && chance(0.5)) continue;
    if (chance(0.5)) me.disturbServer();
    const many = String(2 + integerBelow(12));
    await me.tap('Miktar ...');
    await me.typeOnKeypad(many);
    await me.tap('Tamam', new RegExp(`^${dish} `));
    expected.set(dish, { many: Number(many), price });
  }
  await me.tap('Kaydet', /^Masa 5, ₺/);
  for (const [dish, line] of expected) {
    if (chance(0.5)) me.disturbServer();
    if (chance(0.6)) {
      await me.tap(`${dish}: Fiyat Değiş`);
      const price = `${10 + integerBelow(200)},${10 + integerBelow(89)}`;
      await me.fill('Birim Fiyatı', price);
      await me.tap('Tamam');
      line.price = digits(price);
    } else {
      const gone = 1 + integerBelow(line.many - 1);
      await me.tap(`${dish}: İade`);
      await me.typeOnKeypad(String(gone));
      await me.tap('Tamam');
      await page.getByText('Çok bekledi').click();
      line.many -= gone;
    }
  }
  await expect.poll(stored).toEqual(expected);

  const sum = [...expected.values()].reduce((all, { many, price }) => all + many * price, 0);
  const card = 1 + integerBelow(sum);
  await me.tap('Tahsilat', /^KREDİ KARTI/);
  await me.typeOnKeypad(String(card));
  await me.tap('Tamam', /^NAKİT - TL/);
  const cash = Math.ceil(sum - card) + integerBelow(50);
  await me.typeOnKeypad(String(cash));
  await me.tap('Tamam', 'Tahsilat Yap');
  await expect(page.getByRole('button', { name: 'Masa 5, Boş' })).toBeVisible();
  const paid = me.callServer('rst_tahsilat_listele').result.map((one: any) => [one.turu, Number(one.tutar)]);
  expect(Object.fromEntries(paid)).toEqual({ X: card, P: expect.closeTo(sum - card, 2) });
});
