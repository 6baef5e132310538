import { act, render, screen } from '@testing-library/react-native';
import { data } from '@/core/data';
import { navigation } from '@/core/navigation';
import { grantRights } from '@/core/testing';
import { webservice } from '@/core/webservice';
import { Fields } from '@/framework/form/Fields';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { createFooterEditor } from '../lines/FooterItemScreen';
import { createLineEditor } from '../lines/lineEditor';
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

test.each([
  ['TL', 'an invoice in lira', 0],
  ['TL', 'an invoice in dollars', 2],
  ['USD', 'an invoice in lira', 1],
])(
  'a line in %s and a discount of %s name the lira beside their amounts: %s',
  async (own, invoice, count) => {
    grantRights();
    jest.replaceProperty(data, 'anadovizadi', 'TL');
    jest.replaceProperty(data, 'anadovizkey', demo.findRow('sis_doviz', 'adi', 'TL')._key);
    jest.spyOn(navigation, 'pop').mockReturnValue();
    jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => demo.callServer(method, args));
    const parameters = { sifType: 'FAT', sifTur: '3' };
    const document = new OpenDocument({ componentId: 'a', mod: 'New', parameters }, () => ({}));
    await document.load();
    const { session } = document;
    await session.scanCodes('multi_barcode', [{ no: '2000042000011', miktar: '1' }]);
    const id = session.state.lineIds[0]!;
    const dollars = demo.findRow('sis_doviz', 'adi', 'USD')._key;
    if (invoice.endsWith('dollars')) await session.changeHeader('_key_sis_doviz', dollars);
    const line = createLineEditor('line', document, id, {}).form;
    const discount = createFooterEditor({ componentId: 'b', document }).form;
    await render(
      <>
        {/* A price has the line's own currency, which is chosen below it. */}
        <Fields form={line} names={['scf_fatura_kalemi.birimfiyati', 'scf_fatura_kalemi.tutari']} />
        <Fields form={discount} names={['scf_fatura_alti.oran', 'scf_fatura_alti.tutar']} />
      </>,
    );
    await act(async () => {
      if (own === 'USD') line.setAsUser('_key_sis_doviz', dollars);
      await line.waitForRules();
    });
    expect(screen.queryAllByText('TL')).toHaveLength(count);
  },
);
