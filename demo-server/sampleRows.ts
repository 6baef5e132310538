/** Invents rows for the demo company. Their values follow from the names of their columns. */

import { columnInfoOf, tableOfReference } from './columns.ts';
import { type Db, decimal, type FormPages, type FormTemplate, type Row, type SampleRows } from './core.ts';
import { firmName, identityNumber, itemInTurn, personName, taxNumber } from './inventedNames.ts';
import { parseHeading } from './screenTemplates.ts';

/**
 * Values of chosen columns: "Bir|İki" in turn, [from, to] is an amount between them, a function is called with the
 * row's number and `db`, and anything else is the same in all rows.
 */
type FixedValues = Record<string, unknown>;

const labels =
  'Standart|Özel|Merkez|Sahil Şubesi|Yaz Dönemi|Hafta İçi|Işıklı Salon|Öğle Grubu|Üst Kat|Çarşı'.split('|');
const remarks =
  'Sabah teslim edilecek|Müşteri aradı, bilgi verildi|Aylık bakım|Şubeler arası|Yeni sezon|Ölçüler kontrol edildi|İkinci görüşme'.split(
    '|',
  );
const statusColumns = /^(durum|iptal|kilitli|aktifpasif|muhasebelesme)$/;

/**
 * Returns a number between two others that differs from row to row. Its steps of 7 don't meet the lengths of the lists,
 * so neighbours differ.
 */
const numberBetween = (i: number, from: number, to: number) => from + (((i * 7 + 3) % 11) / 10) * (to - from);

/** Returns the value that `FixedValues` give to row `i`. */
function valueInRow(value: unknown, i: number, db: Db): unknown {
  if (typeof value === 'function') return value(i, db);
  if (Array.isArray(value)) return decimal(numberBetween(i, value[0], value[1]).toFixed(2));
  return typeof value === 'string' && value.includes('|') ? itemInTurn(value.split('|'), i) : value;
}

/** Returns a believable text for a column, by its name. */
function inventText(table: string, name: string, i: number, hasDate: boolean): string {
  const short = table.split('_').at(-1)!.slice(0, 3).toLocaleUpperCase('en');
  if (/^(fisno|belgeno\d?)$/.test(name)) return `${short}${String(i + 1).padStart(6, '0')}`;
  if (/(kod|kodu|no|numarasi)$/.test(name)) return `${short}${String(i + 1).padStart(2, '0')}`;
  if (/unvan|firma/.test(name)) return firmName(i + 1);
  if (/soyad|gercekadi|ilgili|kisi|misafir|surucu/.test(name)) return personName(i + 2);
  if (name === 'plaka') return `34 DNM ${String(i + 1).padStart(3, '0')}`;
  // Rows with a date are events and get a remark, others get a name.
  if (hasDate && /^(aciklama|metin|konu)/.test(name)) return itemInTurn(remarks, i);
  return itemInTurn(labels, i) + (i >= labels.length ? ` ${Math.floor(i / labels.length) + 1}` : '');
}

/**
 * Returns a believable value for a column, by its name and kind. Links to a record of the right table; 0 if that is
 * empty.
 */
function inventValue(db: Db, table: string, name: string, i: number, hasDate: boolean): unknown {
  const { kind: word } = columnInfoOf(name, table);
  const [kind, detail] = word.split(':');
  if (word.includes('=')) {
    const keys = word.split('|').map(choice => choice.split('=')[0]);
    return statusColumns.test(name) ? keys[i % 7 === 5 ? 1 : 0] : itemInTurn(keys, i);
  }
  switch (kind) {
    case 'lookup': {
      const rows = db.tables.get(detail ?? tableOfReference(name, one => db.tables.has(one))) ?? [];
      // All amounts are in lira, the first currency.
      return rows.length ? itemInTurn(rows, /_sis_doviz/.test(name) ? 0 : i)._key : 0;
    }
    case 'date':
      return db.day(/^(bitis|son|vade|teslim|cikis)/.test(name) ? 6 - 2 * i : -2 * i);
    case 'time':
      return `${String(8 + (i % 10)).padStart(2, '0')}:${i % 2 ? '30' : '00'}:00`;
    case 'numeric':
      if (detail === '0' || /(gun|sure|sayisi|oran|orani)$/.test(name)) return decimal(1 + ((i * 3) % 10));
      return decimal(
        (/miktar/.test(name) ? numberBetween(i, 1, 41) : numberBetween(i, 250, 9250)).toFixed(0),
      );
    case 'telefon':
      return `0500 000 04 ${String(i).padStart(2, '0')}`;
    case 'eposta':
      return `kayit${i + 1}@yelduran.example`;
    case 'tckimliknotnb':
      return identityNumber(i + 200);
    case 'verginumarasitnb':
      return taxNumber(i + 200);
    case 'text':
      return inventText(table, name, i, hasDate);
    case 'coordinate':
    case 'note':
      return '';
    default:
      return 'f';
  }
}

/**
 * Returns a row with these columns. Of debit and credit only one has an amount, and `toplam` is the sum of the lines.
 */
function inventRow(db: Db, table: string, columns: string, i: number, fixedValues: FixedValues = {}): Row {
  const names = [...(columns.match(/\w+/g) ?? []), ...Object.keys(fixedValues)];
  const hasDate = names.includes('tarih');
  const row: Row = {};
  const isBooking = names.includes('borc') && names.includes('alacak');
  const emptySide = isBooking ? (i % 3 === 1 ? /borc$/ : /alacak$/) : undefined;
  for (const name of new Set(names))
    if (emptySide?.test(name) && !(name in fixedValues)) row[name] = decimal(0);
    else if (name !== '_key')
      row[name] =
        name in fixedValues ? valueInRow(fixedValues[name], i, db) : inventValue(db, table, name, i, hasDate);
  const lines: Row[] = Object.values(row).filter(Array.isArray).flat();
  if (lines.length && 'toplam' in row && !('toplam' in fixedValues))
    row.toplam = decimal(lines.reduce((sum, { tutari = 0 }) => sum + Number(tutari), 0));
  return row;
}

function addSampleRows(db: Db, table: string, [count, columns, more]: SampleRows): void {
  const _user = db.table('sis_kullanici')[0]?._key ?? 0;
  for (let i = 0; i < count; i++)
    db.add(table, { durum: 'A', ...inventRow(db, table, columns, i, more), _user });
}

/** Returns eight rows to invent with the columns of a form, each with one or two lines. */
function sampleRowsOfForm([, pages]: FormPages): SampleRows {
  const all = Object.entries(pages).map(([heading, columns]) => ({ ...parseHeading(heading), columns }));
  const lines = all.filter(page => page.tagname && !page.parent);
  return [
    8,
    all.flatMap(page => (page.tagname ? [] : page.columns)).join(' '),
    Object.fromEntries(
      lines.map(({ tagname, table, columns }) => [
        tagname,
        (i: number, db: Db) => [0, 1].slice(i % 2).map(n => inventRow(db, table!, columns, 2 * i + n)),
      ]),
    ),
  ];
}

/** Stores the rows that an area asks for. Tables with a form also get its columns and lines. */
export function addRowsOfArea(db: Db, samples: Record<string, SampleRows>, forms: FormTemplate[]): void {
  for (const [table, [count, columns, more]] of Object.entries(samples)) {
    const form = forms.find(one => Array.isArray(one) && one[0] === table) as FormPages | undefined;
    const [, own, lines] = form ? sampleRowsOfForm(form) : [0, ''];
    addSampleRows(db, table, [count, `${own} ${columns}`, { ...lines, ...more }]);
  }
}

/** Stores eight invented rows for each form whose table is still empty, so that no list is ever empty. */
export function addRowsToEmptyTables(db: Db, forms: FormTemplate[]): void {
  const emptyForms = forms.filter(
    (form): form is FormPages =>
      Array.isArray(form) && form[0] !== 'param' && !db.tables.get(form[0])?.length,
  );
  // All tables must exist before the first row links to another one.
  for (const [table] of emptyForms) db.table(table);
  for (const form of emptyForms)
    if (!db.table(form[0]).length) addSampleRows(db, form[0], sampleRowsOfForm(form));
}
