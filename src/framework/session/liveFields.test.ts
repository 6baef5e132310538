import { FormModel } from '../form/model';
import { field, page } from '../form/template';
import { testIo } from '../form/testing';
import type { Values } from '../form/types';
import { LiveFields } from './liveFields';

/** A header of three fields whose server answers when the test says so. */
function header() {
  const stored: Values = { tarih: '1', kur: '40', not: '' };
  const open: Record<string, () => void> = {};
  const live: LiveFields = new LiveFields(
    () => form,
    () => stored,
  );
  const form: FormModel = new FormModel(
    {
      code: 'Belge',
      rules: [
        live.rule,
        {
          on: Object.keys(stored),
          run: (_f, _io, { field: name, value }) =>
            live.send(name, async () => {
              await new Promise<void>(go => (open[name] = go));
              stored[name] = value;
              // The server has the day's rate at hand.
              if (name === 'tarih') stored.kur = '41';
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
  expect(await answers('tarih')).toEqual({ tarih: '2', kur: '41', not: 'Acil' });
  form.leave('not');
  form.choose('tarih', '3');
  form.choose('kur', '42');
  expect(await answers('not')).toEqual({ tarih: '3', kur: '42', not: 'Acil' });
  expect(await answers('tarih')).toEqual({ tarih: '3', kur: '42', not: 'Acil' });
  expect(await answers('kur')).toEqual({ tarih: '3', kur: '42', not: 'Acil' });
});

test('a change that is held up by a question is shown once it is through, whatever came after it', async () => {
  const { form, answers } = header();
  form.choose('tarih', '2');
  form.choose('not', 'Acil');
  expect(await answers('not')).toEqual({ tarih: '2', kur: '40', not: 'Acil' });
  expect(await answers('tarih')).toEqual({ tarih: '2', kur: '41', not: 'Acil' });
});
