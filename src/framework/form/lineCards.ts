import { useEffect, useState } from 'react';
import { useWindowDimensions } from 'react-native';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import type { FieldTypeMap } from '@/framework/rows/listFields';
import type { RowDesign } from '@/framework/rows/rowDesign';
import { getListDesign } from '@/framework/rows/storedDesign';
import { isDesktopWidth } from '@/ui/page/columns';
import { choicesOf, type FieldDefinition, type Page, valueName } from './template';
import type { LinesTab } from './types';

/** The fields that the cards of a tab can show. */
export interface CardColumns {
  titles: Record<string, string>;
  types: FieldTypeMap;
  /** The template's names with their tables: "scf_fatura_alti.tutar" for `tutar`. */
  fieldNames: Record<string, string>;
}

/** Returns how a card's layout names a field. A lookup shows a field of its record, as in "_key_sis_doviz.adi". */
export const cardFieldName = (field: FieldDefinition): string =>
  field.widgettype === 'lookup' && field.targetresultkey
    ? `${valueName(field.fieldname)}.${field.targetresultkey}`
    : valueName(field.fieldname);

/**
 * Returns the fields that the cards of a page of lines can show, by the names that a card's layout uses. `choiceTexts`:
 * other texts for choices, by field and key.
 */
export function cardColumns(page: Page, choiceTexts: LinesTab['choiceTexts'] = {}): CardColumns {
  const types: FieldTypeMap = {};
  for (const field of page.alanlar) {
    types[cardFieldName(field)] = field.widgettype;
    if (field.widgettype !== 'combo') continue;
    const texts = choiceTexts[valueName(field.fieldname)];
    const choices = choicesOf(field).map(([key, text]) => [key, texts?.[String(key)] ?? text]);
    types[`${cardFieldName(field)}Combo`] = choices as unknown as string;
  }
  return {
    types,
    titles: Object.fromEntries(page.alanlar.map(one => [cardFieldName(one), one.title ?? ''])),
    fieldNames: Object.fromEntries(page.alanlar.map(one => [cardFieldName(one), one.fieldname])),
  };
}

/** The users' own layouts by opened record, so that the server is asked once for each and not at each change of tab. */
const designsByRecord = new WeakMap<object, Record<string, ReturnType<typeof getListDesign>>>();

/**
 * Returns the layout of a tab's cards, and a function that opens the designer, where the user changes his own layout
 * and stores it on the server under `designName`. The layout is `standard` until his own has been fetched, and if he
 * has none or there is no answer; `standardTable` then takes its place in windows that show a table.
 */
export function useCardDesign(
  record: object,
  designName: string,
  standard: RowDesign,
  columns: CardColumns,
  standardTable = standard,
): readonly [design: RowDesign, openDesigner: (sampleLine: object) => Promise<void>] {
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
  const { width } = useWindowDimensions();

  async function openDesigner(sampleLine: object) {
    const saved: RowDesign | undefined = await appServices.openScreen('NuvListDesigner', {
      screenName: designName,
      labels: Object.entries(columns.titles).map(([column, title]) => ({ [column]: translate._(title) })),
      prototypeData: sampleLine,
      fieldTypeDict: columns.types,
      currentDesign: userDesign ?? standard,
      defaultDesign: standard,
      line: true,
    });
    if (!saved) return;
    designsByRecord.get(record)![designName] = Promise.resolve({ design: saved, key: null });
    setUserDesign(saved);
  }
  return [userDesign ?? (isDesktopWidth(width) ? standardTable : standard), openDesigner];
}
