import { data } from './data';

/**
 * Gives the user exactly the rights for which `isGranted` returns true, by their keys without the company; all of them
 * if it isn't given. They hold until `jest.restoreAllMocks()`, or until `restore()`, or until the test logs in.
 */
export function grantRights(isGranted: (right: string) => boolean = () => true): { restore(): void } {
  const rights = new Proxy<Record<string, boolean>>(
    {},
    { get: (_, key) => isGranted(String(key).replace(/^(?!gen\.)\w*\./, '')) },
  );
  return jest.replaceProperty(data, 'firmaYetkiListesi', rights);
}
