/** Finds where in our source an error of the bundle comes from. */
import { readFileSync } from 'node:fs';
import { SourceMap } from 'node:module';

type Frame = { lineNumber: number; column: number };

export function createErrorLocator(bundle: string) {
  let map: SourceMap | undefined;

  const framesOf = (stack: string | Frame[]): Frame[] =>
    typeof stack === 'string'
      ? [...stack.matchAll(/\.js:(\d+):(\d+)/g)].map(([, line, column]) => ({
          lineNumber: Number(line),
          column: Number(column) - 1,
        }))
      : stack;

  /**
   * Returns an error's first line and its place, such as "x is undefined (src/cash/slip.ts:12)". Without a place if
   * none is in src.
   */
  return function explain({ message, stack = '' }: { message?: string; stack?: string | Frame[] }): string {
    map ??= new SourceMap(JSON.parse(readFileSync(`${bundle}.map`, 'utf8')));
    const places = framesOf(stack).map(
      ({ lineNumber, column }) => map!.findEntry(lineNumber - 1, column) as any,
    );
    const own = places.find(({ originalSource = '' }) => originalSource.startsWith('/src/'));
    const text = String(message).split('\n')[0];
    return own ? `${text} (${own.originalSource.slice(1)}:${own.originalLine + 1})` : text!;
  };
}
