import { documentKinds, type SifType } from '@/core/documentKinds';
import { type AppServices, appServices } from '@/framework/io';
import { pushScreen } from '@/framework/list/openRecord';
import type { ListAction, Row } from '../list/types';

/** Which kind the new document becomes, where the user has to say: the text of a button, and the kind behind it. */
export interface KindQuestion {
  text: string;
  kinds: Record<string, string>;
}

/** A document that becomes another one: may it, into which kind, and with which question. */
export interface Conversion {
  from: SifType;
  into: SifType;
  /** How the server calls this way of taking lines over. */
  by: string;
  /** Why it can't be done. */
  refuse?(row: Row, par: (key: string) => unknown): string | undefined;
  /** `turu` of the new document; without one nothing happens. */
  kind(row: Row): string | KindQuestion | undefined;
  /** The refusal waits until it has been read. */
  aloud?: true;
  /** The document, where the row is one of its lines. */
  document?(row: Row): Row;
}

/** Sales are wholesale or retail. */
export const saleKinds = (into: 'IRS' | 'FAT'): KindQuestion => ({
  text: `${documentKinds[into].title} türünü seçiniz: \n P.(Perakende), T.(Toptan)`,
  kinds: { 'T. Satış': '3', 'P. Satış': '2' },
});

/** The kind that the new document gets; undefined: it isn't made, and the user knows why. */
export async function kindOfNew(
  how: Conversion,
  row: Row,
  io: Pick<AppServices, 'askUser' | 'showMessage' | 'userSettings'>,
): Promise<string | undefined> {
  const refusal = how.refuse?.(row, io.userSettings().parameter);
  if (refusal) {
    if (how.aloud) await io.askUser('UYARI!', refusal, ['TAMAM'], 'Error');
    else io.showMessage(refusal, 'Warning');
    return undefined;
  }
  const kind = how.kind(row);
  if (typeof kind !== 'object') return kind;
  const answer = await io.askUser(
    'Tür Seçimi!',
    kind.text,
    [...Object.keys(kind.kinds), 'Vazgeç'],
    'WarningMulti',
  );
  return kind.kinds[answer ?? ''];
}

/** The entry of a list's menu that makes a new document from a row. */
export const convert = (
  key: string,
  text: string,
  right: ListAction['right'],
  how: Conversion,
): ListAction => ({
  key,
  text,
  right,
  screen: 'Scf2201',
  rowState: 'now',
  async run(row, list) {
    const sifTur = await kindOfNew(how, row, appServices);
    if (sifTur === undefined) return;
    const { from: aktarType, into: sifType, by: fisTur } = how;
    pushScreen(
      'Scf2201',
      {
        data: how.document?.(row) ?? row,
        mod: 'New',
        title: documentKinds[sifType].title,
        isDataCopy: false,
        parameters: { sifTur, sifType, aktarType, fisTur },
      },
      list,
    );
  },
});
