/** What the releases have left of ordinary forms, beside what `releases.test.ts` has. `testReleases` tells how it works. */
import { data } from '@/core/data';
import { registerScreens } from '@/core/screenRegistry';
import type { AppServices } from '@/framework/appServices';
import { call, demoCompany, type ReleaseCase, testReleases } from '@/framework/drafts/testReleases';
import { editLine, type LineFormParams } from '@/framework/form/formSteps';
import { OpenForm } from '@/framework/form/openForm';
import { OpenLine } from '@/framework/form/openLine';
import { createTestServices } from '@/framework/form/testing';
import type { FormDefinition } from '@/framework/form/types';
import { DepositSlipForm } from '@/hotel/folio/depositSlips';
import { BrandForm } from '@/stock/brands/brandForm';
import { ProductForm } from '@/stock/products/productForm';
import { ProductUnitForm } from '@/stock/products/productLineForms';

// A killed app holds no locks. Here it lives on, so nothing may be locked.
jest.mock('@/platform/nameLocks', () => ({ nameLocks: { tryLock: async () => true, unlock: () => {} } }));

async function opened(
  def: FormDefinition,
  props: { mod?: 'Modify'; data?: unknown } = {},
  prepare = (_: AppServices) => {},
) {
  // The dollar gets the rate 41 here, which none of the typed rates (40 and 32) equals, so a rate
  // taken from the services can't pass for one that somebody has typed.
  const dollar = demoCompany.findRow('sis_doviz', 'adi', 'USD')._key;
  data.anadovizkey = String(demoCompany.findRow('sis_doviz', 'adi', 'TL')._key);
  const io = {
    ...createTestServices({ defaults: { currency: data.anadovizkey }, rates: { [dollar]: '41' } }),
    callServer: call,
  };
  // Must run before the form is built, since the form is handed these very services: `card`
  // replaces `openScreen` in them.
  prepare(io);
  // `props` is spread last, so its 'Modify' takes the place of 'New'.
  const record = new OpenForm(def, { mod: 'New', ...props } as never, io, () => {});
  await record.load();
  return { record, form: record.form!, io, dollar: String(dollar) };
}
const brand = () => demoCompany.fetchResult('scf_marka_listele', { limit: 1 })[0];

/** A stock card whose units have barcodes of their own: `act` is what somebody does in the next line that is opened. */
async function card(act: (line: OpenLine) => unknown) {
  registerScreens({ Scf2101Birimler: async () => ProductUnitForm });
  const data = demoCompany.findRow('scf_stokkart', 'stokkartkodu', 'KRT-002');
  const open = (app: AppServices) => {
    app.openScreen = ((_screen: string, opening: LineFormParams) =>
      new Promise(done => {
        // No screen is shown. The promise that `openScreen` returns settles when the line calls
        // `done`.
        const line = new OpenLine(ProductUnitForm.line, opening, app, done);
        // The line gets 100 ms before anybody acts in it. The waits of 300 ms below must stay
        // longer than this.
        setTimeout(() => act(line), 100);
      })) as AppServices['openScreen'];
  };
  return opened(ProductForm.def, { mod: 'Modify', data }, open);
}

const things: ReleaseCase[] = [
  [
    'a deposit in dollars, of which somebody has typed the lira',
    async () => {
      const { record, form, dollar } = await opened(DepositSlipForm.def);
      for (const [name, value] of Object.entries({
        _key_sis_doviz: dollar,
        dovizkuru: '40',
        toplamtutar: '6400',
      })) {
        // One field after the other, with the rules settled in between, as when somebody types.
        // The lira and the rate give the dollars: 6400 / 40 = 160.
        form.setAsUser(name, value);
        await form.waitForRules();
      }
      // The second function opens a new form, so it finds just what has been written by then.
      await (record as any).draft.waitUntilWritten();
    },
    async () => {
      const { form } = await opened(DepositSlipForm.def);
      // Read before the rate changes. With 32 the same 6400 lira give 6400 / 32 = 200 dollars.
      const before = Number(form.values.tutar);
      // The typed lira stay, and the dollars are computed anew.
      form.setAsUser('dovizkuru', '32');
      await form.waitForRules();
      return [before, Number(form.values.tutar), Number(form.values.toplamtutar)];
    },
    [160, 200, 6400],
  ],
  [
    'a unit with a new barcode, whose price is being typed',
    async () => {
      // The first opening adds the barcode and closes the line. The second one types a price and
      // leaves the line open.
      let isFirst = true;
      const { record, form, io } = await card(line => {
        if (!isFirst) return line.form.setWhileTyping('fiyat2', '77');
        isFirst = false;
        line.form
          .lineList('m_barkodlar')
          .add({ values: { barkod: 'N9', turu: 'B' }, names: ['barkod', 'turu'] });
        line.form.markAsChanged('m_barkodlar');
        return line.saveAndClose();
      });
      const { id } = form.lineList('m_birimler').list[0]!;
      // Can be awaited, because the line closes itself. The next call can't: its line stays open,
      // so its promise stays pending.
      await editLine(io, form, 'm_birimler', id);
      void editLine(io, form, 'm_birimler', id);
      await new Promise(resolve => setTimeout(resolve, 300));
      await (record as any).draft.waitUntilWritten();
    },
    async () => {
      // `editLine` isn't called here. The price can only arrive if the unfinished line is opened
      // again by itself, and is then saved into the form by `act`.
      const { form } = await card(line => line.saveAndClose());
      await new Promise(resolve => setTimeout(resolve, 300));
      const [unit] = form.lines('m_birimler');
      return [Number(unit!.fiyat2), unit!.m_barkodlar.at(-1).barkod];
    },
    [77, 'N9'],
  ],
  [
    'a change without an answer',
    async () => {
      const { record, form } = await opened(BrandForm.def, { mod: 'Modify', data: brand() });
      form.setAsUser('marka', 'Yeni Ad');
      // Set once the form is open, right before saving, so that it is the saving that gets no
      // answer.
      demoCompany.addFault({ kind: 'silent', method: 'scf_marka_guncelle' });
      await record.save();
      await (record as any).draft?.waitUntilWritten();
    },
    async () => {
      const { _key, kod } = brand();
      // Makes the same change directly in the demo company, as if the unanswered call had got
      // through after all.
      demoCompany.callServer('scf_marka_guncelle', { kart: { _key, kod, marka: 'Yeni Ad' } });
      return (await opened(BrandForm.def, { mod: 'Modify', data: brand() })).io.questionTexts;
    },
    [expect.stringMatching(/^Yanıt gelmemişti, ama kayıt yapılmış/)],
  ],
];

testReleases(things);
