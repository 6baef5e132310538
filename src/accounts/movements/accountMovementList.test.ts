import { webservice } from '@/core/webservice';
import type { ListContext, RequestPart, ValueOrGetter } from '@/framework/list/types';
import { resolveValue } from '@/framework/list/types';
import { AccountMovementList } from './accountMovementList';

const KEY = 9223365439785137001n;
const call = jest.spyOn(webservice, 'call');

/** Returns the request of each tab, by its label, for a list that was opened with these parameters. */
async function asked(parameters: unknown) {
  const list = { screenParams: { parameters } } as ListContext;
  list.loadedData = await AccountMovementList.def.load!(list);
  return Object.fromEntries(
    AccountMovementList.def.tabs!.map(tab => [
      tab.label,
      resolveValue(tab.baseRequest as ValueOrGetter<RequestPart>, list),
    ]),
  );
}

test('if the account cannot be read, its movements are shown, and the tabs with documents stay empty', async () => {
  call.mockResolvedValue({ state: 'unknown' });
  const tabs = await asked({ dataScreen: { _key: KEY } });
  expect(tabs.HAREKETLER).toEqual({ params: { _key: KEY } });
  expect(tabs.FATURA).toEqual({ matchesNothing: true });
  expect(tabs.GÖREVLER).toEqual({ filters: [['_key_scf_carikart', '=', KEY]] });
});

test('documents are found by the account code of the opening screen, without reading the account', async () => {
  call.mockClear();
  const tabs = await asked({ dataScreen: { _key: KEY, carikartkodu: '120.001' } });
  expect(call).not.toHaveBeenCalled();
  expect(tabs.FATURA).toEqual({ filters: [['carikodu', '=', '120.001']] });
});

test('a group company is named in the request', async () => {
  const tabs = await asked({ scf1700: { __from: 'scf1700', _key_scf_cari_grupsirket: KEY } });
  expect(tabs.HAREKETLER).toEqual({ params: { _key_scf_cari_grupsirket: KEY } });
  expect((await asked({})).HAREKETLER).toEqual({ matchesNothing: true });
});
