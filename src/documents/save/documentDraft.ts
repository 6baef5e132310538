import { formatCurrentTime } from '@/core/days';
import type { SifType } from '@/core/documentKinds';
import { toJson } from '@/core/json';
import type { Key } from '@/core/keys';
import { Big, formatNumber, toBigOrZero } from '@/core/numbers';
import type { AnyDocumentHeader, AnyDocumentLine, FooterItem } from '@/core/records/documents';
import { translate } from '@/core/translate';
import type { DeliveryCheck } from '@/documents/scan/deliveryCheck';
import { documentDraftKind } from '@/framework/drafts/documentDrafts';
import type { Row } from '@/framework/session/editingSession';
import type { ReplayResult } from '@/framework/session/editReplay';
import type { RecordDraft } from '@/framework/session/recordDraft';
import type { PendingVariants } from '../documentContext';
import { documentSession } from '../documentSession';
import { type DocumentSetup, isNewOrCopy, keyTextOf, maySeeAmounts } from '../documentSetup';

/**
 * Returns what the editing session is opened with: key "0" for a new document, else the stored document's or, with
 * `copy_mode`, that of the one to copy.
 */
export function openArgumentsOf({ type, turu, mode, isCopy, openedRow, screenParams }: DocumentSetup): Row {
  const key = mode === 'New' ? '0' : keyTextOf(openedRow) || keyTextOf(screenParams.dataScreen);
  return { key, sifType: type, sifTur: turu, ...(isCopy && { copy_mode: true }) };
}

/** Returns the key of the stored document that is being edited. Undefined for a new one or a copy. */
export const storedKeyOf = (setup: DocumentSetup): Key | undefined =>
  isNewOrCopy(setup) ? undefined : openArgumentsOf(setup).key;

/** Returns the name under which the device stores this document's drafts. */
export const draftKind = (setup: DocumentSetup): string =>
  documentDraftKind(setup.type, setup.turu, {
    isCashInvoice: setup.isCashInvoice,
    storedKey: storedKeyOf(setup),
  });

/** Lines, discounts and costs of a document, and when it was added and changed. */
interface DocumentContent {
  m_kalemler?: readonly Partial<AnyDocumentLine>[];
  m_altlar?: readonly Partial<FooterItem>[];
  _cdate?: string;
  _date?: string;
}

/**
 * What tells the user whether two versions of a document are the same. It is computed from the lines, as the server's
 * totals can be old.
 */
export interface ComparedTotals {
  /** Number of lines. */
  count: number;
  quantity: string;
  /** Sum of the lines in the main currency. */
  amount: string;
  /** Sum of the percentages and amounts that were entered for discounts and costs. */
  footers: string;
}

/**
 * Returns number, quantities and amounts of a document's lines, added up on the device whatever their units. Zeros for
 * an empty one. Amounts are in the main currency.
 */
export function comparedTotalsOf(doc: DocumentContent): ComparedTotals {
  const lines = doc.m_kalemler ?? [];
  const sum = <R>(rows: readonly R[], value: (row: R) => unknown) =>
    rows.reduce<Big>((all, row) => all.plus(toBigOrZero(value(row))), new Big(0)).toFixed();
  return {
    count: lines.length,
    quantity: sum(lines, line => line.miktar),
    amount: sum(lines, line => line.sontutaryerel ?? line.tutari),
    footers: sum(doc.m_altlar ?? [], item => item.oran),
  };
}

/** Returns a text that differs as soon as anybody has changed the stored document. */
export const versionStampOf = (doc: DocumentContent): string =>
  toJson([doc._cdate, doc._date, comparedTotalsOf(doc), (doc.m_altlar ?? []).map(item => item.tutar)]);

const MAX_SHOWN_NAMES = 5;
/** Returns five names at most, and how many more there are: "Süt, Ekmek, … , +3". */
export const joinFirstNames = (names: string[]) =>
  [
    ...names.slice(0, MAX_SHOWN_NAMES),
    ...(names.length > MAX_SHOWN_NAMES ? [`+${names.length - MAX_SHOWN_NAMES}`] : []),
  ].join(', ');

/**
 * Returns what is different in a document that was built up again, as texts for the user: fields, lines and codes that
 * are missing, and changed totals, "Miktar: 10 → 8". [] if it is the same. Leaves out amounts if he may not see them.
 */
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

/**
 * What lines of a document were taken from. `row`: it as its list showed it. `are`: whether it is a document or a line
 * of one.
 */
export interface DocumentSource {
  type: SifType;
  row: Row;
  are: 'documents' | 'lines';
}

/**
 * What the device stores of an unsaved document beside the changes themselves. Devices store it, so its fields keep
 * their names.
 */
export interface DocumentDraft extends RecordDraft {
  totals: ComparedTotals;
  /** Titles of the fields that the user has changed, by name. A later form may not have them. */
  titles?: Record<string, string | undefined>;
  origins?: DocumentSource[];
  /** Key of its account, "" if there is none. */
  account?: string;
  /** Key of the account's address, "" if there is none. */
  address?: string;
  /** The sold lines that were selected for a return. */
  returned?: Row[];
  /** Quantities by variant that the user was entering. */
  counted?: PendingVariants;
  /** Whether scans check a delivery, and what was checked. */
  checked?: DeliveryCheck;
  /** How the user wants an invoice to be paid. */
  payment?: unknown;
}

/**
 * Returns account, number of lines and the present time, by which the user recognises a draft: "Yılmaz Ltd", and below
 * it "3 kalem · 17:30".
 */
export function describeDocument(doc: Partial<AnyDocumentHeader>): string {
  const account = doc._key_scf_carikart?.unvan ?? doc._key_scf_carikart?.carikartkodu;
  return [account, `${doc.m_kalemler?.length ?? 0} ${translate._('kalem')} · ${formatCurrentTime()}`]
    .filter(Boolean)
    .join('\n');
}
