export type MessagePart = string | { icon: string; name: string };

const ENTITIES: Record<string, string> = { nbsp: ' ', amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'" };

/** Only what is written like a tag: "a <b ve c> d" is somebody's text. */
const TAG = /<\/?([a-z][a-z0-9]*)((?:\s+[\w:-]+\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'>]+))*)\s*\/?>/gi;
const HIDDEN = /<(script|style)\b[^>]*>[\s\S]*?<\/\1\s*>|<!--[\s\S]*?-->/gi;
const BREAKS = /^(br|p|div|li|tr)$/i;

/** Where an emoticon lies below the folder of chat icons; desktops write its address with either slash. */
function iconPath(address: string): string {
  const path = address.split('\\32\\')[1]?.replace('\\', '/') ?? address.split('/32/')[1] ?? '';
  return path.split('/').includes('..') ? '' : path;
}

/** A message may hold markup: its words, its line breaks and its emoticons are shown, nothing else of it. */
export function messageParts(markup: string, oneLine = false): MessagePart[] {
  const parts: MessagePart[] = [];
  let text = '';
  const add = (more: string) => {
    text += more.replace(/&(nbsp|amp|lt|gt|quot|#39);/g, (_, name: string) => ENTITIES[name]!);
  };
  const end = (last = false) => {
    const shown = oneLine ? text.replace(/\s+/g, ' ') : text.replace(/\n{3,}/g, '\n\n');
    const whole = parts.length ? shown : shown.trimStart();
    if (whole) parts.push(last ? whole.trimEnd() : whole);
    text = '';
  };
  const source = markup.replace(HIDDEN, '');
  let from = 0;
  for (const { 0: tag, 1: name, 2: attributes, index } of source.matchAll(TAG)) {
    add(source.slice(from, index));
    from = index + tag.length;
    const icon = /^img$/i.test(name!)
      ? iconPath(/\ssrc\s*=\s*["']?([^"'>]*)/i.exec(attributes!)?.[1] ?? '')
      : '';
    if (icon) {
      end();
      parts.push({
        icon,
        name: icon
          .split('/')
          .pop()!
          .replace(/\.\w+$/, ''),
      });
    } else if (BREAKS.test(name!) && text && !text.endsWith('\n')) text += '\n';
  }
  add(source.slice(from));
  end(true);
  return parts;
}

/** Without pictures. */
export const plainText = (markup: string, oneLine = true): string =>
  messageParts(markup, oneLine)
    .map(part => (typeof part === 'string' ? part : `:${part.name}:`))
    .join('')
    .trim();
