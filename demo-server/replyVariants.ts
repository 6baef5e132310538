/** Other ways to spell the same replies. A real server may use any of them, so tests call the app with each. */
import { exactJson } from './json.ts';

type Respell = (name: string, value: any, within: any) => unknown;

/** Returns one of several spellings, always the same for a field's name. */
const pickSpelling = (name: string, ...spellings: unknown[]) => spellings[name.length % spellings.length];

const variants = {
  /** Empty lists as null, "" or {}. */
  lists: (name, value) => (Array.isArray(value) && !value.length ? pickSpelling(name, null, '', {}) : value),
  /** A single row without its list. */
  rows: (name, value) =>
    Array.isArray(value) && value.length === 1 && (value[0]?._key || name === '__data') ? value[0] : value,
  /** Texts that nobody has written as null. */
  texts: (name, value) => (value === '' && name !== 'msg' ? null : value),
  /** Amounts as JSON numbers instead of texts. */
  numbers: (_, value) => (/^-?\d+\.\d{10}$/.test(value) ? exactJson.rawJSON(value) : value),
  /** "No key" as null, "" or no field at all. */
  keys: (name, value) =>
    /^_key_/.test(name) && [0, 0n, '0', '', null].includes(value)
      ? pickSpelling(name, null, '', undefined)
      : value,
  flags(name, value) {
    if (value === 't') return pickSpelling(name, true, 1, 'E', 'true');
    return value === 'f' ? pickSpelling(name, false, 0, 'H', 'false') : value;
  },
  /** Dates with a time. */
  dates: (name, value) =>
    /^\d{4}-\d\d-\d\d$/.test(value)
      ? value + pickSpelling(name, ' 00:00:00', 'T00:00:00', ' 00:00:00.00')
      : value,
  /** Parameters that are empty or missing. */
  parameters: (name, value, { kodu }) =>
    name === 'degeri' && /^\d+\./.test(kodu) ? pickSpelling(kodu, '', undefined) : value,
  /** Refusals with a code that nobody knows. */
  codes: (name, value, { msg }) =>
    name === 'code' && msg !== undefined && ['202', '400', '501'].includes(String(value)) ? 409 : value,
} satisfies Record<string, Respell>;

export type ReplyVariant = keyof typeof variants;
export const REPLY_VARIANTS = Object.keys(variants) as ReplyVariant[];

/** Returns the `replace` for `writeJson` that spells a reply in these ways. */
export const createReplacer = (wanted: readonly ReplyVariant[]) =>
  function (this: unknown, name: string, value: unknown): unknown {
    const kind = wanted.find(one => (variants[one] as Respell)(name, value, this) !== value);
    return kind ? (variants[kind] as Respell)(name, value, this) : value;
  };
