import { isYes } from '@/core/flags';
import { translate } from '@/core/translate';
import { type AppServices, appServices, servicesForPeriod } from '@/framework/appServices';
import type { ListAction, ListContext, Row } from '@/framework/list/types';

interface Cancellation {
  right: string;
  method: string;
  title: string;
  question: string;
  /** Field, the value that speaks against it, and what is said then. */
  refusals: [field: string, value: string, text: string][];
  /** Whether its dispatch notes are cancelled as well is the user's choice. */
  asksForDispatchNotes?: true;
}

const invoice: Cancellation = {
  right: 'scf.scf2220.05',
  method: 'scf_fatura_guncelle',
  title: 'Fatura İptal Edilecek!',
  question: 'scf02175',
  refusals: [
    ['iptal', 'X', 'scf02174'],
    ['muhasebelesme', 'M', 'scf02173'],
  ],
  asksForDispatchNotes: true,
};
const dispatchNote: Cancellation = {
  right: 'scf.scf2210.05',
  method: 'scf_irsaliye_guncelle',
  title: 'İrsaliye İptal Edilecek!',
  question: 'scf02332',
  refusals: [
    ['iptal', 'X', 'scf02331'],
    ['__fatura', 'F', 'scf02333'],
    ['muhasebelesme', 'M', 'scf02330'],
  ],
};
export const cancellations = { invoice, dispatchNote };

/** Cancels a document, with a reason where the company wants one. Whatever is left on the way cancels nothing. */
export async function cancelDocument(
  cancellation: Cancellation,
  row: Row,
  list: Pick<ListContext, 'sendRowChange' | 'describeRow'>,
  app: AppServices,
): Promise<void> {
  const refusal = cancellation.refusals.find(([field, value]) => row[field] === value);
  if (refusal) return app.showMessage(refusal[2], 'Error');
  const ask = (title: string, text: string) => app.askUser(title, text, ['Evet', 'Hayır'], 'Warning');
  const text = translate._(cancellation.question, {
    r: [row.fisno ?? ''],
    d: ['<u>', '</u>', '<b>', '</b>'],
  });
  const description = list.describeRow(row);
  if ((await ask(cancellation.title, `${text}\n${description}`)) !== 'Evet') return;
  const kart: Row = { _key: row._key, iptal: 'X' };
  if (cancellation.asksForDispatchNotes) {
    const notes = await ask('İrsaliye İptal Edilecek!', translate._('scf02355'));
    if (!notes) return;
    kart.irsaliyeiptal = notes === 'Evet';
  }
  if (isYes(app.userSettings().parameter('scf.irsfat.iptalnedeni'))) {
    const reason = await app.askForText({ title: 'İptal Nedeni' });
    if (reason === undefined) return;
    kart.iptalnedeni = reason || null;
  }
  await list.sendRowChange(
    row,
    cancellation.method,
    { kart },
    { successText: `${description}: ${translate._('iptal edildi')}` },
  );
}

/** The entry of a list's menu that does it. */
export const cancelAction = (cancellation: Cancellation): ListAction => ({
  key: 'iptalet',
  text: 'İptal Et',
  right: cancellation.right,
  run: (row, list) =>
    cancelDocument(cancellation, row, list, servicesForPeriod(appServices, list.fiscalPeriod)),
});
