/*
 * Runs single rows through recordAccess to check when a line's document opens only for looking,
 * and which message comes with that. An accepted order is locked without a message, a locked offer
 * with one.
 */
import { recordAccess } from '@/framework/list/openRecord';
import type { ListDefinition, RecordForm, Row } from '@/framework/list/types';
import { Scf2270, Scf2510 } from './lines';
import { Scf6630, Scf6640 } from './variants';

test.each<[string, ListDefinition, Row, looks: boolean, message: string]>([
  ['an order', Scf2270.functional.def, { onay: 'TEKLIF' }, false, ''],
  ['an accepted order', Scf2270.functional.def, { onay: 'KABUL' }, true, ''],
  ['an accepted order in variants', Scf6630.def, { onay: 'KABUL' }, true, ''],
  ['an offer', Scf2510.functional.def, { onay: 'KABUL', siparisbilgi: '' }, false, ''],
  ['an ordered offer', Scf2510.functional.def, { siparisdurum: '+ Siparis Tamam.' }, true, 'scf00770'],
  ['an ordered offer in variants', Scf6640.def, { _key_scf_siparis_kalemi_bagli: 5n }, true, 'scf00770'],
  ['an accepted offer in variants', Scf6640.def, { onay: 'KABUL' }, true, 'scf00770.1'],
])('by what its line says, %s', (_, { record }, row, looks, message) => {
  // The last argument answers true to whatever is asked, so only the row can lead to look.
  const { look, messages } = recordAccess(row, record as RecordForm, () => true);
  expect([look, messages.join()]).toEqual([looks, message]);
});
