import { decodeBytes, fromBase64 } from '@/platform/codePages';

/**
 * Switches a printer to narrow letters. A report has it once, before its first page. Each page ends with a form feed.
 */
export const CONDENSED_PRINT = '\x1b\x0f';

/** Returns a text report from Base64 of code page 857, control characters included. */
export const decodeReport = (base64: string): string => decodeBytes(fromBase64(base64), 857);

/**
 * Returns a report's pages, and the text after the last one. Text before the first page is left out. Undefined unless
 * `CONDENSED_PRINT` is in it exactly once.
 */
function splitIntoPages(text: string): { pages: string[]; tail: string } | undefined {
  const parts = text.split(CONDENSED_PRINT);
  if (parts.length !== 2) return undefined;
  const pages = parts[1]!.split('\f');
  return { tail: pages.pop()!, pages };
}

/**
 * Returns a report with only the pages from `first` to `last`, counted from 1. Undefined if one of them doesn't exist,
 * `first` is greater than `last`, or the text has no recognisable pages.
 */
export function cutPages(text: string, first: number, last: number): string | undefined {
  const found = splitIntoPages(text);
  if (!found || !(first >= 1 && first <= last && last <= found.pages.length)) return undefined;
  return CONDENSED_PRINT + [...found.pages.slice(first - 1, last), found.tail].join('\f');
}
