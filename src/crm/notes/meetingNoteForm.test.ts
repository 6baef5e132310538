import { saveInTest } from '@/framework/form/testing';
import { company } from '../../../demo-server/testing.ts';
import { MeetingNoteForm } from './meetingNoteForm';

const there = company();

test('a note keeps an order that was chosen before its customer', async () => {
  const [order] = there.result('scf_siparis_listele', { limit: 1 });
  const { _key_scf_carikart } = order;
  const edits = { _key_scf_siparis: order, _key_scf_carikart: { _key: _key_scf_carikart }, note: 'Arandı' };
  const { body } = await saveInTest(MeetingNoteForm.def, { mod: 'New' }, { server: there.send }, edits);
  expect(body).toMatchObject({ _key_scf_siparis: order._key, _key_scf_carikart });
});
