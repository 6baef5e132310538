/*
 * Checks when the choice of a cash box in another branch draws a new slip number: once for a new
 * slip whose number nobody typed, and not at all after a typed number or on a stored slip. Each
 * case loads the real form definition against the demo server, chooses one box and then another,
 * and counts the number calls of the second choice.
 */
import { act, render } from '@testing-library/react-native';
import { webservice } from '@/core/webservice';
import { Fields } from '@/framework/form/Fields';
import { OpenForm } from '@/framework/form/openForm';
import { createTestServices } from '@/framework/form/testing';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { CashSlipForm } from './cashSlipForm';

const demo = createDemoCompany();
const box = (code: string) => demo.findRow('scf_kasakart', 'kasakartkodu', code);

test.each([
  ['a new slip gets a number of that branch', { mod: 'New', parameters: { fisTuru: 'TAH' } }, '', 1],
  ['a number typed from a receipt stays', { mod: 'New', parameters: { fisTuru: 'TAH' } }, 'A-17', 0],
  [
    'a stored slip keeps its number',
    { mod: 'Modify', data: demo.findRow('scf_kasaislemleri', 'turu', 'TAH') },
    '',
    0,
  ],
] as const)('the user chooses a cash box of another branch: %s', async (_, props, typed, drawn) => {
  const drawing = jest
    .spyOn(webservice, 'call')
    .mockImplementation(async (method, args) => demo.callServer(method, args));
  const open = new OpenForm(
    CashSlipForm.def,
    props,
    createTestServices({ server: demo.callServer }),
    () => {},
  );
  await open.load();
  const form = open.form!;
  await render(<Fields form={form} names={['scf_kasaislemleri.fisno']} />);
  const choose = (name: string, value: any) =>
    act(async () => {
      form.setAsUser(name, value, value);
      await form.waitForRules();
      await new Promise(setImmediate);
    });
  await choose('_key_scf_kasa', box('K01'));
  if (typed) await choose('fisno', typed);
  // Forgets the calls made by loading, by the first cash box and by typing, so that only the
  // change from K01 to K02 is counted.
  drawing.mockClear();
  await choose('_key_scf_kasa', box('K02'));
  expect(drawing.mock.calls.filter(([method]) => method === 'sis_numara_getir')).toHaveLength(drawn);
});
