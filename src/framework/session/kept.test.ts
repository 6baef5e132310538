import { data } from '@/core/data';
import { keptIn } from './kept';

test('what waits its turn while the user logs out is still the user’s', async () => {
  const login = { ...data.datalogin, uye_kodu: 'demo', user_name: 'garson', password: 'garson' };
  data.datalogin = { ...login };
  const kept = keptIn('order');
  void kept.write('table 1', { note: 'first' });
  const last = kept.write('table 2', { note: 'last' });
  data.datalogin = { ...login, password: '' };
  await last;
  data.datalogin = login;
  expect(await kept.read('table 2')).toEqual({ note: 'last' });
});
