/*
 * Opens a saved record with one line, draws its `LineTab`, opens that line's menu and counts the
 * “Sil” entries. The two cases differ only in the form's `tabs`, while the lines page in the
 * template stays the same.
 */
import { fireEvent, render, screen } from '@testing-library/react-native';
import { DialogHost } from '@/ui/dialogs/DialogHost';
import { LineTab } from './LineTab';
import { OpenForm } from './openForm';
import { field, page } from './template';
import { createTestServices } from './testing';
import type { FormDefinition, LinesTab } from './types';

// Rows are only drawn where there is a screen to measure.
jest.mock('@/ui/page/VirtualList', () => ({
  // Draws the first line alone, with index 0, which is why the button looked up below carries the
  // number 1.
  VirtualList: ({ data, renderItem }: any) => renderItem(data[0], 0),
}));

const lines = {
  ...page('Notlar', [field('kart_notu.metin', 'Metin')]),
  pagetype: 'Liste',
  tagname: 'm_notlar',
};
const def: FormDefinition = {
  code: 'Kart1',
  title: 'Kart',
  template: [page('Genel', [field('kart.ad', 'Ad')]), lines],
  api: 'kart',
};
const tab: LinesTab = { linesField: 'm_notlar', lineForm: 'Kart1Notlar' };

test.each([
  ['offered, as the server is told of it when the form is saved', [tab], 1],
  ['missing for lines that only the server’s template knows: the removal wouldn’t be sent', undefined, 0],
])('“Sil” in a line’s menu: %s', async (_, tabs, offers) => {
  const app = createTestServices({
    replies: { kart_getir: { _key: 5, m_notlar: [{ _key: 7, metin: 'Eski' }] } },
  });
  const open = new OpenForm({ ...def, tabs }, { mod: 'Modify', data: { _key: 5 } }, app, () => {});
  await open.load();
  const view = open.form!.shownPages.get()[1]!;
  await render(
    <DialogHost>
      <LineTab form={open.form!} tab={view.linesTab!} page={view.page} />
    </DialogHost>,
  );
  await fireEvent.press(screen.getByLabelText('Not 1: İşlemler'));
  // This entry shows that the menu is open. Without the wait, the case that expects no “Sil” could
  // pass before any menu was drawn.
  await screen.findByText('Liste Tasarımı');
  expect(screen.queryAllByText('Sil')).toHaveLength(offers);
  await fireEvent.press(screen.getByText('Kapat'));
});
