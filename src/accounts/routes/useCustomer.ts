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
import { type Answer, answerOf } from './calls';

interface BalanceFilter {
  /** Upper operation type and branch; '' for all. */
  type: string;
  branch: string;
}

const listOf = async <R>(method: string, args?: CallArguments) =>
  rowsOf(await webservice.call<R[]>(method, args));

async function readBalances(key: Key, { type, branch }: BalanceFilter) {
  const own = {
    ...(type && { ustIslemTuruKeys: [type] }),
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
    listOf<AccountRow & { aws_url?: string }>('scf_carikart_listele', query),
    listOf<OverdueBalance>(methods.cariVadeBakiye, {
      key,
      params: { ...own, ...(branch && { _key_sis_sube: branch }) },
    }),
  ]);
  return { row: findRowByKey(rows, key), overdue: due && (due[0]?.vadesigecentutar ?? 0) };
}

/** An account as whoever visits it needs it. It reads itself again after whatever was stored meanwhile. */
export function useCustomer(componentId: string, key: Key, addressKey: Key) {
  const [account, setAccount] = useState<Answer<Account>>();
  const [balances, setBalances] = useState<Awaited<ReturnType<typeof readBalances>>>();
  const [filter, setFilter] = useState<BalanceFilter>({ type: '', branch: '' });
  const [types, setTypes] = useState<Choice[]>([]);
  const seen = useRef(savedChanges.count());
  const newestAccount = useTakeLatest();
  const newestSums = useTakeLatest();

  const readAccount = () =>
    newestAccount(webservice.call<Account>('scf_carikart_getir', { key }).then(answerOf), answer =>
      // What is in view stays there when it can't be read anew.
      setAccount(now => ('reason' in answer && now && 'value' in now ? now : answer)),
    );
  const readSums = (wanted: BalanceFilter) => newestSums(readBalances(key, wanted), setBalances);

  useEffect(() => {
    void readAccount();
    void readSums(filter);
    void listOf<OperationTypeRow>(methods.ustIslem).then(rows =>
      setTypes((rows ?? []).map((row): Choice => [keyText(row._key), row.aciklama])),
    );
  }, [key]);
  useOnReappear(componentId, () => {
    if (seen.current === savedChanges.count()) return;
    seen.current = savedChanges.count();
    void readAccount();
    void readSums(filter);
  });

  const record = account && 'value' in account ? account.value : undefined;
  return {
    account: record,
    problem: account && 'reason' in account ? account.reason : undefined,
    address: record?.m_adresler.find(one => sameKey(one._key, addressKey)),
    balances,
    filter,
    types,
    choose(part: Partial<BalanceFilter>) {
      const next = { ...filter, ...part };
      setFilter(next);
      void readSums(next);
    },
    reload() {
      setAccount(undefined);
      void readAccount();
      void readSums(filter);
    },
  };
}
