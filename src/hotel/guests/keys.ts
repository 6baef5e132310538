import type { Values } from '@/framework/form/types';

/** The server keeps a set of records as a text: "{12,7}". */
export const keysIn = (text: unknown): string[] =>
  typeof text === 'string'
    ? text
        .replace(/[{}\s]/g, '')
        .split(',')
        .filter(Boolean)
    : [];

/** Each with the name it is known by; one that can't be read is shown by its key. */
export const namedKeys = (
  text: unknown,
  name: string,
  read: (key: string) => Promise<Values | undefined>,
): Promise<Values[]> =>
  Promise.all(keysIn(text).map(async _key => ({ _key, [name]: (await read(_key))?.[name] ?? _key })));
