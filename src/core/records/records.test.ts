// Holds the types of the server's records against the demo company: each field is there, and written as its type says.
import { execFileSync } from 'node:child_process';
import { companyAndPeriodArguments } from '@/core/data';
import { areasInOrder } from '../../../demo-server/areas.ts';
import { createDemoCompany } from '../../../demo-server/testing.ts';

interface RecordType {
  name: string;
  comment: string;
  fields: { name: string; isOptional: boolean; type: string }[];
}
type Values = Record<string, any>;

const types: RecordType[] = JSON.parse(
  execFileSync(process.execPath, ['scripts/record-types.ts'], { encoding: 'utf8' }),
);

const server = createDemoCompany();
beforeAll(() => server.fetchLoginData());

/** Returns all rows of a list. */
const listRows = (method: string): Values[] =>
  server.fetchResult(method, {
    filters: '',
    params: { __tumdonemler: true, ...companyAndPeriodArguments() },
  }) ?? [];

/** Returns the records that a type describes. Its comment names the method that sends them, and a field with lines. */
function recordsOf(comment: string): Values[] | undefined {
  const names = [...comment.matchAll(/`(\w+)`/g)].map(([, name]) => name!);
  const method = names.find(name => /_(listele|getir)/.test(name));
  if (!method) return undefined;
  const rows = listRows(method.replace(/_getir$/, '_listele'));
  const records = method.endsWith('_getir')
    ? rows.slice(0, 40).flatMap(({ _key }) => (server.fetchResult(method, { key: _key }) ?? []) as Values)
    : rows;
  const linesFields = names.filter(name => name.startsWith('m_')).reverse();
  return linesFields.reduce((all, field) => all.flatMap(record => record[field] ?? []), records);
}

/** Fields of the forms for a table, with those that its stored records lack. */
const formFields = new Set(
  areasInOrder()
    .flatMap(({ forms = {} }) => Object.values(forms))
    .flatMap(form => (Array.isArray(form) ? Object.values(form[1]) : []))
    .join(' ')
    .match(/\w+/g),
);

const FORMS: Record<string, RegExp> = {
  Decimal: /^(-?\d+(\.\d+)?)?$/,
  Day: /^(\d{4}-\d\d-\d\d)?$/,
  Time: /^(\d\d:\d\d(:\d\d)?)?$/,
  DayAndTime: /^(\d{4}-\d\d-\d\d \d\d:\d\d:\d\d)?$/,
  YesNo: /^[EH]$/,
  TrueFalse: /^[tf]$/,
  Key: /^-?\d*$/,
};

/** Returns whether a value is written as the type says. */
function fits(value: any, type: string): boolean {
  if (type.includes(' | ') && !type.includes('<')) return type.split(' | ').some(one => fits(value, one));
  if (type === 'null' || type === 'undefined') return value === null;
  if (type === 'KeyWithChoices') return Array.isArray(value) || fits(value, 'Key');
  if (type.endsWith('[]')) return Array.isArray(value);
  if (/^(Linked\b|Row$|Partial\b|Record\b)/.test(type)) return !value || typeof value === 'object';
  if (type === 'number') return typeof value === 'number';
  if (type === 'Key') return typeof value !== 'object' && FORMS.Key!.test(String(value));
  if (type.startsWith('"')) return value === JSON.parse(type);
  if (typeof value !== 'string') return type === 'unknown';
  return FORMS[type]?.test(value) ?? true;
}

const described = types.filter(({ comment }) => /`\w+_(listele|getir)\w*`/.test(comment));

test.each(described.map(type => [type.name, type] as const))('%s is what the server sends', (_, type) => {
  const records = recordsOf(type.comment)!;
  expect(records.length).toBeGreaterThan(0);
  const faults = type.fields.flatMap(({ name, isOptional, type: form }) => {
    const values = records.filter(record => name in record).map(record => record[name]);
    if (!values.length) return isOptional && formFields.has(name) ? [] : [`${name} isn't there`];
    if (!isOptional && values.length < records.length) return [`${name} is missing in some`];
    const odd = values.find(value => !fits(value, form));
    return odd === undefined ? [] : [`${name} is ${form}, not ${String(odd)}`];
  });
  expect(faults).toEqual([]);
});
