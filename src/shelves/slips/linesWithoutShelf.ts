import { keyText, sameKey } from '@/core/keys';
import { shelfSlipSources } from '@/core/methods';
import { divideOrZero, formatInMainCurrency, formatNumber, toBigOrZero } from '@/core/numbers';
import type { OrderLineRow } from '@/core/records/documents';
import type { Decimal } from '@/core/records/values';
import { fetchAllPages, rowsOf, webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { createHiddenColumnsTest } from '@/framework/records/amountRights';
import type { OpenShelfSlip } from './openShelfSlip';
import type { OrderQuantities } from './slipDocuments';

const LIST_METHOD = 'scf_siparis_listele_ayrintili';
const PAGE_LENGTH = 200;

/**
 * Fetches the lines of the slip's orders of which something is still to be delivered. [] if there are none, the slip isn't
 * for orders, or the user may not read them. Undefined without an answer, after telling him.
 */
export async function fetchUndeliveredLines(open: OpenShelfSlip): Promise<OrderLineRow[] | undefined> {
  if (open.header.get().belgeturu !== shelfSlipSources.SIP) return [];
  const filters = [
    { field: '_key_scf_siparis', operator: 'IN', value: open.recorder.get()!.documentKeys.join(',') },
    { field: 'bekleyenmiktarhesaplanan', operator: '!', value: 0 },
  ];
  return fetchAllPages(PAGE_LENGTH, async offset => {
    const query = { filters, sorts: [], params: {}, limit: PAGE_LENGTH, offset };
    const answer = await webservice.call<OrderLineRow[]>(LIST_METHOD, query, { callerShowsRefusal: true });
    return answer.state === 'refused' ? [] : rowsOf(answer);
  });
}

/**
 * Returns what is still to be delivered of an order's line: "Kargo Bedeli · 1 Adet · 49,90 TL". Without the amount if the
 * user may not see it.
 */
function describeUndeliveredLine(line: OrderLineRow): string {
  const undelivered = (ofWholeLine: Decimal) =>
    divideOrZero(
      toBigOrZero(ofWholeLine).times(toBigOrZero(line.bekleyenmiktarhesaplanan)),
      toBigOrZero(line.anamiktar),
    );
  const isHidden = createHiddenColumnsTest(LIST_METHOD, appServices.userSettings().hasRight);
  return [
    line.kartaciklama,
    `${formatNumber(undelivered(line.miktar))} ${line.sipbirimi ?? ''}`.trim(),
    !isHidden?.('toplamtutar') && formatInMainCurrency(undelivered(line.toplamtutar)),
  ]
    .filter(Boolean)
    .join(' · ');
}

/**
 * Returns a text for each line of the slip's orders that lies on no shelf, such as a bag or a shipping fee. `lines`: what
 * `fetchUndeliveredLines` has returned; `moved`: what was moved of them.
 */
export function describeLinesWithoutShelf(
  open: OpenShelfSlip,
  lines: readonly OrderLineRow[],
  moved: OrderQuantities,
): string[] {
  const linesOnShelves = open.recorder.get()!.remainingLines?.lines.get() ?? [];
  const isOnShelf = ({ _key }: OrderLineRow) =>
    keyText(_key) in moved || linesOnShelves.some(({ row }) => sameKey(row._key_scf_siparis_kalemi, _key));
  return lines.filter(line => !isOnShelf(line)).map(describeUndeliveredLine);
}
