import { sameKey } from '@/core/keys';
import { showNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { listArgs, rowsOf } from '@/core/webservice';
import type { Row } from '@/framework/session/editingSession';
import type { Road } from '../documentRoad';
import { filter, hasRef, maySeeAmounts, refText, sameRef } from '../entry';
import { footerKinds } from '../lines/footers';
import type { Origin } from '../save/recovery';

/*
 * What the question before a save names because it isn't as usual: an ordinary document has none of it.
 */

/**
 * To which of its customer's addresses the goods go, where he has several, and whose order wanted them somewhere else: a
 * document has one address, and all orders of a builder look alike.
 */
export async function addressFacts({ of, session, io }: Road, origins: Origin[]): Promise<string[]> {
  const { _key_scf_carikart: account, _key_scf_carikart_adresleri: address } = session.document!;
  if (of.sub?.side !== 'S' || of.sub.returnOf || !hasRef(account)) return [];
  const read = async (list: string, filters: unknown[]): Promise<Row[]> =>
    rowsOf<Row>(await io.call(list, listArgs({ filters }), { silent: true, ms: 3000 })) ?? [];
  const addresses = await read('scf_carikart_adresleri_listele', [
    filter('carikartkodu', '=', account.carikartkodu),
  ]);
  if (addresses.length < 2) return [];
  const nameOf = (ref: unknown) => {
    const its = addresses.find(({ _key }) => sameKey(_key, refText(ref)));
    return its?.adresadi || its?.adres1 || '-';
  };
  const keys = origins.flatMap(({ type, row }) =>
    type === 'SIP' && type !== of.type ? refText(row._key_scf_siparis ?? row) : [],
  );
  const orders = keys.length ? await read('scf_siparis_listele', [filter('_key', 'IN', keys.join())]) : [];
  return [
    `${translate._('Sevk Adresi')}: ${nameOf(address)}`,
    ...orders
      .filter(({ _key_scf_carikart_adresleri: its }) => hasRef(its) && !sameRef(its, address))
      .map(
        order =>
          `${order.fisno} ${translate._('siparişinin adresi farklı:')} ${nameOf(order._key_scf_carikart_adresleri)}`,
      ),
  ];
}

/** What a producer isn't paid, since it goes to the tax office. Nothing is unusual, too: he would get all of it. */
export function taxFacts({ of, session }: Road): string[] {
  if (!of.sub?.withheld) return [];
  const { stopajyuzde, stopajtutari } = session.document!;
  const sum = session.isSummed && maySeeAmounts(of) ? `, ${showNumber(stopajtutari, 2)}` : '';
  return [`${translate._('Stopaj')}: %${showNumber(stopajyuzde)}${sum}`];
}

/**
 * What was taken off the whole document: "make it 1 300" can hold for whatever comes in after it. The server reckons it anew with
 * the totals.
 */
export function discountFacts({ of, session }: Road): string[] {
  const kinds = new Map(footerKinds.INDR);
  const sum = ({ tutar }: Row) => (session.isSummed && maySeeAmounts(of) ? `, ${showNumber(tutar, 2)}` : '');
  return session.footers
    .filter(({ kalemturu }) => kalemturu === 'INDR')
    .map(item => `${translate._('İndirim')}: ${translate._(kinds.get(item.turu) ?? '')}${sum(item)}`);
}
