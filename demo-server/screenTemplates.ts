/**
 * Describes forms and filters to the app. An area gives a form as a line of field names for each page:
 *
 *   scf2191: ['scf_marka', { 'Marka Bilgileri': '*kod# *marka' }]
 *
 * "*" is mandatory, "#" gets the next number of its series, "!" is read-only, "~" is hidden.
 * A page with lines is called "m_adresler:scf_carikart_adresleri Adresler": field, table and title. Lines within a line are
 * "m_birimler/m_barkodlar:scf_stokkart_birim_barkod Barkodlar".
 */

import { choicesOfColumn, columnInfoOf, lookupInfoOf, parseChoices, tableOfReference } from './columns.ts';
import { companyOf } from './companies.ts';
import type { CallContext, Db, FormTemplate, Row } from './core.ts';
import { writeJson } from './json.ts';
import { listTables } from './lists.ts';
import { queryRows } from './queryRows.ts';

/** Returns the code of the list that a lookup of this table opens; '' if there is none. */
const listOfLookup = (table: string): string => {
  if (table === 'scf_stokkart') return 'scf2300';
  // The list of a document's lines has a method of the document.
  const source = table.replace(/_kalemi$/, '_listele_ayrintili');
  const codes = Object.keys(listTables).filter(
    code => listTables[code] === table || listTables[code] === source,
  );
  return codes.find(code => /\d$/.test(code)) ?? codes[0] ?? '';
};

/** Tables of which a field offers all records, as they are few. Others are chosen in a list. */
const comboChoices: Record<string, (db: Db) => [unknown, string][]> = {
  sis_sube: db => db.table('sis_sube').map(row => [row._key, row.subeadi]),
  sis_depo: db => db.table('sis_depo').map(row => [row._key, row.depoadi]),
  sis_doviz: db => db.table('sis_doviz').map(row => [row._key, row.adi]),
};

/** Screen, caption and right of what a field offers for the record in it, by the record's table. */
const relatedScreens: Record<string, [string, string, string][]> = {
  per_personel: [['per1070', 'Yıllık İzin Çizelgesi', 'per.per1060']],
};

/** Returns the properties of a field that links to a record. `givenTable`: its table, where the name doesn't say it. */
function createReferenceField(db: Db, fieldname: string, name: string, givenTable?: string): Row {
  const table = givenTable ?? tableOfReference(name, one => db.tables.has(one));
  if (comboChoices[table]) {
    const isForAllBranches = fieldname === 'scf_carikart._key_sis_sube';
    const choices = comboChoices[table](db);
    if (isForAllBranches) choices.unshift([0, 'Genel']);
    return {
      title: { sis_sube: 'Şube', sis_depo: 'Depo', sis_doviz: 'Döviz' }[table],
      widgettype: 'combo',
      // Parameters of reports have no choices: the app fills in the user's branches.
      ...(!fieldname.startsWith('param.') && { widgetinit: writeJson(choices) }),
      ...(table === 'sis_sube' && { specialwidgetinittype: isForAllBranches ? 'genel+subeler' : 'subeler' }),
      ...(table === 'sis_doviz' && {
        default: /raporlama/.test(name) ? db.dollar : db.lira,
      }),
    };
  }
  const lookup = lookupInfoOf(table);
  return {
    title: lookup?.title,
    widgettype: 'lookup',
    targetscreenid: listOfLookup(table),
    targetresultkey: lookup?.codeColumn ?? 'kodu',
    infofields: lookup?.furtherColumns ?? [],
    filter: [],
    ...(relatedScreens[table] && { helperscreen: relatedScreens[table] }),
  };
}

/** Returns a field's description. `token` is its name with marks, such as "*fisno#". */
function createField(db: Db, table: string, token: string): Row {
  const [, marks, name, hasNumberSeries] = /^([*!~]*)([^#]+)(#?)$/.exec(token)!;
  // Fields that no table stores have no table before their name.
  const fieldname = name!.startsWith('__private.') ? name : `${table}.${name}`;
  const { title, kind } = columnInfoOf(name!.replace('__private.', ''), table);
  const field: Row = {
    fieldname,
    title,
    widgettype: 'text',
    tablefieldtype: 'text',
    show: !marks!.includes('~'),
    mandatory: marks!.includes('*'),
    readonly: marks!.includes('!'),
  };
  const [type, detail] = kind.split(':');
  if (hasNumberSeries) Object.assign(field, { widgettype: 'keyedit', templateType: '', statu: 1, oneki: '' });
  else if (type === 'lookup' || type === 'mlookup') {
    const { title: own, ...rest } = createReferenceField(db, fieldname!, name!, detail);
    const number = /\d*$/.exec(name!)![0];
    Object.assign(field, rest, {
      ...(type === 'mlookup' && { widgettype: type }),
      title: title.startsWith('Key_') ? `${own ?? title} ${number}`.trim() : title,
    });
  } else if (type!.includes('=')) {
    const choices = parseChoices(kind);
    Object.assign(field, {
      widgettype: 'combo',
      widgetinit: JSON.stringify(choices),
      default: choices[0]![0],
    });
  } else if (type === 'eposta') Object.assign(field, { extrawidgettype: 'email', autoCapitalize: 'none' });
  else if (type === 'numeric')
    Object.assign(field, {
      widgettype: type,
      tablefieldtype: type,
      precision: Number(detail ?? 2),
      // A new product has VAT, so that nobody sells without it by mistake.
      ...(/^kdv(satis|alis)/.test(name!) && { default: '20' }),
    });
  else if (type === 'date' || type === 'time')
    Object.assign(field, { widgettype: type, tablefieldtype: type });
  else if (type === 'tckimliknotnb' || type === 'verginumarasitnb') field.extrawidgettype = type;
  else if (type === 'coordinate')
    Object.assign(field, {
      widgettype: type,
      fieldname_x: `${name}_latitude`,
      fieldname_y: `${name}_longitude`,
    });
  else field.widgettype = type;
  return field;
}

/** Returns a field as this company describes it: mandatory, read-only, or without its choices. */
function applyCompanySetup(db: Db, field: Row): Row {
  const { leavesOutChoices, mandatoryFields, readOnlyFields } = companyOf(db);
  const { fieldname, widgettype, widgetinit } = field;
  if (mandatoryFields.includes(fieldname)) field.mandatory = true;
  if (readOnlyFields.includes(fieldname)) field.readonly = true;
  if (!leavesOutChoices || widgettype !== 'combo' || !widgetinit || /_key_sis_doviz/.test(fieldname))
    return field;
  const isPlace = /_key_sis_(sube|depo)/.test(fieldname);
  return { ...field, widgetinit: '[]', ...(!isPlace && { liste: widgetinit }) };
}

/**
 * Returns the parts of a page's heading, such as "m_adresler:scf_carikart_adresleri Adresler". `tagname` is the field
 * with the lines, undefined for a page without lines.
 */
export function parseHeading(heading: string) {
  const [, parent, tagname, table, title] = /^(?:(m_\w+)\/)?(?:(m_\w+):(\w+) )?(.+)$/.exec(heading)!;
  return { parent, tagname, table, title };
}

/** Returns the pages of a form with their fields, as the server describes them to the app. */
export function createTemplate(ctx: CallContext, form: FormTemplate): Row[] {
  if (typeof form === 'function') return form(ctx);
  const { db } = ctx;
  const [table, pages] = form;
  const groups: Row[] = [];
  for (const [heading, fields] of Object.entries(pages)) {
    const { parent, tagname, table: lineTable, title: pagename } = parseHeading(heading);
    const page: Row = {
      pagename,
      pagetype: tagname ? 'Liste' : 'Normal',
      tagname: tagname ?? '',
      modelname: lineTable ?? table,
      showbarcode: 0,
      alanlar: fields
        .trim()
        .split(/\s+/)
        .map(token => applyCompanySetup(db, createField(db, lineTable ?? table, token))),
      subpages: [],
    };
    const parentPage = parent && groups.find(group => group.tagname === parent);
    (parentPage ? parentPage.subpages : groups).push(page);
  }
  return groups;
}

const fieldTypeOf = (value: unknown): string => {
  if (typeof value === 'number' || /^-?\d+\.\d{10}$/.test(String(value))) return 'numeric';
  if (/^\d{4}-\d\d-\d\d/.test(String(value))) return 'date';
  return /^\d\d:\d\d(:\d\d)?$/.test(String(value)) ? 'time' : 'text';
};

/**
 * Returns the filter fields of a list, made from the columns of its rows. The first one chooses among the user's saved
 * filters, `designs`.
 */
export function createFieldList(rows: Row[], designs: string[], table: string): Row[] {
  const samples = new Map<string, unknown>();
  for (const row of rows)
    for (const [name, value] of Object.entries(row))
      if (
        !/^(_key|_user|m_|aws_url|yetkili_cari)/.test(name) &&
        (!samples.get(name) || samples.get(name) === '-')
      )
        samples.set(name, value);
  const selector = {
    fieldname: 'filtre.__tablotercihleri',
    title: 'Kayıtlı Filtreler',
    widgettype: 'combo',
    tablefieldtype: 'text',
    show: true,
    widgetinit: JSON.stringify(designs.map(name => [name, name])),
    default: designs.find(name => !name.includes('mobil.')) ?? '',
  };
  const titles = new Set<string>();
  const fields = [...samples].map(([name, value]) => {
    const type = fieldTypeOf(value);
    const { title } = columnInfoOf(name);
    // Some columns are there under two names; one of them is enough.
    const show = !titles.has(title);
    titles.add(title);
    const letters = choicesOfColumn(table, name);
    return {
      fieldname: `filtre.${name}`,
      title,
      // Numbers are text fields, too, because ">=5" and "100:200" are filters.
      widgettype: type === 'date' ? 'date' : 'text',
      tablefieldtype: type,
      show,
      ...(letters.length && { widgettype: 'combo', widgetinit: JSON.stringify(letters) }),
    };
  });
  return [
    { pagename: 'Filtre', pagetype: 'Normal', tagname: '', alanlar: [selector, ...fields], subpages: [] },
  ];
}

/**
 * Returns the next free number of a column: "FT000012" gives "FT000013". Goes on from the last one with this prefix
 * that `filters` find, else from the branch's or the company's others; the first one is "000001".
 */
export function nextNumber(
  { db }: CallContext,
  { table_name, column_name, on_eki, filters, kategori }: Row,
): string {
  const prefix = String(on_eki ?? '').replace(/\d+$/, '');
  const textOf = (row: Row) => String(row[column_name] ?? '');
  // Cheques and bonds share a table, and have numbers of their own.
  const ofKind = (row: Row) => !kategori || String(row.turu ?? '').startsWith(kategori);
  const rows = db.table(String(table_name)).filter(ofKind);
  const used = rows.map(textOf);
  // Invoices of payment devices have the devices' numbers, so the company's numbers don't go on from there.
  const rowsOfCompany = rows.filter(row => !row.ontanimli_uuid);
  const numbersMatching = (wanted: Row[]) => queryRows(rowsOfCompany, { filters: wanted }).map(textOf);
  // A branch without records goes on with the numbers of the whole company.
  const matching = numbersMatching(filters ?? []);
  const similar = matching.length
    ? matching
    : numbersMatching((filters ?? []).filter((one: Row) => !one.field.startsWith('_key_sis_sube')));
  const lastWithPrefix = (texts: string[]) =>
    texts.findLast(text => text.startsWith(prefix) && /\d$/.test(text));
  const model = lastWithPrefix(similar) ?? ((prefix && lastWithPrefix(used)) || `${prefix}000000`);
  const [, head, digits] = /^(.*?)(\d+)$/.exec(model)!;
  const taken = used.filter(text => text.startsWith(head!) && /^\d+$/.test(text.slice(head!.length)));
  const highest = taken.reduce((max, text) => {
    const number = BigInt(text.slice(head!.length));
    return number > max ? number : max;
  }, 0n);
  return head + String(highest + 1n).padStart(digits!.length, '0');
}
