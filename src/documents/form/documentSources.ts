import { documentKinds, type SifType } from '@/core/documentKinds';
import { findRowByKey, hasKey } from '@/core/keys';
import { formatNumber } from '@/core/numbers';
import { savedChanges } from '@/core/savedChanges';
import { translate } from '@/core/translate';
import { listArguments, rowsOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { approvalTexts } from '@/framework/records/approvalAction';
import { CANCELLED_TEXTS } from '@/framework/rows/listFields';
import { isSameValue } from '@/framework/sending/compare';
import type { Row } from '@/framework/session/editingSession';
import { type DocumentSetup, isNewOrCopy, keyTextOf } from '../documentSetup';
import type { DocumentSource } from '../save/documentDraft';

/** Fields in which a listed document, or a line of one, says how much of it has become others. */
const PROGRESS_FIELDS = {
  documents: [
    ...['siparisdurum', 'faturadurum', '__fatura', 'durumack', 'siparisbilgi', 'bagliteslimatfisleri'],
    'teslimatmiktar',
  ],
  lines: ['bekleyenmiktarhesaplanan', 'siparismiktari', 'faturaedilenmiktar'],
};

/** Fields in which others can have changed it. */
const CHANGEABLE_FIELDS = ['onay', 'iptal', 'net'];
/** All that is kept of a listed row, which has many more: what is compared, and until when an offer holds. */
const WATCHED_FIELDS = [
  ...PROGRESS_FIELDS.documents,
  ...PROGRESS_FIELDS.lines,
  ...CHANGEABLE_FIELDS,
  'sontarih',
];
const pickWatchedFields = (row: Row): Row =>
  Object.fromEntries(
    Object.entries(row).filter(([name]) => name.startsWith('_key') || WATCHED_FIELDS.includes(name)),
  );

/** The documents or lines that one is made from; a stored one itself, as its list showed it. Others can carry them on meanwhile. */
export class DocumentSources {
  all: DocumentSource[] = [];

  constructor(
    private readonly setup: DocumentSetup,
    private readonly app: AppServices,
  ) {}

  add(type: SifType | undefined, rows: Row[], are: DocumentSource['are'] = 'documents'): void {
    if (type) this.all.push(...rows.map(row => ({ type, row: pickWatchedFields(row), are })));
  }

  /** False: one of them has become something else, and its user wants to look at it first. */
  async confirmUnchanged(): Promise<boolean> {
    const { all } = this;
    const read = await Promise.all(all.map(origin => this.fetchLatestRow(origin)));
    for (const [at, now] of read.entries()) {
      const changed = now && this.describeChanges(all[at]!, now);
      if (!changed) continue;
      // Its list still shows it as it was.
      savedChanges.reloadLists();
      const choices = ['Vazgeç', 'Yine de Kaydet'] as const;
      const text = [now.fisno, ...changed].join('\n');
      if ((await this.app.askUser('Bu Arada Değişmiş', text, choices, 'Warning')) !== choices[1])
        return false;
      all[at]!.row = pickWatchedFields(now);
    }
    return true;
  }

  private async fetchLatestRow({ type, row, are }: DocumentSource): Promise<Row | undefined> {
    if (!hasKey(keyTextOf(row)) || !PROGRESS_FIELDS[are].some(name => name in row)) return undefined;
    const filters = [{ field: '_key', operator: '=', value: keyTextOf(row) }];
    const list = `${documentKinds[type].table}_listele${are === 'lines' ? '_ayrintili' : ''}`;
    const read = await this.app.callServer<Row[]>(list, listArguments({ filters, limit: 1 }), {
      silent: true,
      ms: 5000,
    });
    return findRowByKey(rowsOf(read), keyTextOf(row));
  }

  /** What others have done meanwhile with a document that this one is made from, or to it. */
  private describeChanges({ type, row, are }: DocumentSource, now: Row): string[] | undefined {
    const { viewAmountsRight, table } = documentKinds[type];
    // Who may not see its amounts has them empty in his list.
    const isSeen = (name: string) =>
      name !== 'net' || !viewAmountsRight || this.setup.hasRight(viewAmountsRight);
    // A row of the document's lines has fields that its own list doesn't know.
    const differs = (name: string) =>
      name in row && name in now && isSeen(name) && !isSameValue(now[name], row[name]);
    // Its state is the same when a part has gone on, but less is left. A row of its lines tells what is left of one.
    const isPartly = !(`_key_${table}` in row) && differs('bekleyenmiktarhesaplanan') && !differs('net');
    if (isPartly || PROGRESS_FIELDS[are].some(differs))
      return [translate._('Bu belge siz çalışırken başka bir belgeye aktarılmış.')];
    // What was changed in this document itself stands in it by now.
    if (!isNewOrCopy(this.setup) || !CHANGEABLE_FIELDS.some(differs)) return undefined;
    const change = (name: string, say: (value: unknown) => string) =>
      differs(name) ? [`${say(row[name])} → ${say(now[name])}`] : [];
    return [
      translate._('Bu belge siz çalışırken değiştirilmiş.'),
      ...change('onay', state => translate._(approvalTexts.onay[String(state)] ?? '-')),
      ...change('iptal', state => translate._(state === 'X' ? CANCELLED_TEXTS.X : '-')),
      ...change('net', net => formatNumber(net, 2)),
    ];
  }
}
