import type { Values } from '@/framework/form/types';

/** Returns the keys in a set as the server writes it: "{12,7}" gives ["12", "7"]. [] for anything but a text. */
export const parseKeySet = (text: unknown): string[] =>
  typeof text === 'string'
    ? text
        .replace(/[{}\s]/g, '')
        .split(',')
        .filter(Boolean)
    : [];

/**
 * Returns key and name of the records in a set such as "{12,7}", as a field for several records holds them: [{ _key:
 * "12", odano: "105" }, …]. `fetchRecord` is called for each key; where it returns nothing the name is the key. [] for
 * an empty set.
 */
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
