/*
 * Checks that a draft typed into one version of a form can be restored into a version with fewer
 * fields, choices and tabs. `open` builds a form from the given template pages and canned server
 * replies; the test fills in the first form, waits for its draft to be written, then opens a
 * second form with the reduced template. The question shown on restoring must name what was lost,
 * and the next save must leave it out.
 */
import type { Draft } from '@/framework/drafts/draft';
import { defineForm } from './defineForm';
import { OpenForm } from './openForm';
import { field, type Page, page } from './template';
import { createTestServices, type TestSetup } from './testing';
import type { Values } from './types';

const LIMITS = {
  widgetinit: [
    ['', ''],
    ['E', 'Engelle'],
    ['U', 'Uyar'],
  ] as unknown as string,
};
const own = (name: string, title: string, kind?: string, more = {}) =>
  field(`kart.${name}`, title, kind, more);
const contacts = { ...page('Yetkililer', [own('adi', 'Adı')]), pagetype: 'Liste', tagname: 'm_yetkililer' };
/**
 * `grup` is never typed and `limit` is set by the rule alone, so losing them isn't told to the
 * user.
 */
const before: Page[] = [
  page('Genel', [
    own('unvan', 'Unvan'),
    own('aciklama', 'Kısa Açıklama'),
    own('not', 'Uyarı Notu'),
    own('grup', 'Grup'),
    own('vade', 'Vade Kontrolü', 'combo', LIMITS),
    own('limit', 'Limit', 'numeric'),
  ]),
  contacts,
];
/** The office has taken fields, a choice and a tab away, and hides another field. */
const after: Page[] = [
  page('Genel', [
    own('unvan', 'Unvan'),
    own('not', 'Uyarı Notu', 'text', { show: false }),
    own('vade', 'Vade Kontrolü', 'combo', {
      widgetinit: [
        ['', ''],
        ['U', 'Uyar'],
      ],
    }),
  ]),
];

const { def } = defineForm({
  code: 'Kart',
  title: 'Kart',
  template: ['kart', 'SHS'],
  api: 'kart',
  tabs: [{ linesField: 'm_yetkililer' }],
  // It follows from what was typed, and is booked wherever the field is.
  rules: [{ on: 'unvan', run: () => ({ set: { limit: '500', kod: 'K1' } }) }],
});

async function open(pages: Page[], props: Values) {
  const replies: TestSetup['replies'] = {
    sis_dinamik_ekran_getir: () => pages,
    kart_getir: { _key: 7, unvan: 'Eski', aciklama: 'eski', not: '', vade: 'U', m_yetkililer: [] },
    kart_ekle: { _key: 8 },
    kart_guncelle: { _key: 7 },
  };
  const app = createTestServices({ replies });
  const form = new OpenForm(def, props, app, () => {});
  await form.load();
  return { open: form, form: form.form!, io: app };
}

test.each([
  ['a new record', { mod: 'New' }],
  ['a stored one', { mod: 'Modify', data: { _key: 7 } }],
])('what the office has taken out of a form meanwhile is named, and not sent: %s', async (_, props) => {
  const { form, open: first } = await open(before, props);
  const typed = { unvan: 'Yeni', aciklama: 'Toptancı', not: 'Peşin', vade: 'E' };
  for (const [name, value] of Object.entries(typed)) form.setAsUser(name, value);
  form.lineList('m_yetkililer').add({ values: { adi: 'Ayşe' }, names: ['adi'] });
  form.markAsChanged('m_yetkililer');
  const { draft } = first as unknown as { draft: Draft<unknown> };
  // The second form can restore only what has been written, so this has to come before it is
  // opened.
  await draft.waitUntilWritten();
  draft.release();

  const { open: again, io: app } = await open(after, props);
  // The `$` also proves that nothing else is named. "Uyarı Notu" counts as lost because it is
  // hidden, and the choice 'E' appears by its label.
  expect(app.questionTexts.at(-1)).toMatch(
    /Getirilemeyenler:\nKısa Açıklama: Toptancı\nUyarı Notu: Peşin\nVade Kontrolü: Engelle\nYetkililer: 1 satır$/,
  );
  await again.save();
  const { kart } = app.calls.at(-1)!.args;
  expect(kart).toMatchObject({ unvan: 'Yeni', limit: '500', kod: 'K1' });
  // The definition still has the tab, so its lines are sent as an empty list, not left out.
  expect([kart.aciklama, kart.not, kart.grup, kart.m_yetkililer]).toEqual([
    undefined,
    undefined,
    undefined,
    [],
  ]);
  // The field itself remains and may carry a value, just not the choice that is gone.
  expect(kart.vade).not.toBe('E');
});
