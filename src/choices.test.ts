/*
 * Opens each registered form that has a template against the demo server and checks that its combo
 * fields have choices and that its branch and warehouse fields begin with the user's own place.
 * `data` is shared by the app, so each case fills it from a fresh login before a form is opened.
 * The second test checks the starting place in the service form and the shelf slip, which have
 * opening classes of their own.
 */
import { data, warehouseNameWithBranch } from '@/core/data';
import { findRowByKey, hasKey, keyOf } from '@/core/keys';
import { shelfSlipKinds } from '@/core/methods';
import { type CallOutcome, type ServerCall, webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { OpenForm } from '@/framework/form/openForm';
import { choicesOf, valueName } from '@/framework/form/template';
import { createTestServices } from '@/framework/form/testing';
import type { FormDefinition } from '@/framework/form/types';
import { OpenServiceForm } from '@/service/form/openServiceForm';
import { OpenShelfSlip } from '@/shelves/slips/openShelfSlip';
import { registeredScreens } from '../demo-server/registeredScreens.ts';
import { createDemoCompany } from '../demo-server/testing.ts';

/**
 * Screens without a definition or template are dropped here, as an empty array adds nothing in
 * `flatMap`.
 */
const forms = [...registeredScreens(require)].flatMap(([name, load]): [string, FormDefinition][] => {
  const def = load()?.def;
  return def?.template ? [[name, def]] : [];
});
/** Fields whose choices only come once a product, a record or a city is chosen. */
const LATER = /_birimleri$|_surec$|^ilce$/;

// The first company's templates name every choice. The second one leaves branches, warehouses and fixed lists to the
// app.
test.each([
  [1, 'satis', 'Merkez - Merkez Depo'],
  [2, 'satis', 'Şube 017 Van - Mağaza Depo'],
  // This user has no branch of his own.
  [2, 'muhasebe', 'Şube 001 Isparta - Mağaza Depo'],
])('in company %i %s finds all choices in each form, and begins in %s', async (code, user, own) => {
  const { callServer, fetchLoginData } = createDemoCompany(user, code);
  Object.assign(data, await fetchLoginData());
  const lacking: string[] = [];
  const places = new Set<string | undefined>();
  for (const [name, def] of forms) {
    const io = { ...createTestServices({ server: callServer }), userSettings: appServices.userSettings };
    const open = new OpenForm(def, { mod: 'New' }, io, () => {});
    await open.load();
    await open.form?.waitForRules();
    for (const field of open.form?.shownFields.filter(one => one.widgettype === 'combo') ?? []) {
      const value = valueName(field.fieldname);
      // Only a template written as an array counts as describing its fields. For others a combo
      // without choices isn't reported, though its starting branch or warehouse is still
      // collected.
      const isDescribed = Array.isArray(def.template) && !LATER.test(value);
      if (isDescribed && !choicesOf(field).length) lacking.push(`${name} ${value}`);
      const key = keyOf(open.form!.values[value]);
      if (/^_key_sis_depo/.test(value)) places.add(warehouseNameWithBranch(findRowByKey(data.depolar, key)!));
      // The key 0 stands for all branches.
      if (/^_key_sis_sube/.test(value) && hasKey(key)) places.add(findRowByKey(data.subeler, key)?.subeadi);
    }
  }
  expect(lacking).toEqual([]);
  // Branches and warehouses land in one Set, so a single form that begins elsewhere adds an entry
  // and fails the test. The branch alone sorts before the longer text that starts with it:
  // `Merkez`, then `Merkez - Merkez Depo`.
  expect([...places].sort()).toEqual([own.split(' - ')[0], own]);
});

test('service forms and shelf slips begin in the user’s own warehouse, too', async () => {
  const { callServer, fetchLoginData } = createDemoCompany('satis', 2);
  Object.assign(data, await fetchLoginData());
  const call: ServerCall = async (method, args) => callServer(method, args) as CallOutcome<any>;
  // The slip isn't handed a server as the service form is, so the shared `webservice` is replaced
  // to answer from the same demo company.
  jest.spyOn(webservice, 'call').mockImplementation(call);
  const service = new OpenServiceForm(
    { componentId: 'a', mod: 'New' },
    () => ({}),
    createTestServices({ server: callServer }),
    call,
  );
  await service.load();
  const slip = new OpenShelfSlip({ mod: 'New', data: { turu: shelfSlipKinds.transfer } });
  await slip.load();
  const { _key_sis_sube, _key_sis_depo, _key_sis_depo_kullanilan } = service.form!.values;
  expect(findRowByKey(data.subeler, keyOf(_key_sis_sube))?.subeadi).toBe('Şube 017 Van');
  const warehouses = [_key_sis_depo, _key_sis_depo_kullanilan, slip.header.get()._key_sis_depo];
  for (const one of warehouses)
    expect(warehouseNameWithBranch(findRowByKey(data.depolar, keyOf(one))!)).toBe(
      'Şube 017 Van - Mağaza Depo',
    );
});
