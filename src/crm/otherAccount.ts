import { hasKey, keyOf } from '@/core/keys';
import type { MeetingNote } from '@/core/records/crm';
import { nextTimestamp } from '@/core/timestamp';
import { listArguments, rowsOf } from '@/core/webservice';
import type { FieldRule, Form } from '@/framework/form/types';
import { toFilterEntry } from '@/framework/list/listRequest';
import { lookupsBefore } from '@/ui/lookup/lookup';

type AboutAccount = Pick<MeetingNote, '_key_scf_carikart'>;
/** Returns the conditions for records that belong to the account in the form; [] while no account is chosen. */
type FilterOfAccount = (form: Form<AboutAccount>) => [string, string, unknown][];

/**
 * Creates a rule for forms about an account: when the user chooses another one, asks the server with `listMethod`
 * whether the record in `field` belongs to it, and if not empties the field. He is neither asked nor told. Without an
 * answer the value stays.
 */
export const emptyIfOfOtherAccount = (
  field: string,
  listMethod: string,
  filterOfAccount: FilterOfAccount,
): FieldRule => ({
  on: '_key_scf_carikart',
  async run(form, app) {
    // The field's own record may still be looked up.
    await Promise.allSettled(lookupsBefore(nextTimestamp()));
    const key = keyOf(form.values[field]);
    if (!hasKey(key)) return;
    const filters = [...filterOfAccount(form), ['_key', '=', key] as const].map(toFilterEntry);
    const found = rowsOf(
      await app.callServer(listMethod, listArguments({ filters, limit: 1, offset: 0 }), { silent: true }),
    );
    return found?.length === 0 ? { set: { [field]: null } } : undefined;
  },
});

/** The same for the contact person. */
export const emptyContactOfOtherAccount = (filterOfAccount: FilterOfAccount): FieldRule =>
  emptyIfOfOtherAccount('_key_sis_rehber_karti', 'sis_rehber_karti_listele', filterOfAccount);
