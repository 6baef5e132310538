import { decodeBytes, fromBase64 } from '@/platform/codePages';

/** Condensed print; in a report it stands once, ahead of the pages. Each page ends with a form feed. */
export const MARKER = '\x1b\x0f';

/** A character report travels as Base64 of code page 857, control characters included. */
export const reportText = (base64: string): string => decodeBytes(fromBase64(base64), 857);

/** The pages and what follows the last; undefined for a text that can't be cut. */
function pagesOf(text: string): { pages: string[]; tail: string } | undefined {
  const parts = text.split(MARKER);
  if (parts.length !== 2) return undefined;
  const pages = parts[1]!.split('\f');
  return { tail: pages.pop()!, pages };
}

/** The pages from first to last; undefined when there are no such pages. */
export function cutPages(text: string, first: number, last: number): string | undefined {
  const found = pagesOf(text);
  if (!found || !(first >= 1 && first <= last && last <= found.pages.length)) return undefined;
  return MARKER + [...found.pages.slice(first - 1, last), found.tail].join('\f');
}
