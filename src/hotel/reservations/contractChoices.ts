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

/** Both prices without a contract are 0 to the server; the form keeps apart what the user has chosen. */
const PRICE_BY_HAND = 'elle';
const CHOICES_WITHOUT_CONTRACT: [string | number, string][] = [
  [0, 'Manuel Fiyat (Sabit)'],
  [PRICE_BY_HAND, 'Manuel Fiyat (Elle)'],
];

/** The contract's key, 0 without one. */
export const contractKey = (values: Pick<NewValues<Reservation>, '_key_ote_acenta_kontrat'>): Key | 0 => {
  const key = keyOf(values._key_ote_acenta_kontrat);
  return hasKey(key) && key !== PRICE_BY_HAND ? key : 0;
};

/** A contract as the list or a reservation has it. */
type ListedContract = Partial<
  Pick<AgencyContractRow, '_key' | 'baslangictarihi' | 'bitistarihi' | 'kontratno' | 'dovizadi'>
> & { _key_sis_doviz?: Linked | Key | null };

const day = (text: unknown) => String(text ?? '').slice(0, 10);
const createContractChoice = (row: ListedContract): ContractChoice => ({
  key: keyText(row._key),
  label: `${day(row.baslangictarihi)} - ${day(row.bitistarihi)} (${row.kontratno})/${row.dovizadi ?? ''}`,
  currency: keyOf(row._key_sis_doviz),
});

/** A stored reservation keeps its contract, also when that has ended since. */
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

const knownContracts = (form: Form<Reservation>): ContractChoice[] => {
  const active: ContractChoice[] = form.values.$contracts ?? [];
  const stored =
    sameKey(keyOf(form.record._key_ote_acenta), keyOf(form.values._key_ote_acenta)) && storedContract(form);
  return stored && !active.some(one => one.key === stored.key) ? [...active, stored] : active;
};

export const contractChoices = (form: Form<Reservation>): [string | number, string][] => [
  ...CHOICES_WITHOUT_CONTRACT,
  ...knownContracts(form).map(({ key, label }): [string, string] => [key, label]),
];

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

const PRICE_FIELDS = ['_key_ote_acenta_kontrat', '_key_sis_doviz', 'odafiyati'];

/** An agency brings its contracts, the newest is taken, and that brings its currency. */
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
      const found = async () => {
        const $contracts = await fetchContracts(keyOf(value), app);
        // Who has set a price or a currency meanwhile goes on without a contract: it would replace both.
        const isAgencyNewest = form.lastSetByUser('_key_ote_acenta', ...PRICE_FIELDS) === '_key_ote_acenta';
        const newest = isAgencyNewest ? $contracts?.at(-1) : undefined;
        return { set: { $contracts, ...(newest && { _key_ote_acenta_kontrat: newest.key }) } };
      };
      return { set: { $contracts: [], _key_ote_acenta_kontrat: 0 }, later: found() };
    },
  },
  {
    on: '_key_ote_acenta_kontrat',
    alsoRunsFor: 'form',
    run(form) {
      const key = contractKey(form.values);
      // The price that was agreed without a contract is still there, and in its own currency.
      const { _key_sis_doviz, $uncontracted = _key_sis_doviz } = form.values;
      if (!hasKey(key)) return { set: { _key_sis_doviz: $uncontracted, $uncontracted: undefined } };
      const chosen = knownContracts(form).find(one => sameKey(one.key, key));
      return chosen && hasKey(chosen.currency)
        ? { set: { _key_sis_doviz: chosen.currency, $uncontracted } }
        : undefined;
    },
  },
];
