import type { Values } from '@/framework/form/types';

/** The server keeps a set of records as a text: "{12,7}". */
export const parseKeySet = (text: unknown): string[] =>
  typeof text === 'string'
    ? text
        .replace(/[{}\s]/g, '')
        .split(',')
        .filter(Boolean)
    : [];

/** Each with the name it is known by; one that can't be read is shown by its key. */
export const fetchNamedRecords = (
  keySet: unknown,
  nameField: string,
  fetchRecord: (key: string) => Promise<Values | undefined>,
): Promise<Values[]> =>
  Promise.all(
    parseKeySet(keySet).map(async _key => ({
      _key,
      [nameField]: (await fetchRecord(_key))?.[nameField] ?? _key,
    })),
  );
