import { useEffect, useRef, useState } from 'react';
import { findRowByKey, type Key, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { useOnReappear } from '@/core/navigation';
import type { Account, AccountRow, OverdueBalance } from '@/core/records/accounts';
import type { OperationTypeRow } from '@/core/records/system';
import { savedChanges } from '@/core/savedChanges';
import { useTakeLatest } from '@/core/takeLatest';
import { type CallArguments, rowsOf, webservice } from '@/core/webservice';
import type { Choice } from '@/framework/list/types';
import { type ValueOrReason, valueOrReason } from './visitRequests';

interface BalanceFilter {
  /** Upper operation type and branch; '' for all. */
  operationType: string;
  branch: string;
}

const fetchRows = async <R>(method: string, args?: CallArguments) =>
  rowsOf(await webservice.call<R[]>(method, args));

async function fetchBalances(key: Key, { operationType, branch }: BalanceFilter) {
  const own = {
    ...(operationType && { ustIslemTuruKeys: [operationType] }),
    ...(branch && { _key_sis_sube: BigInt(branch) }),
  };
  const params = {
    __where: [['_key', '=', key]],
    irsaliyeleriDahilEt: 'True',
    teslimolmamissiparisleridahilet: 'True',
    ...own,
  };
  const query = { filters: [], sorts: [], limit: 500, offset: 0, params };
  const [rows, due] = await Promise.all([
    fetchRows<AccountRow & { aws_url?: string }>('scf_carikart_listele', query),
    fetchRows<OverdueBalance>(methods.cariVadeBakiye, {
      key,
      params: { ...own, ...(branch && { _key_sis_sube: branch }) },
    }),
  ]);
  return { row: findRowByKey(rows, key), overdue: due && (due[0]?.vadesigecentutar ?? 0) };
}

/** An account as whoever visits it needs it. It reads itself again after whatever was stored meanwhile. */
export function useCustomer(componentId: string, key: Key, addressKey: Key) {
  const [account, setAccount] = useState<ValueOrReason<Account>>();
  const [balances, setBalances] = useState<Awaited<ReturnType<typeof fetchBalances>>>();
  const [filter, setFilter] = useState<BalanceFilter>({ operationType: '', branch: '' });
  const [operationTypes, setOperationTypes] = useState<Choice[]>([]);
  const changesAtLoad = useRef(savedChanges.count());
  const takeLatestAccount = useTakeLatest();
  const takeLatestBalances = useTakeLatest();

  const loadAccount = () =>
    takeLatestAccount(webservice.call<Account>('scf_carikart_getir', { key }).then(valueOrReason), answer =>
      // What is in view stays there when it can't be read anew.
      setAccount(now => ('reason' in answer && now && 'value' in now ? now : answer)),
    );
  const loadBalances = (wanted: BalanceFilter) => takeLatestBalances(fetchBalances(key, wanted), setBalances);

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

  const record = account && 'value' in account ? account.value : undefined;
  return {
    account: record,
    problem: account && 'reason' in account ? account.reason : undefined,
    address: record?.m_adresler.find(one => sameKey(one._key, addressKey)),
    balances,
    filter,
    types: operationTypes,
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
