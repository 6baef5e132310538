import { formatDayAndTime } from '@/core/days';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import { isSameValue } from '@/framework/sending/compare';
import type { Conflict } from '@/framework/sending/merge';
import { formatValue } from './formConfirmation';
import type { FormModel } from './formModel';
import { type FieldDefinition, subpageOf, valueName } from './template';
import type { Values } from './types';

const MAX_TEXTS = 3;

/**
 * Returns a text by which the user recognises a record: whose or what it is, its number and what he has typed, three
 * values at most. In the form of a new record also when `record` was stored: "Yılmaz Ltd · F-102 · 3 000 € · 22.12.2026
 * 17:50".
 */
export const recordName = (form: FormModel, record: Values): string =>
  [
    ...form.descriptionTexts(record).slice(0, MAX_TEXTS),
    form.storedKey === undefined && formatDayAndTime(record._cdate),
  ]
    .filter(Boolean)
    .join(' · ');

/**
 * Returns the template's fields of a line, without those that the user has no right to see in lines of others; [] if
 * the template doesn't know such lines. `path`: "m_kalemler", or "m_kalemler/17/m_seriler/3" for a line within a line.
 */
function visibleLineFields(form: FormModel, path: string): FieldDefinition[] {
  const [linesField = '', , ...inner] = path.split('/');
  const hiddenFields = form.hiddenLineFields(linesField);
  const page = inner[0] ? subpageOf(form.linePage(linesField), inner[0]) : form.linePage(linesField);
  return (page?.alanlar ?? []).filter(({ fieldname }) => !hiddenFields.includes(valueName(fieldname)));
}

/** Returns the first values of a line as a text. */
const lineName = (form: FormModel, path: string, line: Values): string =>
  visibleLineFields(form, path)
    .map(field => formatValue(field, line[valueName(field.fieldname)]))
    .filter(Boolean)
    .slice(0, MAX_TEXTS)
    .join(' · ');

const NOTHING = '-';

/**
 * Returns the text of the question about a conflict, without asking it: which line it is, and each field with the
 * user's value and the colleague's. If one of the two has removed the line, says who.
 */
function conflictText(
  form: FormModel,
  { path, names, mine, theirs }: Conflict,
  changedAt: string | undefined,
): string {
  const [linesField] = path.split('/');
  const isLine = !!linesField && !!form.linePage(linesField);
  const fields = isLine ? visibleLineFields(form, path) : form.shownFields;
  const findField = (name: string) => fields.find(one => valueName(one.fieldname) === name);
  const about = isLine ? lineName(form, path, mine ?? theirs ?? {}) : '';
  const when = formatDayAndTime(changedAt);
  const differing = names.filter(name => findField(name) && !isSameValue(mine?.[name], theirs?.[name]));
  const both = differing.map(name => {
    const field = findField(name)!;
    const [own, other] = [mine, theirs].map(values => formatValue(field, values?.[name]) || NOTHING);
    return `\n${translate._(field.title ?? name)}\n${translate._('Sizde:')} ${own}\n${translate._('Sunucuda:')} ${other}`;
  });
  const gone = theirs ? 'Sildiğiniz satırı başkası değiştirmiş.' : 'Değiştirdiğiniz satırı başkası silmiş.';
  const head = translate._('Siz çalışırken bu kayıt başka yerden değiştirilmiş.');
  return [`${head} ${when}`.trim(), about, ...(names.length ? both : [translate._(gone)])]
    .filter(Boolean)
    .join('\n');
}

/**
 * Asks the user whether his change or his colleague's counts, showing both values. Returns 'theirs' without asking if
 * he has no right to see them; undefined if he leaves the question. Changes nothing itself.
 * @param changedAt when the colleague has saved
 */
export async function askWhoseValue(
  app: Pick<AppServices, 'askUser'>,
  form: FormModel,
  conflict: Conflict,
  changedAt?: string,
): Promise<'mine' | 'theirs' | undefined> {
  const hiddenFields = form.hiddenLineFields(conflict.path.split('/')[0]!);
  const isVisibleDifference = (name: string) =>
    !hiddenFields.includes(name) && !isSameValue(conflict.mine?.[name], conflict.theirs?.[name]);
  if (conflict.names.some(name => hiddenFields.includes(name)) && !conflict.names.some(isVisibleDifference))
    return 'theirs';
  const [mine, theirs] = ['Benimki Kalsın', 'Sunucudaki Kalsın'] as const;
  const text = conflictText(form, conflict, changedAt);
  const answer = await app.askUser('Bu Arada Değişmiş', text, [mine, theirs], 'Warning');
  return answer === theirs ? 'theirs' : answer === mine ? 'mine' : undefined;
}

/**
 * Asks the user, one after the other, about each value that he and a colleague have both changed. Returns those for
 * which the colleague's change counts, for `rebaseOnto`; an empty set if there are no conflicts. Undefined if he leaves
 * a question: then nothing may be sent. Doesn't change the form.
 */
export async function resolveConflicts(
  app: AppServices,
  form: FormModel,
  stored: Values,
): Promise<Set<string> | undefined> {
  const theirs = new Set<string>();
  for (const conflict of form.findConflicts(stored)) {
    const whose = await askWhoseValue(app, form, conflict, stored._date);
    if (!whose) return undefined;
    if (whose === 'mine') continue;
    theirs.add(conflict.path);
    for (const name of conflict.names) theirs.add(`${conflict.path}/${name}`);
  }
  return theirs;
}

const AGAIN = 'Tekrar Gönder';
const TWICE =
  'Önceki denemeye yanıt gelmedi, kayıt yapılmış olabilir. Tekrar gönderilirse aynı kayıt iki kez oluşabilir.';

/**
 * Asks the user whether the first of these records is the one that an earlier save without an answer has stored.
 * Returns it if he says yes, 'missing' if his is to be sent again, undefined if he leaves. Without any records asks
 * whether to send again although that can store it twice. Sends nothing itself.
 */
export async function askWhichRecord(
  app: AppServices,
  [one]: readonly Values[],
  nameOf: (record: Values) => string,
): Promise<Values | 'missing' | undefined> {
  const question = translate._('Önceki denemeye yanıt gelmemişti. Kaydınız bu mu?');
  const text = one ? `${question}\n${nameOf(one)}` : TWICE;
  // People press the first button without reading, so it is a harmless one.
  const choices = one ? ['Evet', AGAIN, 'Vazgeç'] : ['Vazgeç', AGAIN];
  const answer = await app.askUser('Uyarı!', text, choices, 'Warning');
  return answer === AGAIN ? 'missing' : answer === 'Evet' ? one : undefined;
}

/**
 * Tells the user in a dialog that the network has made the server store a record twice, or the lines that he has added,
 * and that he has to delete one. Returns true if he wants to open the list for that; opens and deletes nothing itself.
 * `duplicates`: the equal records or, after a change, the record and then its surplus lines.
 */
export async function askToOpenDuplicates(
  app: AppServices,
  form: FormModel,
  duplicates: readonly Values[],
): Promise<boolean> {
  const [record, ...lines] = duplicates as [Values, ...Values[]];
  const isChange = form.storedKey !== undefined;
  const told = isChange
    ? 'Bağlantı kesilince ağ kaydı yeniden göndermiş: eklediğiniz satırlar kayıtta iki kez var. Fazlasını silin:'
    : 'Bağlantı kesilince ağ kaydı yeniden göndermiş: sunucuda aynı kayıttan birden çok var. Fazlasını silin:';
  const linesFieldOf = (line: Values) =>
    form.linesFields.find(linesField => record[linesField]?.includes(line)) ?? '';
  const names = isChange
    ? lines.map(line => lineName(form, linesFieldOf(line), line))
    : duplicates.map(one => recordName(form, one));
  const text = [translate._(told), ...names].join('\n');
  return (await app.askUser('Uyarı!', text, ['Listeyi Aç', 'Tamam'], 'Warning')) === 'Listeyi Aç';
}
