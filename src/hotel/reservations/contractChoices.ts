import { hasKey, type Key, keyOf, keyText, sameKey } from '@/core/keys';
import type { AgencyContract, AgencyContractRow, Reservation } from '@/core/records/hotel';
import type { Linked } from '@/core/records/values';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { FieldRule, Form, NewValues } from '@/framework/form/types';

interface ContractChoice {
  key: string;
  label: string;
  currency: Key;
}

/** The choice of a price that is typed. The server knows it as 0, like the one before. */
const PRICE_BY_HAND = 'elle';
/** The two ways to set a price without a contract. */
const CHOICES_WITHOUT_CONTRACT: [string | number, string][] = [
  [0, 'Manuel Fiyat (Sabit)'],
  [PRICE_BY_HAND, 'Manuel Fiyat (Elle)'],
];

/** Returns the key of the reservation's contract, 0 if it has none. */
export const contractKey = (values: Pick<NewValues<Reservation>, '_key_ote_acenta_kontrat'>): Key | 0 => {
  const key = keyOf(values._key_ote_acenta_kontrat);
  return hasKey(key) && key !== PRICE_BY_HAND ? key : 0;
};

/** A contract as the list or a reservation has it. */
type ListedContract = Partial<
  Pick<AgencyContractRow, '_key' | 'baslangictarihi' | 'bitistarihi' | 'kontratno' | 'dovizadi'>
> & { _key_sis_doviz?: Linked | Key | null };

/** Returns the day of a date with or without a time. */
const day = (text: unknown) => String(text ?? '').slice(0, 10);
/** Returns a contract as a choice: "2026-01-01 - 2026-12-31 (KNT-1)/USD". */
const createContractChoice = (row: ListedContract): ContractChoice => ({
  key: keyText(row._key),
  label: `${day(row.baslangictarihi)} - ${day(row.bitistarihi)} (${row.kontratno})/${row.dovizadi ?? ''}`,
  currency: keyOf(row._key_sis_doviz),
});

/**
 * Returns the contract with which the reservation is stored, also if it has ended since, and whatever is chosen in the
 * form now. Undefined if it is stored without one, or is new.
 */
function storedContract(form: Form<Reservation>): ContractChoice | undefined {
  const stored = form.record._key_ote_acenta_kontrat;
  return hasKey(keyOf(stored))
    ? createContractChoice({
        _key_sis_doviz: form.record._key_sis_doviz,
        ...(Object(stored) as Linked<AgencyContract>),
        _key: keyOf(stored),
      })
    : undefined;
}

/**
 * Returns the contracts to choose from for the chosen agency: the active ones, once they are fetched, and the one with
 * which the reservation is stored, if the agency is still the same.
 */
const knownContracts = (form: Form<Reservation>): ContractChoice[] => {
  const active: ContractChoice[] = form.values.$contracts ?? [];
  const stored =
    sameKey(keyOf(form.record._key_ote_acenta), keyOf(form.values._key_ote_acenta)) && storedContract(form);
  return stored && !active.some(one => one.key === stored.key) ? [...active, stored] : active;
};

/** Returns the choices for the contract: two without one, and the agency's contracts. */
export const contractChoices = (form: Form<Reservation>): [string | number, string][] => [
  ...CHOICES_WITHOUT_CONTRACT,
  ...knownContracts(form).map(({ key, label }): [string, string] => [key, label]),
];

/**
 * Fetches the active contracts of an agency, as the server sorts them: the newest last. [] also if no agency is chosen.
 * Undefined without an answer, of which the user was told.
 */
async function fetchContracts(agency: unknown, app: AppServices): Promise<ContractChoice[] | undefined> {
  if (!hasKey(agency)) return [];
  const filterDefault = [
    { field: 'durum', value: 'A', operator: '=' },
    { field: '_key_ote_acenta', value: agency, operator: '=' },
  ];
  const rows = resultOf(
    await app.callServer<AgencyContractRow[]>('ote_acente_kontrat_listele', { filterDefault }),
  );
  return rows?.filter(row => sameKey(keyOf(row._key_ote_acenta), agency)).map(createContractChoice);
}

/** Fields that the user sets to agree on a price. */
const PRICE_FIELDS = ['_key_ote_acenta_kontrat', '_key_sis_doviz', 'odafiyati'];

/**
 * When an agency is chosen, its newest contract is taken, and the contract's currency. Without a contract the currency
 * from before comes back.
 */
export const contractRules: FieldRule<Reservation>[] = [
  {
    on: 'open',
    async run(form, app) {
      const agency = keyOf(form.values._key_ote_acenta);
      return hasKey(agency) ? { set: { $contracts: await fetchContracts(agency, app) } } : undefined;
    },
  },
  {
    on: '_key_ote_acenta',
    run(form, app, { value }) {
      const fetchAndTakeNewest = async () => {
        const $contracts = await fetchContracts(keyOf(value), app);
        // If the user has set a price or currency meanwhile, no contract is taken, because it would replace both.
        const isAgencyNewest = form.lastSetByUser('_key_ote_acenta', ...PRICE_FIELDS) === '_key_ote_acenta';
        const newest = isAgencyNewest ? $contracts?.at(-1) : undefined;
        return { set: { $contracts, ...(newest && { _key_ote_acenta_kontrat: newest.key }) } };
      };
      return { set: { $contracts: [], _key_ote_acenta_kontrat: 0 }, later: fetchAndTakeNewest() };
    },
  },
  {
    on: '_key_ote_acenta_kontrat',
    alsoRunsFor: 'form',
    run(form) {
      const key = contractKey(form.values);
      // The price without a contract is still there, so its currency has to be, too.
      const { _key_sis_doviz, $uncontracted = _key_sis_doviz } = form.values;
      if (!hasKey(key)) return { set: { _key_sis_doviz: $uncontracted, $uncontracted: undefined } };
      const chosen = knownContracts(form).find(one => sameKey(one.key, key));
      return chosen && hasKey(chosen.currency)
        ? { set: { _key_sis_doviz: chosen.currency, $uncontracted } }
        : undefined;
    },
  },
];
