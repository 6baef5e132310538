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
 * Returns a copy of the line with further texts for its card in the list: `kod` and `aciklama` (code and name of its
 * product or service, with serials and variants), `birim` (unit) and `doviz` (currency). "" where it has none.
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
 * Returns all columns that a line's card can show. `page`: the form's page with the lines. Fields that products and
 * services name differently share a column: both codes are `kod`.
 */
export function lineCardColumns(page: Page): CardColumns {
  const alanlar = page.alanlar.map(field => {
    const fieldname = COLUMN_OF_FIELD[valueName(field.fieldname)];
    return fieldname ? { fieldname, title: field.title, widgettype: 'text' } : field;
  });
  const columns = cardColumns({ ...page, alanlar });
  return { ...columns, titles: { aciklama: 'Açıklama', ...columns.titles } };
}
