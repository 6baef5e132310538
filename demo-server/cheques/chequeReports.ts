/** Reports about a cheque and the slips that it has gone through. */
import type { CallContext, Report, Row } from '../core.ts';
import { keyOf } from '../json.ts';
import { formatAmount, formatDay, recordField, requireRecord } from '../reports/reportParts.ts';

/** Creates a report about one cheque and its slips. `cellsOf` returns the cells of a slip. */
const createChequeReport = (
  title: string,
  columns: ReturnType<Report['createContent']>['columns'],
  cellsOf: (row: Row) => string[],
): Report => ({
  title,
  // The one parameter is the cheque, whose key arrives as `_key` in `param`.
  parameterFields: () => [recordField('Çek-Senet', 'bcs2000', 'portfoyno')],
  createContent(param: Row, ctx: CallContext) {
    const { _key, portfoyno, serino, borclu, bankaadi, vade, tutar, _key_sis_doviz } = requireRecord(
      ctx,
      keyOf(param._key),
      'Lütfen çek-senet seçiniz!',
    );
    // The key limits the list to this cheque; without it the method would return the movements of
    // all cheques.
    const moves = ctx.call('bcs_ceksenet_hareket_listele', { filters: '', params: { _key } }).result as Row[];
    const facts: [string, string][] = [
      ['Seri No', serino],
      ['Borçlu', borclu],
      ['Banka', bankaadi],
      ['Vade', formatDay(vade)],
    ];
    // Facts without a value are dropped, so a cheque without a bank has no empty line for it. The
    // movements arrive last one first and are turned round, so that the report follows the
    // cheque's way from its first slip. An unknown currency leaves the amount without a name.
    return {
      title: `${title} ${portfoyno}`,
      details: facts.filter(([, value]) => value),
      columns,
      rows: moves.reverse().map(cellsOf),
      totals: [['Tutar', `${formatAmount(tutar)} ${ctx.db.find(_key_sis_doviz)?.adi ?? ''}`]],
    };
  },
});

/**
 * Both reports read the same movements and differ in title and columns. The cells must stand in
 * the order of the columns, as nothing else links them.
 */
export const chequeReports: Record<string, Report> = {
  bcs2001a: createChequeReport(
    'Çek-Senet Fişi',
    [
      ['Bordro No', 14],
      ['Türü', 40],
    ],
    row => [row.bordrono, row.turu],
  ),
  bcs2010a: createChequeReport(
    'Çek-Senet Ekstresi',
    [
      ['Bordro No', 14],
      ['Türü', 30],
      ['Hesap', 40],
      ['Açıklama', 30],
    ],
    row => [row.bordrono, row.turu, row.hesap, row.aciklama],
  ),
};
