import { formatCurrentTime } from '@/core/days';
import type { SifType } from '@/core/documentKinds';
import { toJson } from '@/core/json';
import { Big, formatNumber, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import type { DeliveryCheck } from '@/documents/scan/deliveryCheck';
import type { Row } from '@/framework/session/editingSession';
import type { ReplayResult } from '@/framework/session/editReplay';
import type { RecordDraft } from '@/framework/session/recordDraft';
import type { PendingVariants } from '../documentContext';
import { documentSession } from '../documentSession';
import { type DocumentSetup, isNewOrCopy, keyTextOf, maySeeAmounts } from '../documentSetup';

/** What a session is opened with: nothing, the stored document, or the one to copy. */
export function openArgumentsOf({ type, turu, mode, isCopy, openedRow, screenParams }: DocumentSetup): Row {
  const key = mode === 'New' ? '0' : keyTextOf(openedRow) || keyTextOf(screenParams.dataScreen);
  return { key, sifType: type, sifTur: turu, ...(isCopy && { copy_mode: true }) };
}

/** New documents of one kind are offered to the next one, changes to a stored document to itself. */
export const draftKind = (setup: DocumentSetup): string =>
  [setup.type, setup.turu, setup.isCashInvoice, isNewOrCopy(setup) ? '' : openArgumentsOf(setup).key].join(
    ' ',
  );

/** What a user compares: it is all in the lines, also where the server hasn't sent its totals yet. */
export interface ComparedTotals {
  count: number;
  quantity: string;
  amount: string;
  /** What was typed. What it comes to follows from the lines, and isn't known before the totals are read again. */
  footers: string;
}

export function comparedTotalsOf(doc: Row): ComparedTotals {
  const lines: Row[] = doc.m_kalemler ?? [];
  const sum = (rows: Row[], value: (row: Row) => unknown) =>
    rows.reduce<Big>((all, row) => all.plus(toBigOrZero(value(row))), new Big(0)).toFixed();
  return {
    count: lines.length,
    quantity: sum(lines, line => line.miktar),
    amount: sum(lines, line => line.sontutaryerel ?? line.tutari),
    footers: sum(doc.m_altlar ?? [], item => item.oran),
  };
}

/** Differs as soon as the stored document was changed, whoever did it. */
export const versionStampOf = (doc: Row): string =>
  toJson([doc._cdate, doc._date, comparedTotalsOf(doc), (doc.m_altlar ?? []).map((item: Row) => item.tutar)]);

const MAX_SHOWN_NAMES = 5;
const joinFirstNames = (names: string[]) =>
  [
    ...names.slice(0, MAX_SHOWN_NAMES),
    ...(names.length > MAX_SHOWN_NAMES ? [`+${names.length - MAX_SHOWN_NAMES}`] : []),
  ].join(', ');

/** What is other than before in a document that was built up again; nothing when it is the same. */
export function describeDifferences(
  setup: DocumentSetup,
  missing: ReplayResult,
  before: ComparedTotals,
  now: ComparedTotals,
  titleOf: (field: string) => string,
): string[] {
  const { changeHeaderMethod, scanMethod } = documentSession;
  const fields = missing.refusedSteps
    .filter(step => step.method === changeHeaderMethod)
    .map(step => titleOf(step.fields.veri_key));
  const codes = missing.refusedSteps
    .filter(step => step.method === scanMethod)
    .flatMap(step => step.fields.barkod_seri_bilgisi.map((row: Row) => String(row.no ?? row.start)));
  const others = missing.refusedSteps.some(
    step => step.method !== changeHeaderMethod && step.method !== scanMethod,
  );
  const changed = (title: string, name: keyof ComparedTotals, decimals?: number) =>
    String(before[name]) === String(now[name])
      ? []
      : [
          `${translate._(title)}: ${formatNumber(before[name], decimals)} → ${formatNumber(now[name], decimals)}`,
        ];
  return [
    ...(fields.length
      ? [`${translate._('Getirilemeyen alanlar')}: ${joinFirstNames([...new Set(fields)])}`]
      : []),
    ...(missing.missingLineNames.length
      ? [`${translate._('Eksik kalemler')}: ${joinFirstNames(missing.missingLineNames)}`]
      : []),
    ...(codes.length ? [`${translate._('Eklenemeyen kodlar')}: ${joinFirstNames(codes)}`] : []),
    ...(others && !missing.missingLineNames.length
      ? [translate._('Bazı değişiklikler tekrarlanamadı.')]
      : []),
    ...(missing.changedQuantities ?? [...changed('Kalem sayısı', 'count'), ...changed('Miktar', 'quantity')]),
    ...(maySeeAmounts(setup)
      ? [...changed('Kalemler toplamı', 'amount', 2), ...changed('Alt kalemler', 'footers', 2)]
      : []),
  ];
}

/** What a document is made from, as the user knows it. */
export interface DocumentSource {
  type: SifType;
  row: Row;
  are: 'documents' | 'lines';
}

/** What goes to the device beside the journal, for the user to know the document by. */
export interface DocumentDraft extends RecordDraft {
  totals: ComparedTotals;
  /** Of the fields that were changed, as the form may not have them any more. */
  titles?: Record<string, string | undefined>;
  origins?: DocumentSource[];
  /** Keys of its customer, and of the shop that the goods go to. */
  account?: string;
  address?: string;
  /** What was sold, of the lines that go back. */
  returned?: Row[];
  counted?: PendingVariants;
  checked?: DeliveryCheck;
  payment?: unknown;
}

export function describeDocument(doc: Row): string {
  const account = doc._key_scf_carikart?.unvan ?? doc._key_scf_carikart?.carikartkodu;
  return [account, `${doc.m_kalemler?.length ?? 0} ${translate._('kalem')} · ${formatCurrentTime()}`]
    .filter(Boolean)
    .join('\n');
}
