import { documentKinds, type SifType } from '@/core/documentKinds';
import { type AppServices, appServices } from '@/framework/appServices';
import { pushScreen } from '@/framework/list/openRecord';
import type { ListAction, Row } from '@/framework/list/types';

/** Lets the user choose the kind of the new document: by the text of each button, its `turu`. */
export interface KindQuestion {
  text: string;
  kinds: Record<string, string>;
}

/** How documents of one type are turned into another. */
export interface Conversion<R extends Row = Row> {
  from: SifType;
  into: SifType;
  /** The server's name for this way of taking lines over. */
  method: string;
  /** Returns why this document can't be converted; undefined if it can. */
  refusalFor?(row: R, parameter: (key: string) => unknown): string | undefined;
  /** Returns the `turu` of the new document, or a question for the user. Undefined: nothing happens. */
  kindFor(row: R): string | KindQuestion | undefined;
  /** Shows a refusal in a dialog and waits, not as a message. */
  refusesWithDialog?: true;
  /** Returns the document, if the list's rows are lines. */
  documentOfLine?(row: R): Row;
}

/** Returns the question whether a sale is wholesale or retail. */
export const saleKindQuestion = (into: 'IRS' | 'FAT'): KindQuestion => ({
  text: `${documentKinds[into].title} türünü seçiniz: \n P.(Perakende), T.(Toptan)`,
  kinds: { 'T. Satış': '3', 'P. Satış': '2' },
});

/**
 * Returns the `turu` of the document that this one is to become, "3"; asks the user only if there are several.
 * Undefined if he leaves the question, if there is no kind for it, or after telling him why this document can't be
 * converted. Converts and opens nothing itself.
 */
export async function askNewKind<R extends Row>(
  conversion: Conversion<R>,
  row: R,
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

/**
 * Returns the menu entry that opens the form of a new document made from a row, after asking for its kind if there is a
 * choice. The server stores nothing until the user saves that form. No form opens if he leaves that question, or if the
 * document can't be converted, which he is told.
 */
export const conversionAction = <R extends Row>(
  key: string,
  text: string,
  right: ListAction['right'],
  conversion: Conversion<R>,
): ListAction<R> => ({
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
