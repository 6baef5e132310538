/*
 * Opens the address form against canned server replies, without a screen, and acts as the user
 * through `setAsUser`. One test looks at the body of the last call after saving, the other at the
 * district choices before and after the slow part of a rule.
 */
import { OpenForm } from '@/framework/form/openForm';
import { createTestServices } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { VisitedAddressForm } from './visitedAddressForm';

const address = { _key: 5, adres1: 'Gül Sok. 2', ceptel: '05000000001', anaadres: '1' };

test('correcting an address keeps what a colleague has corrected meanwhile', async () => {
  const now: Values = { ...address, ceptel: '05001112233' };
  const app = createTestServices({
    replies: {
      // Answers only for account 7, which `parameters` names. Address 4 comes first, so the form
      // must find its own by key 5 and can't just take the first.
      scf_carikart_getir: ({ key }: Values) => key === 7 && { m_adresler: [{ _key: 4 }, now] },
      scf_carikart_adresleri_guncelle: {},
    },
  });
  const parameters = { cariData: address, _key_scf_carikart: 7 };
  const open = new OpenForm(VisitedAddressForm.def, { mod: 'Modify', parameters }, app, () => {});
  await open.load();
  open.form!.setAsUser('adres1', 'Gül Sok. 22');
  await open.save();
  expect(app.calls.at(-1)?.args.kart).toMatchObject({ ...now, adres1: 'Gül Sok. 22' });
});

test('after a change of city the districts of the old one aren’t offered, also while the new ones are being fetched', async () => {
  const cities: Record<string, string[]> = { '06': ['Çankaya'], '07': ['Kepez'] };
  const app = createTestServices({
    replies: { sis_ilceler_listele: ({ params }: Values) => cities[params.ilkodu]?.map(ilce => ({ ilce })) },
  });
  const cariData = { ...address, ilce: 'Kepez', _key_sis_sehirler: { _key: 7, plaka: '07' } };
  const open = new OpenForm(
    VisitedAddressForm.def,
    { mod: 'Modify', parameters: { cariData } },
    app,
    () => {},
  );
  await open.load();
  const form = open.form!;
  const offered = () => form.observableField('ilce').get().field.widgetinit;
  form.setAsUser('_key_sis_sehirler', { _key: 6 }, { _key: 6, plaka: '06' });
  // Checked before anything is awaited: the rule's immediate part must already have emptied both,
  // while Kepez was the choice until now.
  expect([form.values.ilce, offered()]).toEqual(['', []]);
  await form.waitForRules();
  expect(offered()).toEqual([['Çankaya', 'Çankaya']]);
});
