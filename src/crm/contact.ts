import { hasKey, keyOf } from '@/core/keys';
import { moment } from '@/core/moment';
import { listArgs, rowsOf } from '@/core/webservice';
import type { Form, Rule } from '@/framework/form/types';
import { entryOf } from '@/framework/list/request';
import { searchesBefore } from '@/ui/lookup/lookup';

const CONTACT = '_key_sis_rehber_karti';

/** A contact who isn't `offered` for another account speaks for the one before. */
export const contactOf = (offered: (f: Form) => [string, string, unknown][]): Rule => ({
  on: '_key_scf_carikart',
  async run(f, io) {
    // Typed before, he may still be looked up.
    await Promise.allSettled(searchesBefore(moment()));
    const contact = keyOf(f.v[CONTACT]);
    if (!hasKey(contact)) return;
    const filters = [...offered(f), ['_key', '=', contact] as const].map(entryOf);
    const found = rowsOf(
      await io.call('sis_rehber_karti_listele', listArgs({ filters, limit: 1, offset: 0 })),
    );
    return found?.length === 0 ? { set: { [CONTACT]: null } } : undefined;
  },
});
