import { useEffect, useRef, useState } from 'react';
import { changes } from '@/core/changes';
import { type Key, keyText, sameKey, withKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { useAppeared } from '@/core/navigation';
import { useNewest } from '@/core/newest';
import { type Args, rowsOf, webservice } from '@/core/webservice';
import type { Choice, Row } from '@/framework/list/types';
import { type Answer, answerOf } from './calls';

interface BalanceFilter {
  /** Upper operation type and branch; '' for all. */
  type: string;
  branch: string;
}

const listOf = async (method: string, args?: Args) => {
  return rowsOf(await webservice.call<Row[]>(method, args));
};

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
    listOf('scf_carikart_listele', query),
    listOf(methods.cariVadeBakiye, {
      key,
      params: { ...own, ...(branch && { _key_sis_sube: branch }) },
    }),
  ]);
  return { row: withKey(rows, key), overdue: due && (due[0]?.vadesigecentutar ?? 0) };
}

/** An account as whoever visits it needs it. It reads itself again after whatever was stored meanwhile. */
export function useCustomer(componentId: string, key: Key, addressKey: Key) {
  const [account, setAccount] = useState<Answer<Row>>();
  const [balances, setBalances] = useState<Awaited<ReturnType<typeof readBalances>>>();
  const [filter, setFilter] = useState<BalanceFilter>({ type: '', branch: '' });
  const [types, setTypes] = useState<Choice[]>([]);
  const seen = useRef(changes.count());
  const newestAccount = useNewest();
  const newestSums = useNewest();

  const readAccount = () =>
    newestAccount(webservice.call<Row>('scf_carikart_getir', { key }).then(answerOf), answer =>
      // What is in view stays there when it can't be read anew.
      setAccount(now => ('reason' in answer && now && 'value' in now ? now : answer)),
    );
  const readSums = (wanted: BalanceFilter) => newestSums(readBalances(key, wanted), setBalances);

  useEffect(() => {
    void readAccount();
    void readSums(filter);
    void listOf(methods.ustIslem).then(rows =>
      setTypes((rows ?? []).map((row): Choice => [keyText(row._key), row.aciklama])),
    );
  }, [key]);
  useAppeared(componentId, () => {
    if (seen.current === changes.count()) return;
    seen.current = changes.count();
    void readAccount();
    void readSums(filter);
  });

  const record = account && 'value' in account ? account.value : undefined;
  return {
    account: record,
    problem: account && 'reason' in account ? account.reason : undefined,
    address: (record?.m_adresler as Row[] | undefined)?.find(one => sameKey(one._key, addressKey)),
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
