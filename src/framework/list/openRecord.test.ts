/*
 * Runs `openRecord` against a mocked navigation and info panel, so that each case ends either in a
 * recorded `push` or in a recorded message. The cases cover the rights of the list and of the
 * form, copies and a screen that isn't registered. The last test checks separately which tabs
 * `allowedTabs` leaves for the rights granted.
 */
import { infoPanel } from '@/core/infoPanel';
import { navigation } from '@/core/navigation';
import { grantRights } from '@/core/testing';
import { openRecord, viewOnlyForm } from './openRecord';
import type { ListContext, ListParams, OpenMode } from './types';
import { allowedTabs } from './useList';

const push = jest.spyOn(navigation, 'push').mockImplementation(() => {});
const said = jest.spyOn(infoPanel, 'updatePanel').mockImplementation(() => {});
jest.spyOn(navigation, 'isRegistered').mockImplementation(name => name !== 'Scf3101');
// The tests read the first recorded call, so calls of earlier cases must go. The mock
// implementations stay.
beforeEach(() => jest.clearAllMocks());

const brand = { screen: 'Scf2191', title: 'Marka Bilgileri' };
/**
 * With `rights` of its own, the form ignores the list's: holding `view change` but not `fat.01`
 * doesn't open it.
 */
const invoice = { screen: 'Scf2201', title: 'Fatura', rights: { view: 'fat.01', change: 'fat.03' } };
const NO_RIGHT = 'Yetki ya da yetkileriniz yok, ';

/** `may`: rights of the list, and those that the user holds elsewhere. */
test.each<[string, object, OpenMode, string, string]>([
  ['a record is changed with both rights', brand, 'Modify', 'view change', 'Modify'],
  ['without the right to change it is looked at', brand, 'Modify', 'view', 'View'],
  ['and without any it isn’t opened at all', brand, 'Modify', '', `${NO_RIGHT}Marka Bilgileri`],
  ['a copy is a new record', brand, 'copy', 'add', 'Modify'],
  ['what belongs to another list has that one’s rights', invoice, 'View', 'view change', `${NO_RIGHT}Fatura`],
  ['whatever the list it is opened from allows', invoice, 'Modify', 'fat.01 fat.03', 'Modify'],
  [
    'a form that isn’t there yet says so by its name',
    { screen: 'Scf3101', title: 'Kasa Fişi' },
    'View',
    'view',
    'Kasa Fişi: Bu ekran mobil uygulamada henüz yok.',
  ],
])('%s', (_, record, how, may, outcome) => {
  // An empty `may` splits into `['']`, which matches none of the rights asked for here.
  const holds = (right: unknown) => may.split(' ').includes(String(right));
  const rights = { list: true, view: holds('view'), add: true, change: holds('change'), remove: false };
  const c: Pick<ListContext, 'rights' | 'hasRight' | 'fiscalPeriod'> = {
    rights,
    hasRight: holds,
    fiscalPeriod: 1,
  };
  openRecord(record as typeof brand, how, { _key: 9223365439785130005n }, c);
  const opened = push.mock.calls[0]?.[1] as { mod: string; donem_kodu: number } | undefined;
  // Without a `push` there is no `mod`, so the message shown is compared instead.
  expect(opened?.mod ?? said.mock.calls[0]?.[0]).toBe(outcome);
  // Last year's record is asked for in last year.
  if (opened) expect(opened.donem_kodu).toBe(1);
});

test.each([
  ['its own list', invoice, true],
  ['a list that only shows it', viewOnlyForm(invoice), false],
])('looked at from %s, it can be changed: %s', (_, record, changes) => {
  // `Boolean` grants every right that has a name and refuses undefined, which is what
  // `viewOnlyForm` leaves as the right to change.
  const c = { rights: {} as ListContext['rights'], hasRight: Boolean };
  openRecord(record, 'View', { _key: 9223365439785130005n }, c);
  // `mod` is `View` for both, as asked; only `isAuthChange` tells them apart.
  expect(push.mock.calls[0]?.[1]).toMatchObject({ mod: 'View', isAuthChange: changes });
});

test.each([
  ['a.00 b.00', 'A B'],
  // Whoever may not see the first tab begins with another one.
  ['b.00', 'B'],
  ['', 'A'],
])('tabs for whoever holds "%s": %s', (may, seen) => {
  grantRights(key => may.split(' ').includes(key));
  const tabs = ['A', 'B'].map(label => ({ label, rights: { list: `${label.toLowerCase()}.00` } }));
  // With no right at all, the first tab is still expected, not an empty list.
  expect(allowedTabs(tabs, {} as ListParams).map(tab => tab.label)).toEqual(seen.split(' '));
});
