import type { ListFilterEntry } from '@/core/data';
import { isYes } from '@/core/flags';
import type { MailTemplateRow } from '@/core/records/system';
import { escapeMarkup, replaceTurkishCharactersUtf8 } from '@/core/text';

/** The server's numbers for the kinds of documents that mail templates are made for, by report code. */
const TEMPLATE_KINDS: Record<string, number> = {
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
/**
 * Returns the kind of document whose mail templates fit a report: "3" for "scf2201b". "0" if the report has none of its
 * own: then templates of all kinds fit.
 */
export const templateKindOf = (report = ''): string => String(TEMPLATE_KINDS[report] ?? 0);

/**
 * Returns the filters for fetching the active templates for a kind of document and the general ones. For kind "0" all
 * active templates.
 */
export function templateFilters(kind: string): ListFilterEntry[] {
  const active: ListFilterEntry = { field: 'durum', operator: '=', value: 'A' };
  return kind === '0' ? [active] : [active, { field: 'turu', operator: 'IN', value: `0,${kind}` }];
}

/**
 * Returns the default template for this kind of document, or else the last default template of another kind. Undefined
 * if no template is a default one.
 */
export function defaultTemplate(
  templates: readonly MailTemplateRow[],
  kind: string,
): MailTemplateRow | undefined {
  const defaults = templates.filter(one => isYes(one.ontanimli));
  return defaults.find(one => String(one.turu) === kind) ?? defaults.at(-1);
}

/**
 * Returns the addresses from which the user may send, each with the label to show. `addresses`: as the server lists
 * them, the company's first and the user's last. One or two of them are labelled with their owners' names: "b@x.com
 * (nilay)". Returns only the last one unless `mayUseAllAddresses`; [] if it is empty.
 */
export function createSenderChoices(
  addresses: readonly string[],
  { company, user, mayUseAllAddresses }: { company: string; user: string; mayUseAllAddresses: boolean },
): [address: string, label: string][] {
  const owners = addresses.length === 2 ? [company, user] : addresses.length === 1 ? [user] : [];
  const senders = addresses.map((address, at): [string, string] => [
    address,
    address && owners[at] ? `${address} (${owners[at]})` : address,
  ]);
  return (mayUseAllAddresses ? senders : senders.slice(-1)).filter(([address]) => address);
}

/**
 * Returns a typed message as an HTML page, with a paragraph for each line. Leaves out empty lines. "<" and "&" are
 * shown as they were typed.
 */
export function messageAsHtml(message: string): string {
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

/** Returns the addresses of a list separated by commas, without blanks around them. "" stands where one is missing. */
const splitAddresses = (text: string) => text.split(',').map(part => part.trim());

/** Returns a typed list of addresses as the server expects it: "a@b.com,c@d.com". Leaves out gaps. */
export const formatAddresses = (text: string): string => splitAddresses(text).filter(Boolean).join(',');
/**
 * Like `formatAddresses`, but leaves a gap between two commas as it is: "a@b.com,,c@d.com". `isValidEmailFormat` then
 * refuses the list, because the user may have forgotten somebody there.
 */
export const formatRecipients = (text: string): string => splitAddresses(text).join(',');

/** Returns the addresses that are in both lists, separated by ", "; "" if none is. */
export function commonAddresses(first: string, second: string): string {
  const known = splitAddresses(second);
  return splitAddresses(first)
    .filter(address => address && known.includes(address))
    .join(', ');
}

/** Returns the typed list with these addresses added, separated by ", ". Each address is in it once. */
export const addAddresses = (text: string, picked: readonly string[]): string =>
  [...new Set(formatAddresses([text, ...picked].join()).split(','))].filter(Boolean).join(', ');
