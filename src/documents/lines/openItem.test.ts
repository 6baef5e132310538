/*
 * Checks that accepting an edited line waits for a lookup that is still under way, so that the
 * value it finds is sent before the line is closed.
 */
import { navigation } from '@/core/navigation';
import { field, page } from '@/framework/form/template';
import { track } from '@/ui/lookup/lookup';
import type { OpenDocument } from '../page/openDocument';
import { testRoad } from '../testing';
import { OpenItem } from './openItem';

test('a code that is still being looked up is in the line before the line is kept', async () => {
  jest.spyOn(navigation, 'pop').mockReturnValue();
  const lines = [{ _key: 5, _key_prj_proje: 0 }];
  const opened = { mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } };
  const { road, sent } = await testRoad(opened, { m_kalemler: lines });
  const item = new OpenItem('item', {
    document: { road, showHeader: () => {} } as OpenDocument,
    edit: road.session.editLine(road.session.getState().ids[0]!),
    pages: [page('Kalem', [field('scf_fatura_kalemi._key_prj_proje', 'Proje', 'lookup')])],
    locked: false,
    look: () => ({}),
  });
  await item.begin();
  const found = new Promise(done => setTimeout(done, 20));
  // Not awaited, so that accept() starts while the lookup still has about 20 ms to run.
  void track(found.then(() => item.form.choose('_key_prj_proje', { _key: 7 })));
  await item.accept();
  // A call that sets a value is shown by that value, so 7 must stand between the push and the pop.
  expect(sent.map(([, args]) => args.deger ?? args.islem_tipi)).toEqual([
    'push_line',
    7,
    'pop_n_forget_line',
  ]);
});
