import { act, render } from '@testing-library/react-native';
import { data } from '@/core/data';
import { navigation } from '@/core/navigation';
import { webservice } from '@/core/webservice';
import { Fields } from '@/framework/form/Fields';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { OpenDocument } from './openDocument';

const demo = createDemoCompany();

test.each([
  ['that of the new branch where it was drawn', '', '000001', 1],
  ['the supplier’s where that was typed', 'S-7788', 'S-7788', 0],
])('a purchase whose branch is chosen late has this number: %s', async (_, typed, kept, drawn) => {
  jest.replaceProperty(data, 'parameters', { '32767.scf.belgeno.fatura': 'E' });
  jest.spyOn(navigation, 'pop').mockReturnValue();
  const calls = jest
    .spyOn(webservice, 'call')
    .mockImplementation(async (method, args) => demo.callServer(method, args));
  const parameters = { sifType: 'FAT', sifTur: '1' };
  const document = new OpenDocument({ componentId: 'a', mod: 'New', parameters }, () => ({}));
  await document.load();
  const form = document.form!;
  await render(<Fields form={form} names={['scf_fatura.belgeno']} />);
  const choose = (name: string, value: unknown) =>
    act(async () => {
      form.setAsUser(name, value);
      await form.waitForRules();
      await document.session.waitForCalls();
    });
  if (typed) await choose('belgeno', typed);
  calls.mockClear();
  const [{ subeler }] = demo.fetchResult('sis_firma_donem_listele');
  await choose('_key_sis_sube_source', subeler[1]._key);
  expect(calls.mock.calls.filter(([method]) => method === 'sis_numara_getir')).toHaveLength(drawn);
  expect(document.session.document!.belgeno).toBe(kept);
});
