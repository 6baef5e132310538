/*
 * Saves a note through the demo company's server to check that the rules on the account don't
 * empty an order that belongs to it.
 */
import { saveInTest } from '@/framework/form/testing';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { MeetingNoteForm } from './meetingNoteForm';

const demo = createDemoCompany();

test('a note keeps an order that was chosen before its customer', async () => {
  const [order] = demo.fetchResult('scf_siparis_listele', { limit: 1 });
  const { _key_scf_carikart } = order;
  // The customer is taken from the order itself, so the rule's search for both keys should find
  // the order.
  const edits = { _key_scf_siparis: order, _key_scf_carikart: { _key: _key_scf_carikart }, note: 'Arandı' };
  const { body } = await saveInTest(MeetingNoteForm.def, { mod: 'New' }, { server: demo.callServer }, edits);
  expect(body).toMatchObject({ _key_scf_siparis: order._key, _key_scf_carikart });
});
