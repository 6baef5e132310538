import type { Row } from '@/core/keys';
import { type CardColumns, cardColumns } from '@/framework/form/lineCards';
import { type Page, valueName } from '@/framework/form/template';
import { describeVariants, lineName, lineUnits, productOrServiceOf } from './lineInfo';

/** The common column for fields that products and services name differently. */
const COLUMN_OF_FIELD: Record<string, string> = {
  _key_kalemturu: 'kod',
  _key_scf_stokkart: 'kod',
  _key_scf_kalem_birimleri: 'birim',
  _key_scf_stokkart_birimleri: 'birim',
  _key_sis_doviz: 'doviz',
};

/**
 * Returns a copy of the line with what its card in the list shows beside the server's fields: code, name, unit and
 * currency of its product or service, as texts.
 */
export function toCardRow(line: Row): Row {
  const card = productOrServiceOf(line);
  const kod = card.stokkartkodu ?? card.hizmetkartkodu ?? '';
  return {
    ...line,
    kod,
    aciklama: [lineName(line), describeVariants(line)].filter(Boolean).join(' '),
    birim: lineUnits(line).unitName,
    doviz: line._key_sis_doviz?.adi ?? '',
    _key_kalemturu: { ...card, stokkartkodu: kod },
  };
}

/**
 * Returns the types and titles of all columns that a line's card can show. Fields that products and services name
 * differently share a column, as in `toCardRow`.
 */
export function lineCardColumns(page: Page): CardColumns {
  const alanlar = page.alanlar.map(field => {
    const fieldname = COLUMN_OF_FIELD[valueName(field.fieldname)];
    return fieldname ? { fieldname, title: field.title, widgettype: 'text' } : field;
  });
  const { types, titles } = cardColumns({ ...page, alanlar });
  return { types, titles: { aciklama: 'Açıklama', ...titles } };
}
