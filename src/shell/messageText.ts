export type MessagePart = string | { icon: string; name: string };

const ENTITIES: Record<string, string> = { nbsp: ' ', amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'" };

/** A tag. Text such as "a <b ve c> d" isn't one. */
const TAG = /<\/?([a-z][a-z0-9]*)((?:\s+[\w:-]+\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'>]+))*)\s*\/?>/gi;
const HIDDEN = /<(script|style)\b[^>]*>[\s\S]*?<\/\1\s*>|<!--[\s\S]*?-->/gi;
const BREAKS = /^(br|p|div|li|tr)$/i;

/**
 * Returns where an emoticon lies in the folder of chat icons, "" if the address isn't one. Desktop apps write it with
 * either slash.
 */
function iconPath(address: string): string {
  const path = address.split('\\32\\')[1]?.replace('\\', '/') ?? address.split('/32/')[1] ?? '';
  return path.split('/').includes('..') ? '' : path;
}

/**
 * Splits a chat message that may contain HTML into texts and emoticons, in order; [] if it has neither. Keeps line
 * breaks unless `oneLine`; all other markup is dropped.
 */
export function parseMessage(markup: string, { oneLine = false } = {}): MessagePart[] {
  const parts: MessagePart[] = [];
  let text = '';
  const addText = (more: string) => {
    text += more.replace(/&(nbsp|amp|lt|gt|quot|#39);/g, (_, name: string) => ENTITIES[name]!);
  };
  /** Adds the text collected so far to `parts`, if there is any, and begins a new one. */
  const finishText = (last = false) => {
    const shown = oneLine ? text.replace(/\s+/g, ' ') : text.replace(/\n{3,}/g, '\n\n');
    const whole = parts.length ? shown : shown.trimStart();
    if (whole) parts.push(last ? whole.trimEnd() : whole);
    text = '';
  };
  const source = markup.replace(HIDDEN, '');
  let from = 0;
  for (const { 0: tag, 1: name, 2: attributes, index } of source.matchAll(TAG)) {
    addText(source.slice(from, index));
    from = index + tag.length;
    const icon = /^img$/i.test(name!)
      ? iconPath(/\ssrc\s*=\s*["']?([^"'>]*)/i.exec(attributes!)?.[1] ?? '')
      : '';
    if (icon) {
      finishText();
      parts.push({
        icon,
        name: icon
          .split('/')
          .pop()!
          .replace(/\.\w+$/, ''),
      });
    } else if (BREAKS.test(name!) && text && !text.endsWith('\n')) text += '\n';
  }
  addText(source.slice(from));
  finishText(true);
  return parts;
}

/** Returns a chat message as text without markup. Emoticons become ":name:". */
export const toPlainText = (markup: string, { oneLine = true } = {}): string =>
  parseMessage(markup, { oneLine })
    .map(part => (typeof part === 'string' ? part : `:${part.name}:`))
    .join('')
    .trim();
