import { documentKinds, type SifType } from '@/core/documentKinds';
import { type AppServices, appServices } from '@/framework/appServices';
import { pushScreen } from '@/framework/list/openRecord';
import type { ListAction, Row } from '@/framework/list/types';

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
  method: string;
  /** Why it can't be done. */
  refusalFor?(row: Row, parameter: (key: string) => unknown): string | undefined;
  /** `turu` of the new document; without one nothing happens. */
  kindFor(row: Row): string | KindQuestion | undefined;
  /** The refusal waits until it has been read. */
  refusesWithDialog?: true;
  /** The document, where the row is one of its lines. */
  documentOfLine?(row: Row): Row;
}

/** Sales are wholesale or retail. */
export const saleKindQuestion = (into: 'IRS' | 'FAT'): KindQuestion => ({
  text: `${documentKinds[into].title} türünü seçiniz: \n P.(Perakende), T.(Toptan)`,
  kinds: { 'T. Satış': '3', 'P. Satış': '2' },
});

/** The kind that the new document gets; undefined: it isn't made, and the user knows why. */
export async function askNewKind(
  conversion: Conversion,
  row: Row,
  app: Pick<AppServices, 'askUser' | 'showMessage' | 'userSettings'>,
): Promise<string | undefined> {
  const refusal = conversion.refusalFor?.(row, app.userSettings().parameter);
  if (refusal) {
    if (conversion.refusesWithDialog) await app.askUser('UYARI!', refusal, ['TAMAM'], 'Error');
    else app.showMessage(refusal, 'Warning');
    return undefined;
  }
  const kind = conversion.kindFor(row);
  if (typeof kind !== 'object') return kind;
  const answer = await app.askUser(
    'Tür Seçimi!',
    kind.text,
    [...Object.keys(kind.kinds), 'Vazgeç'],
    'WarningMulti',
  );
  return kind.kinds[answer ?? ''];
}

/** The entry of a list's menu that makes a new document from a row. */
export const conversionAction = (
  key: string,
  text: string,
  right: ListAction['right'],
  conversion: Conversion,
): ListAction => ({
  key,
  text,
  right,
  screen: 'Scf2201',
  rowState: 'now',
  async run(row, list) {
    const sifTur = await askNewKind(conversion, row, appServices);
    if (sifTur === undefined) return;
    const { from: aktarType, into: sifType, method: fisTur } = conversion;
    pushScreen(
      'Scf2201',
      {
        data: conversion.documentOfLine?.(row) ?? row,
        mod: 'New',
        title: documentKinds[sifType].title,
        isDataCopy: false,
        parameters: { sifTur, sifType, aktarType, fisTur },
      },
      list,
    );
  },
});
