import { sameKey } from '@/core/keys';
import { amount, showNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { listArgs, rowsOf } from '@/core/webservice';
import type { Row } from '@/framework/session/editingSession';
import { cardName, cardOf, numbered } from '@/framework/session/lineCard';
import type { Road } from '../documentRoad';
import { filter, hasRef, isUnsaved, maySeeAmounts, refText, sameRef } from '../entry';
import { footerKinds } from '../lines/footers';
import type { Origin } from '../save/recovery';
import { isPaid } from '../save/save';

/*
 * What the question before a save names because it isn't as usual: an ordinary document has none of it.
 */

/**
 * To which of its customer's addresses the goods go, where he has several, and whose order wanted them somewhere else: a
 * document has one address, and all orders of a builder look alike.
 */
export async function addressFacts(
  { of, session, io }: Road,
  addresses: readonly Row[],
  origins: Origin[],
): Promise<string[]> {
  const { _key_scf_carikart_adresleri: address } = session.document!;
  if (addresses.length < 2) return [];
  const nameOf = (ref: unknown) => {
    const its = addresses.find(({ _key }) => sameKey(_key, refText(ref)));
    return its?.adresadi || its?.adres1 || '-';
  };
  const keys = origins.flatMap(({ type, row }) =>
    type === 'SIP' && type !== of.type ? refText(row._key_scf_siparis ?? row) : [],
  );
  const query = listArgs({ filters: [filter('_key', 'IN', keys.join())] });
  const read = keys.length && (await io.call('scf_siparis_listele', query, { silent: true, ms: 3000 }));
  const orders = read ? rowsOf<Row>(read) : [];
  return [
    `${translate._('Sevk Adresi')}: ${nameOf(address)}`,
    ...(orders ? [] : [translate._('Siparişlerin sevk adresi okunamadı, kontrol edin')]),
    ...(orders ?? [])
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

/** What is sold over the counter is paid at once: the drawer would have more than the cash box. */
export const boxFacts = (road: Road): string[] =>
  road.of.sub?.retail && isUnsaved(road.of) && !isPaid(road)
    ? [translate._('Kasaya işlenmez: bunun için cari hesap ve ödeme planı seçilmeli')]
    : [];

/** Six of ten have left. Whoever types the two that are still wanted closes the order, and nobody sends them. */
export function orderFacts({ of, session }: Road): string[] {
  const cut = of.type === 'SIP' && !isUnsaved(of) ? session.lines : [];
  const below = cut.filter(line => amount(line.sevkedilenmiktar).gt(amount(line.anamiktar)));
  const said = below.map(
    line => `${cardName(line)} ${showNumber(line.anamiktar)} / ${showNumber(line.sevkedilenmiktar)}`,
  );
  return said.length ? [`${translate._('Sipariş sevk edilenden az:')} ${said.join(', ')}`] : [];
}

/** A payment device takes the money before the server has seen the invoice, and it may refuse goods without their numbers. */
export function numberFacts({ of, session }: Road): string[] {
  if (!of.cash) return [];
  const lacks = session.lines.filter(line => {
    const isTracked = line.m_seriler && ['S', 'L'].includes(cardOf(line).takip);
    return isTracked && !hasRef(line._key_scf_irsaliye_kalemi) && numbered(line).lacks.gt(0);
  });
  return lacks.length
    ? [`${translate._('Seri ya da lot numarası eksik:')} ${lacks.map(cardName).join(', ')}`]
    : [];
}
