import { changes } from '@/core/changes';
import { navigation } from '@/core/navigation';
import { webservice } from '@/core/webservice';
import { outside } from '@/framework/io';
import { company } from '../../../demo-server/testing.ts';
import { OpenDocument } from './openDocument';

test('all that a document of last year asks the server is about last year', async () => {
  const call = jest.spyOn(webservice, 'call').mockResolvedValue({ state: 'unknown' });
  const parameters = { sifType: 'FAT', sifTur: '3' };
  const { road } = new OpenDocument({ componentId: 'a', donem_kodu: 1, parameters }, () => ({}));
  await road.session.open({ key: '0' });
  // Whether it was stored after all is looked up in its list.
  await road.io.call('scf_fatura_listele');
  expect(call.mock.calls.map(([, args]) => args)).toMatchObject([{ donem_kodu: 1 }, { donem_kodu: 1 }]);
});

describe('an order that becomes an invoice', () => {
  const there = company();
  const order = there.find('scf_siparis', 'siparisdurum', '+ Bekleyen Miktarlar Var');
  const open = async () => {
    jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => there.send(method, args));
    jest.spyOn(navigation, 'pop').mockReturnValue();
    const ask = jest.spyOn(outside, 'ask').mockResolvedValue('Tamam');
    const parameters = { sifType: 'FAT', sifTur: '3', aktarType: 'SIP', fisTur: 'siparisfisi' };
    const document = new OpenDocument({ componentId: 'a', mod: 'New', data: order, parameters }, () => ({}));
    await document.load();
    return { document, ask };
  };
  afterEach(() => jest.restoreAllMocks());

  test('is taken over again when the login drops meanwhile', async () => {
    there.fault({ kind: 'lost', method: 'tsifm_fis_aktar' });
    const { document } = await open();
    expect(document.session.lines).toHaveLength(order.kalemsayisi);
    expect(document.session.document!._key_scf_carikart.carikartkodu).toBe(order.__carikartkodu);
  });

  test('opens nothing when a colleague was faster: why stands in a dialog, and the list is read again', async () => {
    const { document } = await open();
    await document.session.save({ earsivrapor: true });
    const read = changes.count();
    const late = await open();
    expect(late.ask.mock.calls.at(-1)![1]).toMatch(/aktarılacak miktar kalmamış/);
    expect(late.document.form).toBeUndefined();
    expect(navigation.pop).toHaveBeenCalledWith('a');
    expect(changes.count()).toBeGreaterThan(read);
  });
});
