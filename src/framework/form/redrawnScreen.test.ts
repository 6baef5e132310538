import { data } from '@/core/data';
import { navigation } from '@/core/navigation';
import { OpenForm } from './openForm';
import { field, page } from './template';
import { createTestServices } from './testing';
import type { FormDefinition } from './types';

const definition: FormDefinition = {
  code: 'Xyz1',
  title: 'Kart',
  template: [page('Genel', [field('xyz.ad', 'Ad')])],
  api: 'xyz_kart',
  saveQuestion: false,
};
/** Opens the form of a stored record whose save gets no answer. */
async function openForm(): Promise<OpenForm> {
  const replies = { xyz_kart_getir: { _key: 5, ad: 'stored' }, xyz_kart_guncelle: { state: 'unknown' } };
  const open = new OpenForm(
    definition,
    { mod: 'Modify', data: { _key: 5 } },
    createTestServices({ replies }),
    () => {},
  );
  await open.load();
  return open;
}
const waitForDraft = () => new Promise(resolve => setTimeout(resolve, 400));

// A larger font size is enough: Android then throws away all components, but no screen is closed.
test('what is typed after the screen was drawn anew is stored, also while a save is unconfirmed', async () => {
  data.session_id = 'in';
  const isOpen = jest.spyOn(navigation, 'isOpen').mockReturnValue(true);
  const open = await openForm();
  open.form!.setAsUser('ad', 'first');
  await open.save();
  open.onScreenClosed('form');
  await waitForDraft();
  open.form!.setAsUser('ad', 'second');
  await waitForDraft();
  // Now it is closed.
  isOpen.mockReturnValue(false);
  open.onScreenClosed('form');
  await waitForDraft();
  expect((await openForm()).form!.values.ad).toBe('second');
});
