/*
 * Checks in the note form and the task form that a contact survives the choice of a fitting
 * customer and is emptied by the choice of another. A fake reply stands in for the server's
 * contact list, and the form is driven as a user would.
 */
import { OpenForm } from '@/framework/form/openForm';
import { field, page } from '@/framework/form/template';
import { createTestServices } from '@/framework/form/testing';
import { MeetingNoteForm } from './notes/meetingNoteForm';
import { TaskForm } from './tasks/taskForm';

const [CAFE, HARBOUR, SELIN] = [2, 8, 60];
const names = ['_key_scf_carikart', '_key_sis_rehber_karti'];

test.each([
  ['a note', MeetingNoteForm.def],
  ['a task', TaskForm.def],
])('the contact person of %s is emptied when another customer is chosen', async (_, def) => {
  const app = createTestServices({
    replies: {
      sis_dinamik_ekran_getir: [
        page(
          'Genel',
          names.map(name => field(`x.${name}`, name, 'lookup')),
        ),
      ],
      // Finds Selin unless a condition has the value "8", the key of `HARBOUR` as text. A number
      // in the filter wouldn't match.
      sis_rehber_karti_listele: ({ filters }: any) =>
        filters.some((one: any) => one.value === String(HARBOUR)) ? [] : [{ _key: SELIN }],
    },
  });
  const open = new OpenForm(def, { mod: 'New' }, app, () => {});
  await open.load();
  const form = open.form!;
  // The user may choose the contact before the customer.
  form.setAsUser('_key_sis_rehber_karti', { _key: SELIN });
  form.setAsUser('_key_scf_carikart', { _key: CAFE });
  // The rule asks the server asynchronously, so the value may be judged only after this wait.
  await form.waitForRules();
  expect(form.values._key_sis_rehber_karti).toEqual({ _key: SELIN });
  form.setAsUser('_key_scf_carikart', { _key: HARBOUR });
  await form.waitForRules();
  expect(form.values._key_sis_rehber_karti).toBeNull();
});
