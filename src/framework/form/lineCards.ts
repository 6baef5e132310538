import { useEffect, useState } from 'react';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import type { FieldTypeMap } from '@/framework/rows/listFields';
import type { RowDesign } from '@/framework/rows/rowDesign';
import { getListDesign } from '@/framework/rows/storedDesign';
import { choicesOf, type FieldDefinition, type Page, valueName } from './template';
import type { LinesTab } from './types';

/** The fields that the cards of a line tab can show. */
export interface Columns {
  titles: Record<string, string>;
  types: FieldTypeMap;
}

/** How a card's design names a field. Of a lookup the card shows the record's code, as in "_key_sis_doviz.adi". */
export const cardName = (field: FieldDefinition) =>
  field.widgettype === 'lookup' && field.targetresultkey
    ? `${valueName(field.fieldname)}.${field.targetresultkey}`
    : valueName(field.fieldname);

export function cardColumns(page: Page, words: LinesTab['choiceTexts'] = {}): Columns {
  const types: FieldTypeMap = {};
  for (const field of page.alanlar) {
    types[cardName(field)] = field.widgettype;
    if (field.widgettype !== 'combo') continue;
    const own = words[valueName(field.fieldname)];
    const choices = choicesOf(field).map(([key, text]) => [key, own?.[String(key)] ?? text]);
    types[`${cardName(field)}Combo`] = choices as unknown as string;
  }
  return { types, titles: Object.fromEntries(page.alanlar.map(one => [cardName(one), one.title ?? ''])) };
}

/** The users' own designs, by opened record: the server is asked once for each, not at each change of tab. */
const stored = new WeakMap<object, Record<string, ReturnType<typeof getListDesign>>>();

/**
 * Returns the design of a line tab's cards, and a function that opens the designer, where the user changes it and sees it on
 * one line. `standard` is used until the user's own design has been read, and for those who have none.
 * @param name the server keeps the design under it
 */
export function useCards(record: object, name: string, standard: RowDesign, columns: Columns) {
  const [own, setOwn] = useState<RowDesign | null>(null);
  useEffect(() => {
    const known = stored.get(record) ?? {};
    stored.set(record, known);
    let current = true;
    known[name] ??= getListDesign(name);
    void known[name]!.then(({ design }) => current && setOwn(design));
    return () => {
      current = false;
    };
  }, [record, name]);
  const design = own ?? standard;

  async function layOut(sample: object) {
    const saved: RowDesign | undefined = await appServices.openScreen('NuvListDesigner', {
      screenName: name,
      labels: Object.entries(columns.titles).map(([column, title]) => ({ [column]: translate._(title) })),
      prototypeData: sample,
      fieldTypeDict: columns.types,
      currentDesign: design,
      defaultDesign: standard,
      line: true,
    });
    if (!saved) return;
    stored.get(record)![name] = Promise.resolve({ design: saved, key: null });
    setOwn(saved);
  }
  return [design, layOut] as const;
}
