import type { ListFilterEntry } from '@/core/data';
import { isYes } from '@/core/flags';
import type { Key } from '@/core/keys';
import { escapeMarkup, replaceTurkishCharactersUtf8 } from '@/core/text';

/** Mail templates belong to a kind of document. "0" are those for all of them. */
const KINDS: Record<string, number> = {
  scf1110a: 1,
  scf2201d: 2,
  scf2201b: 3,
  scf2201a: 4,
  scf2201c: 5,
  scf1111a: 6,
  scf3101a: 7,
  scf4300a: 8,
  scf4301a: 9,
  scf4320a: 10,
  scf9012b: 11,
  scf9014b: 12,
  bcs2101a: 13,
  bcs1101a: 14,
  scf1301a: 15,
  shy1000a: 20,
  shy1000b: 21,
  nuv2251a: 99,
};
export const messageKind = (report = ''): string => String(KINDS[report] ?? 0);

export interface Template {
  _key: Key;
  baslik: string;
  ontanimli: string;
  turu: unknown;
}

export function templateFilters(kind: string): ListFilterEntry[] {
  const active: ListFilterEntry = { field: 'durum', operator: '=', value: 'A' };
  return kind === '0' ? [active] : [active, { field: 'turu', operator: 'IN', value: `0,${kind}` }];
}

/** The default template of this kind of document, else the last default of any kind. */
export function defaultTemplate(templates: readonly Template[], kind: string): Template | undefined {
  const defaults = templates.filter(one => isYes(one.ontanimli));
  return defaults.find(one => String(one.turu) === kind) ?? defaults.at(-1);
}

/** Address and label. The company's address comes first, the user's last; most users may send only from theirs. */
export function sendersOf(
  addresses: readonly string[],
  { company, user, all }: { company: string; user: string; all: boolean },
): [address: string, label: string][] {
  const owners = addresses.length === 2 ? [company, user] : addresses.length === 1 ? [user] : [];
  const senders = addresses.map((address, at): [string, string] => [
    address,
    address && owners[at] ? `${address} (${owners[at]})` : address,
  ]);
  return (all ? senders : senders.slice(-1)).filter(([address]) => address);
}

export function htmlOf(message: string): string {
  const paragraphs = message
    .split('\n')
    .filter(Boolean)
    .map(line => `<p>${escapeMarkup(line)}</p>`)
    .join('');
  return (
    '<html lang="tr"><head><meta http-equiv="Content-Type" content="text/html charset=ISO-8859-9"/></head>' +
    `<body><p charset="UTF-8">${replaceTurkishCharactersUtf8(paragraphs.replace(/\s/g, ' '))}</p></body></html>`
  );
}

const partsOf = (text: string) => text.split(',').map(part => part.trim());

/** "a@b.com, c@d.com" as the server wants it. */
export const addressList = (text: string): string => partsOf(text).filter(Boolean).join(',');
/** The same of those who have to get it: a gap stays, and is no address. Somebody may have been forgotten there. */
export const recipients = (text: string): string => partsOf(text).join(',');

/** Who stands in both. */
export function inBoth(one: string, other: string): string {
  const known = partsOf(other);
  return partsOf(one)
    .filter(address => address && known.includes(address))
    .join(', ');
}

/** Picked addresses join those that stand there already. */
export const withAddresses = (text: string, picked: readonly string[]): string =>
  [...new Set(addressList([text, ...picked].join()).split(','))].filter(Boolean).join(', ');
