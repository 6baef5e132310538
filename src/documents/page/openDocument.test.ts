import { webservice } from '@/core/webservice';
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
