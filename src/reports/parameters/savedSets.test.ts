/*
 * Checks that parameters survive being saved and restored, by passing what `createSavedSet`
 * returns straight to `createPatch` with the same small template. Also checks which fields of a
 * filter are shown and required for its type.
 */
import { field, type Page } from '@/framework/form/template';
import { filterFieldStates } from './listEntries';
import { createPatch, createSavedSet } from './savedSets';

const filters: Page = {
  pagename: 'Filtreler',
  pagetype: 'Liste',
  tagname: 'filtreler',
  alanlar: [
    field('filter.filtreadi', 'Ad', 'combo', { widgetinit: '[["fisno","Fiş No"],["turu","Türü"]]' }),
    field('filter.filtreturu', 'Tür', 'combo', { widgetinit: '[["denkucuk","\'den küçük"]]' }),
    field('filter.ilkdeger', 'İlk Değer'),
    field('filter.sondeger', 'Son Değer'),
  ],
};
/**
 * Only the page for filters exists, so `createSavedSet` doesn't read groupings or sortings, which
 * `map` lacks.
 */
const linePage = (tag: string) => (tag === 'filtreler' ? filters : undefined);
const widgets: Record<string, string> = {
  _key: 'lookup',
  kodlar: 'mlookup',
  subeler: 'mcombo',
  tarih: 'date',
};
const fields = { widgetTypeOf: (name: string) => widgets[name], linePage };

/**
 * The first key is above 2^53, so a detour through `Number` would change it.
 */
const map = {
  _key: 9223365439785136700n,
  kodlar: [4, 5],
  subeler: ['2'],
  tarih: '2024-01-01',
  filtreler: [{ filtreadi: 'turu', filtreturu: 'denkucuk', ilkdeger: '7', sondeger: '', serbest: '' }],
};

test('a saved set is restored exactly: one branch of many, the value of a filter, 64-bit keys', () => {
  // The set also holds names that `widgets` doesn't know, such as `basimsekli`; the patch must
  // leave them out for the exact comparison to hold.
  const { set, lines } = createPatch(createSavedSet(map, fields), fields);
  expect(set).toEqual({
    _key: { _key: 9223365439785136700n },
    kodlar: [{ _key: 4 }, { _key: 5 }],
    subeler: ['2'],
    tarih: '2024-01-01',
  });
  expect(lines).toEqual({
    filtreler: [
      expect.objectContaining({ filtreadi: 'turu', ilkdeger: '7', $filtreadi: 'Türü', $ilkdeger: '7' }),
    ],
  });
});

test('a saved set has every filter that the report offers, the unused ones empty', () => {
  const { filters: saved, groups } = createSavedSet(map, fields);
  // The order is that of the choices in `widgetinit`, not that of the filters in use.
  expect(saved!.map(one => [one.filtreadi, one.filtreturu])).toEqual([
    ['fisno', null],
    ['turu', 'denkucuk'],
  ]);
  expect(groups).toBeUndefined();
});

test.each([
  ['serbest', ['serbest']],
  ['denkucuk', ['ilkdeger']],
  ['aralik', ['ilkdeger', 'sondeger']],
  [undefined, ['ilkdeger', 'sondeger']],
])('a filter of type %s asks for %j', (type, asked) => {
  const looks = Object.entries(filterFieldStates(type));
  expect(looks.filter(([, look]) => look!.shown && look!.required).map(([name]) => name)).toEqual(asked);
  // Each of the three value fields is either asked for or hidden.
  expect(looks.filter(([, look]) => look!.shown === false)).toHaveLength(3 - asked.length);
});

test('an empty lookup is saved as none and leaves the field as it is', () => {
  // The 0 is saved as null, which `createPatch` skips.
  expect(createPatch(createSavedSet({ ...map, _key: 0 }, fields), fields).set).not.toHaveProperty('_key');
});
