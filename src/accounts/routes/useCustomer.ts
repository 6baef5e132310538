import { useEffect, useRef, useState } from 'react';
import { findRowByKey, type Key, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { useOnReappear } from '@/core/navigation';
import type { Account, AccountCardAddress, AccountRow, OverdueBalance } from '@/core/records/accounts';
import type { OperationTypeRow } from '@/core/records/system';
import type { Decimal } from '@/core/records/values';
import { savedChanges } from '@/core/savedChanges';
import { useTakeLatest } from '@/core/takeLatest';
import { type CallArguments, rowsOf, webservice } from '@/core/webservice';
import type { Choice } from '@/framework/list/types';
import { type ValueOrReasonToShow, valueOrReason } from './visitRequests';

/** Which bookings count for the balances. */
interface BalanceFilter {
  /** Key of the upper operation type; '' for all. */
  operationType: string;
  /** Key of the branch; '' for all. */
  branch: string;
}

const fetchRows = async <R>(method: string, args?: CallArguments) =>
  rowsOf(await webservice.call<R[]>(method, args));

interface Balances {
  /** The account's row in the list of accounts, from which `balancesOf` computes. Undefined if it couldn't be read. */
  row?: AccountRow & { aws_url?: string };
  /** Amount in the main currency whose due date has passed. Undefined if it couldn't be read. */
  overdue?: Decimal | 0;
}

/** Fetches what an account owes, counted by the filter. The user has been told of what couldn't be read. */
async function fetchBalances(key: Key, { operationType, branch }: BalanceFilter): Promise<Balances> {
  const restrictions = {
    ...(operationType && { ustIslemTuruKeys: [operationType] }),
    ...(branch && { _key_sis_sube: BigInt(branch) }),
  };
  const params = {
    __where: [['_key', '=', key]],
    irsaliyeleriDahilEt: 'True',
    teslimolmamissiparisleridahilet: 'True',
    ...restrictions,
  };
  const query = { filters: [], sorts: [], limit: 500, offset: 0, params };
  const [rows, due] = await Promise.all([
    fetchRows<AccountRow & { aws_url?: string }>('scf_carikart_listele', query),
    fetchRows<OverdueBalance>(methods.cariVadeBakiye, {
      key,
      params: { ...restrictions, ...(branch && { _key_sis_sube: branch }) },
    }),
  ]);
  return { row: findRowByKey(rows, key), overdue: due && (due[0]?.vadesigecentutar ?? 0) };
}

export interface CustomerState {
  /** Undefined until it is read. */
  account?: Account;
  /** Why the account couldn't be read, as a text to show. */
  problem?: string;
  /** The visited address. Undefined until the account is read, or if it has no such address any more. */
  address?: AccountCardAddress;
  /** Undefined until they are read. */
  balances?: Balances;
  filter: BalanceFilter;
  /** Key and name of the upper operation types. */
  operationTypes: Choice[];
  /** Changes a part of the filter and reads the balances again. */
  changeFilter(part: Partial<BalanceFilter>): void;
  /** Reads account and balances again. */
  reload(): void;
}

/**
 * Fetches an account, one of its addresses and its balances. Fetches them again by itself when the user comes back to
 * the screen and anything was saved meanwhile; an account that is shown stays if that fails.
 */
export function useCustomer(componentId: string, key: Key, addressKey: Key): CustomerState {
  const [account, setAccount] = useState<ValueOrReasonToShow<Account>>();
  const [balances, setBalances] = useState<Balances>();
  const [filter, setFilter] = useState<BalanceFilter>({ operationType: '', branch: '' });
  const [operationTypes, setOperationTypes] = useState<Choice[]>([]);
  const changesAtLoad = useRef(savedChanges.count());
  const takeLatestAccount = useTakeLatest();
  const takeLatestBalances = useTakeLatest();

  const record = account && 'value' in account ? account.value : undefined;
  const loadAccount = () => {
    // The page has no place for a refusal while it shows an account.
    const options = { callerShowsRefusal: !record };
    const reading = webservice.call<Account>('scf_carikart_getir', { key }, options).then(valueOrReason);
    return takeLatestAccount(reading, answer =>
      setAccount(now => ('reason' in answer && now && 'value' in now ? now : answer)),
    );
  };
  const loadBalances = (newFilter: BalanceFilter) =>
    takeLatestBalances(fetchBalances(key, newFilter), setBalances);

  useEffect(() => {
    void loadAccount();
    void loadBalances(filter);
    void fetchRows<OperationTypeRow>(methods.ustIslem).then(rows =>
      setOperationTypes((rows ?? []).map((row): Choice => [keyText(row._key), row.aciklama])),
    );
  }, [key]);
  useOnReappear(componentId, () => {
    if (changesAtLoad.current === savedChanges.count()) return;
    changesAtLoad.current = savedChanges.count();
    void loadAccount();
    void loadBalances(filter);
  });

  return {
    account: record,
    problem: account && 'reason' in account ? account.reason : undefined,
    address: record?.m_adresler.find(one => sameKey(one._key, addressKey)),
    balances,
    filter,
    operationTypes,
    changeFilter(part: Partial<BalanceFilter>) {
      const next = { ...filter, ...part };
      setFilter(next);
      void loadBalances(next);
    },
    reload() {
      setAccount(undefined);
      void loadAccount();
      void loadBalances(filter);
    },
  };
}
