import type { Row } from '@/core/keys';
import { type Columns, cardColumns } from '../form/lineCards';
import { type Page, valueName } from '../form/template';
import { cardName, cardOf, unitsOf } from './lineCard';

/** Goods and services read alike: what their cards call the fields that differ. */
const NAMES: Record<string, string> = {
  _key_kalemturu: 'kod',
  _key_scf_stokkart: 'kod',
  _key_scf_kalem_birimleri: 'birim',
  _key_scf_stokkart_birimleri: 'birim',
  _key_sis_doviz: 'doviz',
};

/** A line as its card shows it. */
export function shownLine(line: Row): Row {
  const card = cardOf(line);
  const kod = card.stokkartkodu ?? card.hizmetkartkodu ?? '';
  return {
    ...line,
    kod,
    aciklama: cardName(line),
    birim: unitsOf(line).unit,
    doviz: line._key_sis_doviz?.adi ?? '',
    _key_kalemturu: { ...card, stokkartkodu: kod },
  };
}

/** What the cards of an open record's lines can show. */
export function lineColumns(page: Page): Columns {
  const alanlar = page.alanlar.map(field => {
    const fieldname = NAMES[valueName(field.fieldname)];
    return fieldname ? { fieldname, title: field.title, widgettype: 'text' } : field;
  });
  const { types, titles } = cardColumns({ ...page, alanlar });
  return { types, titles: { aciklama: 'Açıklama', ...titles } };
}
