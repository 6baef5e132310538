import type { EditedServiceForm } from '@/core/records/service';
import type { User } from '@/core/records/system';
import type { Decimal, Linked } from '@/core/records/values';

/** The values of an open service form: those of the server, and what only the form has. */
export interface ServiceFormValues
  extends Omit<EditedServiceForm, 'teslimalanpersonel' | 'teslimedenpersonel'> {
  /** The user who has taken the device in. */
  teslimalanpersonel: Linked<User> | '';
  /** The user who has handed the device back. */
  teslimedenpersonel: Linked<User> | '';
  /** What the customer pays for purchased services, without VAT. */
  disalhizmet: Decimal;
  /** What the customer pays together, without VAT. */
  net: Decimal;
}

/** Names of a service form's fields on the server. */
export const ACCOUNT = '_key_scf_carikart';
/** The device that is repaired, by its serial number. */
export const DEVICE = '_key_scf_serilot';
export const FORM_TYPE = '_key_shy_servisformu_tipi';
/** The step at which the form is, see `ServiceStep`. */
export const STEP = '_key_shy_servisformu_tipi_sureci';
export const DEPARTMENT = '_key_sis_departman';
export const BRANCH = '_key_sis_sube';
/** The warehouse that the parts leave. */
export const PARTS_WAREHOUSE = '_key_sis_depo_kullanilan';
/** The warehouse in which the device is kept, and `PARTS_WAREHOUSE`. A branch's default warehouse is set in both. */
export const WAREHOUSES = ['_key_sis_depo', PARTS_WAREHOUSE] as const;
/** The type of the dispatch note with which the parts leave the stock. */
export const DISPATCH_NOTE_TYPE = 'irsaliye_cikis_fisturu';
/** Who has taken the device in, and who has handed it back. The server stores their names, no keys. */
export const STAFF_FIELDS = ['teslimalanpersonel', 'teslimedenpersonel'] as const;
/** Readings of the device, such as a counter. What each one means is a parameter of the company. */
export const READING_FIELDS = [
  'degerokuma1',
  'degerokuma2',
  'degerokuma3',
  'degerokuma4',
  'degerokuma5',
] as const;
