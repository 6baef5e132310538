/*
 * Builds form rules that run when `_key_scf_carikart` changes and ask the server whether the
 * record in another field still fits the conditions that `offered` gives for the new account.
 */
import { hasKey, keyOf } from '@/core/keys';
import { moment } from '@/core/moment';
import { listArgs, rowsOf } from '@/core/webservice';
import type { Form, Rule } from '@/framework/form/types';
import { entryOf } from '@/framework/list/request';
import { searchesBefore } from '@/ui/lookup/lookup';

type Offered = (f: Form) => [string, string, unknown][];

/** What isn't `offered` for another account belongs to the one before. */
export const ofAccount = (field: string, list: string, offered: Offered): Rule => ({
  on: '_key_scf_carikart',
  async run(f, io) {
    // Typed before, it may still be looked up.
    await Promise.allSettled(searchesBefore(moment()));
    // Read only after the wait, because a pending search may still fill the field.
    const key = keyOf(f.v[field]);
    if (!hasKey(key)) return;
    const filters = [...offered(f), ['_key', '=', key] as const].map(entryOf);
    const found = rowsOf(await io.call(list, listArgs({ filters, limit: 1, offset: 0 }), { silent: true }));
    // Only an empty list empties the field. Without a list `found?.length` is undefined, and the
    // value stays.
    return found?.length === 0 ? { set: { [field]: null } } : undefined;
  },
});

export const contactOf = (offered: Offered): Rule =>
  ofAccount('_key_sis_rehber_karti', 'sis_rehber_karti_listele', offered);
