import type { Row } from '@/core/keys';
import { type CardColumns, cardColumns } from '@/framework/form/lineCards';
import { type Page, valueName } from '@/framework/form/template';
import { lineName, lineUnits, productOrServiceOf } from './lineInfo';

/** Goods and services read alike: what their cards call the fields that differ. */
const COLUMN_OF_FIELD: Record<string, string> = {
  _key_kalemturu: 'kod',
  _key_scf_stokkart: 'kod',
  _key_scf_kalem_birimleri: 'birim',
  _key_scf_stokkart_birimleri: 'birim',
  _key_sis_doviz: 'doviz',
};

/** A line as its card shows it. */
export function toCardRow(line: Row): Row {
  const card = productOrServiceOf(line);
  const kod = card.stokkartkodu ?? card.hizmetkartkodu ?? '';
  return {
    ...line,
    kod,
    aciklama: lineName(line),
    birim: lineUnits(line).unitName,
    doviz: line._key_sis_doviz?.adi ?? '',
    _key_kalemturu: { ...card, stokkartkodu: kod },
  };
}

/** What the cards of an open record's lines can show. */
export function lineCardColumns(page: Page): CardColumns {
  const alanlar = page.alanlar.map(field => {
    const fieldname = COLUMN_OF_FIELD[valueName(field.fieldname)];
    return fieldname ? { fieldname, title: field.title, widgettype: 'text' } : field;
  });
  const { types, titles } = cardColumns({ ...page, alanlar });
  return { types, titles: { aciklama: 'Açıklama', ...titles } };
}
