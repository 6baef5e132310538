import { templateFieldHelper as helper } from './templateFieldHelper';

const template = () => [
  { alanlar: [{ fieldname: 'a.depo' }], subpages: [{ alanlar: [{ fieldname: 'a.alt' }] }] },
  { alanlar: [{ fieldname: 'a.depo' }, { fieldname: 'a.sube', default: 5 }] },
];

test('changes reach the first field of that name, on the pages themselves only', () => {
  const pages = template();
  helper.setMandatory(pages, 'a.depo', true);
  helper.setShowProperty(pages, 'a.alt', false);
  helper.setData(pages, 'a.sube', 7);
  expect(pages).toEqual([
    {
      alanlar: [{ fieldname: 'a.depo', mandatory: true }],
      subpages: [{ alanlar: [{ fieldname: 'a.alt' }] }],
    },
    { alanlar: [{ fieldname: 'a.depo' }, { fieldname: 'a.sube', default: 7, update: true }] },
  ]);
});

test('rows become the entries of a combo, whose first key a new record starts with', () => {
  const pages = template();
  const rows = [
    { _key: 9223365439785136625n, depoadi: 'Merkez' },
    { _key: 2, depoadi: 'Şube' },
  ];
  helper.setWidgetInitData(pages, 'a.depo', helper.generateKeyValueArray(rows, { _key: 'depoadi' }));
  expect(pages[0]!.alanlar[0]).toEqual({
    fieldname: 'a.depo',
    widgetinit: '[[9223365439785136625,"Merkez"],[2,"Şube"]]',
    default: 9223365439785136625n,
    update: true,
  });
  helper.setWidgetInitData(pages, 'a.depo', []);
  expect(pages[0]!.alanlar[0]).toMatchObject({ widgetinit: '[]', default: null });
});
