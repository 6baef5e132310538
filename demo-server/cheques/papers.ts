/** What is printed about a cheque: itself, and the way it went. */
import type { CallContext, Report, Row } from '../core.ts';
import { keyOf } from '../json.ts';
import { amount, day, record, wanted } from '../reports/reports.ts';

/**
 * `of` turns one movement into the cells of one line; it must return them in the order of
 * `columns`.
 */
const report = (
  title: string,
  columns: ReturnType<Report['createContent']>['columns'],
  of: (row: Row) => string[],
): Report => ({
  title,
  parameterFields: () => [record('Çek-Senet', 'bcs2000', 'portfoyno')],
  createContent(param: Row, ctx: CallContext) {
    // The text is for the case that no cheque has been chosen. All that follows needs the record.
    const { _key, portfoyno, serino, borclu, bankaadi, vade, tutar, _key_sis_doviz } = wanted(
      ctx,
      keyOf(param._key),
      'Lütfen çek-senet seçiniz!',
    );
    // Goes through the list method, so slip titles and account names come ready-made in each row.
    const moves = ctx.call('bcs_ceksenet_hareket_listele', { filters: '', params: { _key } }).result as Row[];
    const facts: [string, string][] = [
      ['Seri No', serino],
      ['Borçlu', borclu],
      ['Banka', bankaadi],
      ['Vade', day(vade)],
    ];
    // `listMovements` gives the last slip first, hence the reversal: a collected cheque starts
    // with its entry and ends with its collection. Empty facts are left out.
    return {
      title: `${title} ${portfoyno}`,
      details: facts.filter(([, value]) => value),
      columns,
      rows: moves.reverse().map(of),
      totals: [['Tutar', `${amount(tutar)} ${ctx.db.find(_key_sis_doviz)?.adi ?? ''}`]],
    };
  },
});

/**
 * The first report shows slip number and kind; the second adds account and note from the same
 * rows.
 */
export const papers: Record<string, Report> = {
  bcs2001a: report(
    'Çek-Senet Fişi',
    [
      ['Bordro No', 14],
      ['Türü', 40],
    ],
    row => [row.bordrono, row.turu],
  ),
  bcs2010a: report(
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
