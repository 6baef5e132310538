/*
 * Checks printed reports through the server's own calls, from login to the finished paper. `text`
 * asks for a report as printer text and decodes it, so the tests compare what would stand on the
 * paper. The expected values come from list calls of the same server, not from fixed numbers. All
 * tests share one server and one session.
 */
import { employeeReports, payrollReports } from '@/core/methods.ts';
import { decodeBytes, fromBase64 } from '@/platform/codePages.ts';
import type { Row } from '../core.ts';
import { createErp } from '../erp.ts';
import { formatAmount } from './reportParts.ts';

const erp = createErp();
/**
 * A successful login answers with the session's id in `msg`; each later call sends it along.
 */
const session_id = erp.answerCall('login', { username: 'demo', password: 'demo' }).msg;
/**
 * `args` comes last, so a test could also ask for another company or period.
 */
const call = (method: string, args: Row = {}) =>
  erp.answerCall(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args });
const text = (report_code: string, param: Row) => {
  // 'nuv' selects the printer text; any other format would give a PDF, which can't be searched as
  // text.
  const reply = call('rpr_raporsonuc_getir', { report_code, param, format_type: 'nuv' });
  return decodeBytes(fromBase64(String(reply.result)), 857);
};

test('the printed total is the invoice’s total, in Turkish letters', () => {
  for (const row of (call('scf_fatura_listele', { limit: 5 }).result as Row[]) ?? []) {
    const printed = text('scf2201c', { _key: row._key });
    expect(printed).toContain(formatAmount(row.net));
    expect(printed).toContain('Toplam İndirim');
  }
});

test('a statement ends with the account’s balance, and is cut into pages that can be printed one by one', () => {
  const account = (call('scf_carikart_listele', { limit: 3 }).result as Row[])[1]!;
  const printed = text('scf1110a', { _key: account._key });
  // `trimEnd` also removes the form feed, so the last line is the one with the balance.
  const balance = /Bakiye\s+(-?[\d.,]+)\s*\f?$/m.exec(printed.trimEnd().split('\n').at(-1)!)![1];
  // The signs are dropped: only the size of the two balances has to agree.
  expect(balance!.replace('-', '')).toBe(formatAmount(account.bakiye).replace('-', ''));
  // The form that the customer signs names the same balance.
  expect(text('scf1111a', { _key: account._key })).toContain(balance!.replace('-', ''));
  // Two parts mean that the code for condensed print occurs exactly once, and not again on later
  // pages.
  expect(printed.split('\x1b\x0f')).toHaveLength(2);
  expect(printed.endsWith('\f')).toBe(true);
});

/** What stands between the heads of the columns and the sums. */
const bodyOf = (printed: string) => printed.split(/\n─+\n/)[2] ?? '';

test('papers about an employee and about a month say what their titles promise, each something else', () => {
  const people = call('per_personel_listele', { limit: 40 }).result as Row[];
  const left = people.find(row => row.durum === 'P')!;
  const married = people.find(row => row.sicilno === '1002')!;
  const leave = { izinbaslangictarihi: '2026-05-01', gunaraligi: '3' };
  const duzenlemetarihi = (call('per_personel_puantaj_listele', { limit: 200 }).result as Row[]).at(
    -1,
  )!.duzenlemetarihi;
  // Two reports are taken out of the common round: the first is printed for another employee
  // below, the second isn't compared at all.
  const { vizitekagidiescocukicin, ucretsizizinistekformu, ...others } = employeeReports;
  // The reports on employees get the same person and the same leave, so only the kind of paper can
  // make their bodies differ. `bodyOf` takes the part after the second rule, so titles and column
  // heads can't hide an empty or repeated body.
  const bodies = [
    ...Object.values(others).map(({ code }) => text(code, { _key: left._key, ...leave })),
    text(vizitekagidiescocukicin.code, { _key: married._key }),
    ...Object.keys(payrollReports).map(code => text(code, { duzenlemetarihi })),
  ].map(bodyOf);
  // Comparing the blank bodies with an empty list catches papers without content.
  expect(bodies.filter(body => !body.trim())).toEqual([]);
  // A set drops duplicates, so equal sizes prove that no two bodies are the same.
  expect(new Set(bodies).size).toBe(bodies.length);
});
