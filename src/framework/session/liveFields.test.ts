import { FormModel } from '../form/model';
import { field, page } from '../form/template';
import { testIo } from '../form/testing';
import type { Values } from '../form/types';
import { LiveFields } from './liveFields';

/** A header whose server answers when the test says so. */
function header() {
  const stored: Values = { tarih: '1', _key_sis_doviz: 1, dovizkuru: '40', not: '' };
  const open: Record<string, () => void> = {};
  const live: LiveFields = new LiveFields(
    () => form,
    () => stored,
  );
  const form: FormModel = new FormModel(
    {
      code: 'Belge',
      rules: [
        ...live.rules,
        {
          on: Object.keys(stored),
          run: (_f, _io, { field: name, value }) =>
            live.send(name, async () => {
              await new Promise<void>(go => (open[name] = go));
              stored[name] = value;
              // The server has the day's rate at hand.
              if (name === 'tarih' || name === '_key_sis_doviz') stored.dovizkuru = '41';
            }),
        },
      ],
    },
    {
      mode: 'Modify',
      record: stored,
      pages: [
        page(
          'Genel',
          Object.keys(stored).map(name => field(name, name)),
        ),
      ],
    },
    testIo().session(),
    () => testIo(),
  );
  const answers = async (name: string) => {
    open[name]!();
    await new Promise(setImmediate);
    return { ...form.v };
  };
  return { form, answers };
}

test('an answer shows what the server made of a change, and leaves alone what was typed since', async () => {
  const { form, answers } = header();
  form.choose('tarih', '2');
  form.type('not', 'Acil');
  expect(await answers('tarih')).toMatchObject({ tarih: '2', dovizkuru: '41', not: 'Acil' });
  form.leave('not');
  form.choose('tarih', '3');
  form.choose('dovizkuru', '42');
  expect(await answers('not')).toMatchObject({ tarih: '3', dovizkuru: '42', not: 'Acil' });
  expect(await answers('tarih')).toMatchObject({ tarih: '3', dovizkuru: '42', not: 'Acil' });
  expect(await answers('dovizkuru')).toMatchObject({ tarih: '3', dovizkuru: '42', not: 'Acil' });
});

test('a change that is held up by a question is shown once it is through, whatever came after it', async () => {
  const { form, answers } = header();
  form.choose('tarih', '2');
  form.choose('not', 'Acil');
  expect(await answers('not')).toMatchObject({ tarih: '2', dovizkuru: '40', not: 'Acil' });
  expect(await answers('tarih')).toMatchObject({ tarih: '2', dovizkuru: '41', not: 'Acil' });
});

test('the rate of another currency is gone at once, and one can be typed before the server’s comes', async () => {
  const { form, answers } = header();
  form.choose('_key_sis_doviz', 2);
  expect(form.v.dovizkuru).toBeNull();
  form.choose('dovizkuru', '42');
  expect(await answers('_key_sis_doviz')).toMatchObject({ _key_sis_doviz: 2, dovizkuru: '42' });
  expect(await answers('dovizkuru')).toMatchObject({ dovizkuru: '42' });
  form.choose('_key_sis_doviz', 3);
  expect(await answers('_key_sis_doviz')).toMatchObject({ _key_sis_doviz: 3, dovizkuru: '41' });
});
