import { documentKinds, type SifType } from '@/core/documentKinds';
import { findRowByKey, hasKey } from '@/core/keys';
import { formatNumber } from '@/core/numbers';
import type { DocumentRow } from '@/core/records/documents';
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

/** Fields that say how much of a listed document, or of a listed line, has become other documents. */
const PROGRESS_FIELDS = {
  documents: [
    ...['siparisdurum', 'faturadurum', '__fatura', 'durumack', 'siparisbilgi', 'bagliteslimatfisleri'],
    'teslimatmiktar',
  ],
  lines: ['bekleyenmiktarhesaplanan', 'siparismiktari', 'faturaedilenmiktar'],
};

/** Fields in which a colleague can have changed the document. Its quantity tells it to those who can't see the total. */
const CHANGEABLE_FIELDS = ['onay', 'iptal', 'net', 'toplammiktar'];
/** What is kept of a listed row. The rest would only make drafts larger. */
const WATCHED_FIELDS = [
  ...PROGRESS_FIELDS.documents,
  ...PROGRESS_FIELDS.lines,
  ...CHANGEABLE_FIELDS,
  'sontarih',
];
/** Returns only the keys of a row and the fields that are compared. */
const pickWatchedFields = (row: Row): Row =>
  Object.fromEntries(
    Object.entries(row).filter(([name]) => name.startsWith('_key') || WATCHED_FIELDS.includes(name)),
  );

/**
 * What a document was created from, and a stored document itself, each as its list showed it. Before a save it finds
 * out whether colleagues have used or changed them meanwhile.
 */
export class DocumentSources {
  all: DocumentSource[] = [];

  constructor(
    private readonly setup: DocumentSetup,
    private readonly app: AppServices,
  ) {}

  /** Adds the documents, or lines of documents, of which lines were taken over. Does nothing without a type. */
  add(type: SifType | undefined, rows: Row[], are: DocumentSource['are'] = 'documents'): void {
    if (type) this.all.push(...rows.map(row => ({ type, row: pickWatchedFields(row), are })));
  }

  /**
   * Reads all sources again from the server. For each one that a colleague has changed or made another document of,
   * shows what has changed and asks whether to save all the same; false at the first no, or if the user leaves. True
   * without asking if nothing has changed. A source that can't be read counts as unchanged.
   */
  async confirmUnchanged(): Promise<boolean> {
    const { all } = this;
    const read = await Promise.all(all.map(origin => this.fetchLatestRow(origin)));
    for (const [at, now] of read.entries()) {
      const changed = now && this.describeChanges(all[at]!, now);
      if (!changed) continue;
      // The lists still show the old state.
      savedChanges.reloadLists();
      const choices = ['Vazgeç', 'Yine de Kaydet'] as const;
      const text = [now.fisno, ...changed].join('\n');
      if ((await this.app.askUser('Bu Arada Değişmiş', text, choices, 'Warning')) !== choices[1])
        return false;
      all[at]!.row = pickWatchedFields(now);
    }
    return true;
  }

  /**
   * Reads a source from the server as its list shows it now. Undefined if it was deleted, if there is no answer within
   * 5 seconds, or without asking if the listed row had nothing that could be compared. Shows no message.
   */
  private async fetchLatestRow({
    type,
    row,
    are,
  }: DocumentSource): Promise<Partial<DocumentRow> | undefined> {
    if (!hasKey(keyTextOf(row)) || !PROGRESS_FIELDS[are].some(name => name in row)) return undefined;
    const filters = [{ field: '_key', operator: '=', value: keyTextOf(row) }];
    const list = `${documentKinds[type].table}_listele${are === 'lines' ? '_ayrintili' : ''}`;
    const read = await this.app.callServer<DocumentRow[]>(list, listArguments({ filters, limit: 1 }), {
      silent: true,
      ms: 5000,
    });
    return findRowByKey(rowsOf(read), keyTextOf(row));
  }

  /**
   * Returns what colleagues have done with a source since it was listed, as texts for the user: made another document
   * of it, or changed its approval, cancelled it, or changed its total. Undefined if nothing. If a stored document is
   * being edited, only another document made of it counts.
   */
  private describeChanges({ type, row, are }: DocumentSource, now: Row): string[] | undefined {
    const { viewAmountsRight, table } = documentKinds[type];
    // Without the right to see amounts they are empty in the list.
    const isSeen = (name: string) =>
      name !== 'net' || !viewAmountsRight || this.setup.hasRight(viewAmountsRight);
    // Compares only fields that both rows have: a list of lines has others than the list of documents.
    const differs = (name: string) =>
      name in row && name in now && isSeen(name) && !isSameValue(now[name], row[name]);
    // An order of which another part was shipped has the same state but a smaller rest. In a row of its lines the rest
    // is that of one line, so it can't be compared.
    const isPartly =
      !(`_key_${table}` in row) &&
      differs('bekleyenmiktarhesaplanan') &&
      !['net', 'toplammiktar'].some(differs);
    if (isPartly || PROGRESS_FIELDS[are].some(differs))
      return [translate._('Bu belge siz çalışırken başka bir belgeye aktarılmış.')];
    // The changes of a stored document itself are in the editing session already.
    if (!isNewOrCopy(this.setup) || !CHANGEABLE_FIELDS.some(differs)) return undefined;
    const changeOf = (name: string, format: (value: unknown) => string) =>
      differs(name) ? [`${format(row[name])} → ${format(now[name])}`] : [];
    return [
      translate._('Bu belge siz çalışırken değiştirilmiş.'),
      ...changeOf('onay', state => translate._(approvalTexts.onay[String(state)] ?? '-')),
      ...changeOf('iptal', state => translate._(state === 'X' ? CANCELLED_TEXTS.X : '-')),
      ...changeOf('net', net => formatNumber(net, 2)),
      ...(isSeen('net')
        ? []
        : changeOf('toplammiktar', formatNumber).map(text => `${translate._('Miktar')}: ${text}`)),
    ];
  }
}
