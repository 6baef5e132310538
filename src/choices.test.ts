import { data } from '@/core/data';
import { keyText } from '@/core/keys';
import { OpenForm } from '@/framework/form/open';
import { choicesOf, valueName } from '@/framework/form/template';
import { testIo } from '@/framework/form/testing';
import { outside } from '@/framework/io';
import { declaredScreens } from '../demo-server/declared.ts';
import { company, formsOf } from '../demo-server/testing.ts';

const forms = formsOf(declaredScreens(require));
/** Units come with the goods, records with what is chosen before. */
const LATER = /_birimleri$|_surec$/;

// One describes every choice, the other leaves branches, warehouses and fixed lists to the app.
test.each([
  [1, 'satis', 'Merkez'],
  [2, 'satis', 'Şube 017 Van'],
])('in company %i %s finds all choices in each form, and begins in %s', async (code, user, own) => {
  const { send, session } = company(user, code);
  Object.assign(data, await session());
  const lacking: string[] = [];
  const branches = new Set<unknown>();
  for (const [name, def] of forms) {
    const io = { ...testIo({ server: send }), session: outside.session };
    const open = new OpenForm(def, { mod: 'New' }, io, () => {});
    await open.load();
    await open.form?.settle();
    for (const field of open.form?.shownFields.filter(one => one.widgettype === 'combo') ?? []) {
      const value = valueName(field.fieldname);
      const choices = choicesOf(field);
      if (!choices.length && !LATER.test(value)) lacking.push(`${name} ${value}`);
      if (field.specialwidgetinittype === 'subeler')
        branches.add(choices.find(([key]) => keyText(key) === keyText(open.form!.v[value]))?.[1]);
    }
  }
  expect(lacking).toEqual([]);
  expect([...branches]).toEqual([own]);
});
