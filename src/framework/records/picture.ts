import { hasKey } from '@/core/keys';
import { translate } from '@/core/translate';
import type { Io } from '@/framework/io';
import { during } from '@/ui/dialogs/during';
import { output } from '@/ui/files/output';
import type { Row } from '../list/types';

/** The legal picture of an electronic document: what its receiver sees. */
export interface Picture {
  method: string;
  params: Row;
  number: string;
  name: string;
  /** Of a mail with it. */
  subject: string;
  /** Chooses among the mail templates. */
  report: string;
}

/** Not every row brings the account's address; some know the account by its code only. */
async function addressOf(row: Row, io: Io): Promise<string> {
  if (row.__carieposta !== undefined) return row.__carieposta;
  const { _key_scf_carikart: key, carikartkodu } = row;
  if (!hasKey(key) && !carikartkodu) return '';
  const filters = [{ field: 'carikartkodu', operator: '=', value: carikartkodu }];
  const found = hasKey(key)
    ? await io.call('scf_carikart_getir', { key })
    : await io.call('scf_carikart_listele', { filters, sorts: [], params: {}, limit: 1, offset: 0 });
  const accounts = found.state === 'done' ? [found.reply.result].flat() : [];
  // A letter for somebody else is worse than an empty address.
  const account = accounts.find(one => hasKey(key) || one?.carikartkodu === carikartkodu);
  return account?.eposta ?? '';
}

async function read({ method, params }: Picture, row: Row, io: Io) {
  const outcome = await io.call(method, { params });
  const pdf = outcome.state === 'done' && outcome.reply.result;
  return pdf ? { pdf, to: await addressOf(row, io) } : {};
}

/** False: there is no picture to be had. */
export async function showPicture(picture: Picture, row: Row, io: Io): Promise<boolean> {
  const { number, name, subject, report } = picture;
  const found = await during(`${translate._(name)} ${translate._('Yükleniyor')}`, read(picture, row, io));
  // The user didn't want to wait for it.
  if (!found) return true;
  const { pdf, to } = found;
  if (!pdf) return false;
  io.say(' Rapor getirildi.', 'Success');
  output.show({
    content: String(pdf),
    kind: 'pdf',
    title: `${translate._(name)} ${number}`,
    mail: { to, subject: translate._(subject, { r: [number] }), name: number, report, param: '' },
  });
  return true;
}
