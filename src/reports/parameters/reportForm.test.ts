/*
 * Tests a report's parameter form from opening to request. `open` builds a `FormModel` on one page
 * of fields and runs its opening rules; the tests then act through `setAsUser` or `press:apply`
 * and check the values, the request from `sent`, or the title and recipient. `saved` captures the
 * values of the moment, so it has to be called before the changes that the set is to undo.
 */
import { webservice } from '@/core/webservice';
import { FormModel } from '@/framework/form/formModel';
import { servicesForForm } from '@/framework/form/formSteps';
import { field, page } from '@/framework/form/template';
import { createTestServices } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { reportFormDefinition } from './reportForm';
import { createRequest, currentParameters, fetchParameters } from './reportRequest';
import { createSavedSet } from './savedSets';
import { fetchRecipient, reportTitle } from './titleAndRecipient';

/**
 * Each key is its own label. No default is given, yet the test of “...” expects the first key as
 * the first value.
 */
const combo = (name: string, ...keys: unknown[]) =>
  field(`param.${name}`, name, 'combo', { widgetinit: keys.map(key => [key, String(key)]) as any });
/**
 * `kod` is a second name under which an opener can hand over the field's record, as the first test
 * does.
 */
const lookup = (name: string, kind = 'lookup') =>
  field(`param.${name}`, name, kind, { targetscreenid: 'scf1100', targetresultkey: 'kod' });

async function open(report: string, fields: ReturnType<typeof field>[], own?: Values, screenParams?: Values) {
  const app = createTestServices();
  // The report's code and the user's own salesperson are hidden fields, so they stand among the
  // form's values, where `sent` reads the code.
  const hidden = Object.entries({ $report: report, $person: own }).map(([name, value]) =>
    field(`param.${name}`, '', 'text', { show: false, default: value }),
  );
  const pages = [page('Rapor', [...fields, ...hidden])];
  const form = new FormModel(
    reportFormDefinition,
    { mode: 'New', pages, screenParams },
    app.userSettings(),
    model => servicesForForm(app, model),
  );
  await form.runOpeningRules();
  return form;
}
const sent = async (form: FormModel) => createRequest(form.values.$report, (await fetchParameters(form))!);
const saved = (form: FormModel) =>
  createSavedSet(currentParameters(form), { widgetTypeOf: form.widgetTypeOf, linePage: form.linePage });

test('a saved set doesn’t replace the record that the report was opened for', async () => {
  const fields = [lookup('_key'), combo('doviz', 'TL', 'USD')];
  // The two keys differ by 1 and lie far above 2^53: as plain numbers they would be equal, and the
  // test couldn't tell which record stayed.
  const set = { parameters: { _key: 9223365439785137091n, doviz: 'USD' } };
  const own = { _key: 9223365439785137090n, kod: '120.001', unvan: 'Taşılgaz' };
  const opened = await open('scf1110a', fields, undefined, { kod: own });
  // `_key` holds the opener's record and keeps it, while `doviz`, which the opener didn't give,
  // comes from the set.
  opened.emit('press:apply', set);
  expect(opened.values).toMatchObject({ _key: own, doviz: 'USD' });
  // Without an opener the same set does fill `_key`. It has only the bare key, which the form
  // wraps in a record.
  const free = await open('scf1110a', fields);
  free.emit('press:apply', set);
  expect(free.values).toMatchObject({ _key: { _key: set.parameters._key }, doviz: 'USD' });
});

test('a report’s title names its record, and no address is proposed if the report is about others', async () => {
  // Both records have the key 5, so only their names tell which of them a field stands for.
  const opener = {
    $title: 'İbraname',
    mailToParams: { email: 'per@cari.example' },
    personelkodu: { _key: 5, personelkodu: '1002' },
    carikartkodu: { _key: 5, carikartkodu: '335.1002' },
  };
  const own = await open('per_ibraname', [lookup('personelkodu')], undefined, opener);
  expect([reportTitle(own), await fetchRecipient(own)]).toEqual(['İbraname 1002', 'per@cari.example']);
  // With no field for either record, nothing ties the report to them: the title stays bare and the
  // opener's address isn't used.
  const all = await open('per_ibraname', [field('param.tarih', '', 'date')], undefined, opener);
  expect([reportTitle(all), await fetchRecipient(all)]).toEqual(['İbraname', '']);
});

// In the second row `kodu2` stays empty, so the report isn't limited to customer 8. The third
// shows a report that proposes no address even for one customer.
test.each([
  ['scf1110a', ['_key'], 'cari8@cari.example'],
  ['scf1110a', ['_key', 'kodu2'], ''],
  ['scf9007a', ['_key'], ''],
])(
  '%s with %j of one customer: his address is proposed only if the report is about him alone',
  async (report, names, to) => {
    // The address is made from the requested key, so 'cari8' also proves that key 8 was asked for.
    const call = jest.spyOn(webservice, 'call').mockImplementation(async (_, args: any) => ({
      state: 'done',
      reply: { code: 200, result: { eposta: `cari${args.key}@cari.example` } } as any,
    }));
    const fields = names.map(name => lookup(name));
    const form = await open(report, fields);
    form.setAsUser('_key', { _key: 8 });
    expect(await fetchRecipient(form)).toBe(to);
    // Gives `call` its own behaviour back, so that later tests don't receive these replies.
    call.mockRestore();
  },
);

test('a report on buyers or on sellers sends only the filters of that side, and products by their codes', async () => {
  const form = await open('scf9007a', [
    combo('raporlamaturu', 'T', 'A', 'S'),
    ...['alicicarikartkodu1', 'alicicarikartkodu2', 'saticicarikartkodu1', 'saticicarikartkodu2'].map(name =>
      lookup(name),
    ),
    lookup('stokkartkodu1', 'mlookup'),
    lookup('stokkartkodu2', 'mlookup'),
  ]);
  // Keys and codes differ, which shows that products go out by `kod`, joined with commas, while
  // `saticicarikartkodu1` goes out by `_key`.
  const cards = [
    { _key: 7, kod: 'KRT-007' },
    { _key: 8, kod: 'KRT-008' },
  ];
  form.setAsUser('stokkartkodu1', cards);
  form.setAsUser('saticicarikartkodu1', { _key: 5 });
  // With 'A' the `alici` fields are sent as 'Z' and the `satici` fields with what they hold, 5 and
  // nothing; with 'S' it is the reverse.
  form.setAsUser('raporlamaturu', 'A');
  expect(await sent(form)).toMatchObject({
    stokkartkodu1: 'KRT-007,KRT-008',
    stokkartkodu2: 0,
    alicicarikartkodu1: 'Z',
    alicicarikartkodu2: 'Z',
    saticicarikartkodu1: 5,
    saticicarikartkodu2: '',
  });
  // The other way round nothing of the seller is left; the saved set brings him back.
  form.setAsUser('stokkartkodu1', []);
  const set = saved(form);
  form.setAsUser('raporlamaturu', 'S');
  expect(await sent(form)).toMatchObject({ alicicarikartkodu1: '', saticicarikartkodu1: 'Z' });
  // The set was saved under 'A' and brings that choice back along with the record, otherwise 5
  // would not be sent.
  form.emit('press:apply', set);
  expect(await sent(form)).toMatchObject({ alicicarikartkodu1: 'Z', saticicarikartkodu1: 5 });
});

test('a chosen record is removed when its field shows another list; a saved set restores it', async () => {
  const form = await open('scf9018a', [
    combo('satirturu', 'stokkartkodu', '_key_sis_ozelkod2', '_key_scf_marka'),
    lookup('_key_satir', 'mlookup'),
    lookup('stokkart1'),
  ]);
  form.setAsUser('stokkart1', { _key: 3 });
  // Comes before the record is chosen, because a change of `satirturu` empties `_key_satir`. It
  // also takes the 3 out of `stokkart1`, which is then sent as 0.
  form.setAsUser('satirturu', '_key_sis_ozelkod2');
  form.setAsUser('_key_satir', [{ _key: 4 }]);
  const set = saved(form);
  expect(await sent(form)).toMatchObject({ _key_satir: [4], stokkart1: 0 });
  form.setAsUser('satirturu', '_key_scf_marka');
  expect(await sent(form)).toMatchObject({ _key_satir: [] });
  form.setAsUser('satirturu', 'stokkartkodu');
  // For this choice the parameter is left out altogether, not sent as [].
  expect(await sent(form)).not.toHaveProperty('_key_satir');
  // Applied while `_key_satir` isn't even sent, the set must restore the choice as well as the
  // record that depends on it.
  form.emit('press:apply', set);
  expect(await sent(form)).toMatchObject({ satirturu: '_key_sis_ozelkod2', _key_satir: [4] });
});

test('several slips of a saved set are restored in a form where only one could be chosen', async () => {
  const form = await open('muh1201a', [combo('secim', 'tek', 'toplusecim'), lookup('fisno1')]);
  form.setAsUser('secim', 'toplusecim');
  // The field was created for one record; 'toplusecim' is what lets it take a list.
  form.setAsUser('fisno1', [{ _key: 1 }, { _key: 2 }]);
  const set = saved(form);
  form.setAsUser('secim', 'tek');
  // Of the two slips the first is left, sent as a bare key instead of a list.
  expect(await sent(form)).toMatchObject({ fisno1: 1 });
  form.emit('press:apply', set);
  expect(await sent(form)).toMatchObject({ fisno1: [1, 2] });
});

test('a saved set can’t change the user’s own salesperson', async () => {
  const people = [lookup('satiselemani1'), lookup('satiselemani2')];
  const form = await open('scf6000b', people, { _key: 9, kodu: 'P9' });
  expect(form.observableField('satiselemani1').get()).toMatchObject({
    field: { readonly: true },
    value: { kodu: 'P9' },
  });
  // The set names salesperson 1, but both fields still send the user's own key 9, also the one
  // that the set doesn't mention.
  form.emit('press:apply', { parameters: { satiselemani1: 1 } });
  expect(await sent(form)).toMatchObject({ satiselemani1: 9, satiselemani2: 9 });
});

test('“...” restores the first values, and a saved set also a choice with the key 0', async () => {
  const form = await open('scf1100a', [
    combo('depo', 5, 0),
    lookup('_key'),
    field('param.tarih', '', 'date'),
  ]);
  // 0 is the risky case: if it were taken for "no value", the set would lose it and `depo` would
  // stay at 5.
  form.setAsUser('depo', 0);
  const set = saved(form);
  form.setAsUser('tarih', '2026-01-01');
  form.setAsUser('_key', { _key: 3 });
  // Without a set, `depo` returns to 5 and the date is emptied, but the record in `_key` stays.
  form.emit('press:apply');
  expect(await sent(form)).toMatchObject({ depo: 5, tarih: '', _key: 3 });
  form.emit('press:apply', set);
  expect(await sent(form)).toMatchObject({ depo: 0 });
});
