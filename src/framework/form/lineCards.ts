import { useEffect, useState } from 'react';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import type { FieldTypeMap } from '@/framework/rows/listFields';
import type { RowDesign } from '@/framework/rows/rowDesign';
import { getListDesign } from '@/framework/rows/storedDesign';
import { choicesOf, type FieldDefinition, type Page, valueName } from './template';
import type { LinesTab } from './types';

/** The fields that the cards of a line tab can show. */
export interface CardColumns {
  titles: Record<string, string>;
  types: FieldTypeMap;
}

/** How a card's design names a field. Of a lookup the card shows the record's code, as in "_key_sis_doviz.adi". */
export const cardFieldName = (field: FieldDefinition) =>
  field.widgettype === 'lookup' && field.targetresultkey
    ? `${valueName(field.fieldname)}.${field.targetresultkey}`
    : valueName(field.fieldname);

export function cardColumns(page: Page, choiceTexts: LinesTab['choiceTexts'] = {}): CardColumns {
  const types: FieldTypeMap = {};
  for (const field of page.alanlar) {
    types[cardFieldName(field)] = field.widgettype;
    if (field.widgettype !== 'combo') continue;
    const own = choiceTexts[valueName(field.fieldname)];
    const choices = choicesOf(field).map(([key, text]) => [key, own?.[String(key)] ?? text]);
    types[`${cardFieldName(field)}Combo`] = choices as unknown as string;
  }
  return {
    types,
    titles: Object.fromEntries(page.alanlar.map(one => [cardFieldName(one), one.title ?? ''])),
  };
}

/** The users' own designs, by opened record: the server is asked once for each, not at each change of tab. */
const designsByRecord = new WeakMap<object, Record<string, ReturnType<typeof getListDesign>>>();

/**
 * Returns the design of a line tab's cards, and a function that opens the designer, where the user changes it and sees it on
 * one line. `standard` is used until the user's own design has been read, and for those who have none.
 * @param designName the server keeps the design under it
 */
export function useCardDesign(record: object, designName: string, standard: RowDesign, columns: CardColumns) {
  const [userDesign, setUserDesign] = useState<RowDesign | null>(null);
  useEffect(() => {
    const known = designsByRecord.get(record) ?? {};
    designsByRecord.set(record, known);
    let isCurrent = true;
    known[designName] ??= getListDesign(designName);
    void known[designName]!.then(({ design }) => isCurrent && setUserDesign(design));
    return () => {
      isCurrent = false;
    };
  }, [record, designName]);
  const design = userDesign ?? standard;

  async function openDesigner(sampleLine: object) {
    const saved: RowDesign | undefined = await appServices.openScreen('NuvListDesigner', {
      screenName: designName,
      labels: Object.entries(columns.titles).map(([column, title]) => ({ [column]: translate._(title) })),
      prototypeData: sampleLine,
      fieldTypeDict: columns.types,
      currentDesign: design,
      defaultDesign: standard,
      line: true,
    });
    if (!saved) return;
    designsByRecord.get(record)![designName] = Promise.resolve({ design: saved, key: null });
    setUserDesign(saved);
  }
  return [design, openDesigner] as const;
}
