import { data } from '@/core/data';
import { readStored, toJson } from '@/core/json';
import type { Row } from '@/framework/session/editingSession';
import { storage } from '@/platform/storage';
import { confirm, type Road } from '../documentRoad';
import { cardOf, depotField, type Entry, hasRef, refKey, refText, unitsOf } from '../entry';

/**
 * A document that isn't stored yet lives only in a server session, which dies with the app and with the login.
 * A copy on the device outlives both. Each kind of document of each user, company and period has its own, so that
 * looking at something else meanwhile takes nothing away.
 */
const copyName = ({ turu, kind, cash }: Entry, derived: boolean): string =>
  `cacheAsync.${derived ? '+' : ''}${turu}${kind.tag}${cash ? 'K' : ''}${data.user_name}${data.firma_adi}${data.donem_adi}`;

/** Made from another document. Its copy must not take the place of one that was entered by hand and never offered. */
export const isDerived = ({ copy, parameters }: Entry): boolean => copy || !!parameters.aktarType;

export interface Copy {
  read(): Promise<Row | undefined>;
  /** Keeps what it takes to build the newest state up again; writes that come too fast are left out, the last one never. */
  keep(doc: Row): void;
  forget(): Promise<void>;
}

/** After the screen is drawn, between two steps of the user; soon also where it never gets quiet. */
const quiet = () =>
  new Promise<void>(resolve => {
    if (typeof requestIdleCallback === 'function') requestIdleCallback(() => resolve(), { timeout: 200 });
    else setTimeout(resolve, 50);
  });

export function copyOf(of: Entry, derived = isDerived(of)): Copy {
  const name = copyName(of, derived);
  let next: Row | undefined;
  /** What the copy holds, or will. */
  let kept: Row | undefined;
  let writing: Promise<void> | undefined;
  const write = async () => {
    while (next) {
      await quiet();
      if (!next) break;
      const text = toJson(replayable(of, next));
      next = undefined;
      await storage.set(name, text).catch(error => {
        kept = undefined;
        console.debug('errorGetCache', error);
      });
    }
    writing = undefined;
  };
  return {
    read: async () => readStored<Row>(await storage.get(name)),
    keep(doc) {
      // Writing a large document is felt: not for a call that has changed nothing.
      if (doc === kept) return;
      next = kept = doc;
      writing ??= write();
    },
    async forget() {
      next = kept = undefined;
      await writing;
      await storage.remove(name).catch(error => console.debug('cache remove error', error));
    },
  };
}

/** Whether anything stands in the document that a user would miss. */
export const isWorthKeeping = (doc: Row): boolean =>
  !!doc.m_kalemler?.length || !!doc.m_altlar?.length || hasRef(doc._key_scf_carikart);

const BOOKKEEPING = ['_level1', '_level2', '_user', 'orijin', '_key', '_owner', 'm_altlar', 'm_kalemler'];

export interface Pair {
  veri_key: string;
  deger: unknown;
}

/** The header as a list of changes. The address goes first: the account would bring its own. */
export function headerPairs(doc: Row): Pair[] {
  const pairs: Pair[] = [];
  for (const [veri_key, value] of Object.entries(doc)) {
    const add = (deger: unknown) => pairs.push({ veri_key, deger });
    if (BOOKKEEPING.includes(veri_key) || value === null || value === undefined) continue;
    if (Array.isArray(value)) {
      if (value.length)
        add(value.map(one => (one && typeof one === 'object' && '_key' in one ? one._key : one)));
    } else if (veri_key.startsWith('_key') && typeof value === 'object') {
      if (hasRef(value)) add(refText(value));
    } else if (veri_key === 'efaturasenaryosu') add(value);
    else if (typeof value === 'object') add(value.kodu ?? '');
    else if (value) add(value);
  }
  const address = pairs.findIndex(pair => pair.veri_key === '_key_scf_carikart_adresleri');
  if (address > 0) pairs.unshift(...pairs.splice(address, 1));
  return pairs;
}

export function footerPairs(item: Row): Pair[] {
  return Object.entries(item).flatMap(([veri_key, value]) => {
    if (['_key_scf_sif', '_key'].includes(veri_key) || value === '' || value === null || value === undefined)
      return [];
    if (!veri_key.startsWith('_key')) return [{ veri_key, deger: value }];
    return hasRef(value) ? [{ veri_key, deger: refText(value) }] : [];
  });
}

const number = (value: unknown) => (Number(value) ? String(value) : '0');
const filled = (row: Row) =>
  Object.fromEntries(
    Object.entries(row).filter(([, value]) => value !== '' && value !== null && value !== undefined),
  );

/** A line as the session can take it in again. Amounts follow from it; ties to other documents are not repeated. */
export function replayedLine(of: Entry, line: Row): Row {
  const depot = line[depotField(of)];
  const record: Row = {
    kalem_turu: line.kalemturu,
    key: refKey(cardOf(line)),
    birim_key: unitsOf(line).chosen,
    miktar: String(line.miktar ?? ''),
    _key_scf_fatura_kalemi_iade: refKey(line._key_scf_fatura_kalemi_iade),
    _key_sis_sube: refKey(depot?._key_sis_sube),
    _key_sis_depo: refKey(depot),
    indirim1: number(line.indirim1),
    indirim2: number(line.indirim2),
    birimfiyati: number(line.birimfiyati),
    kdv: number(line.kdv),
    kdvdurumu: line.kdvdurumu,
    onay: line.onay,
  };
  if (hasRef(line._key_sis_doviz)) record._key_sis_doviz = refText(line._key_sis_doviz);
  if (line.m_varyantlar?.length)
    record.m_varyantlar = line.m_varyantlar.map((variant: Row) =>
      Object.fromEntries(
        Object.entries(variant).map(([name, value]) => [
          name,
          name.startsWith('_key_') ? refText(value) : value,
        ]),
      ),
    );
  if (line.m_seriler?.length) record.m_seriler = line.m_seriler.map(filled);
  for (const name of ['note', 'teslimattarihi']) if (line[name]) record[name] = line[name];
  return record;
}

/** A document with its lines as they are repeated: a quarter of its size, and all that ever comes back from it. */
export const replayable = (of: Entry, doc: Row): Row => ({
  ...doc,
  m_kalemler: ((doc.m_kalemler ?? []) as Row[]).map(line => replayedLine(of, line)),
});

/** Builds a kept document up again in a fresh session. True when all of it is there. */
async function replay(road: Road, kept: Row, asked: boolean): Promise<boolean> {
  const { of, session } = road;
  const opened = await session.open({ key: '0', sifType: of.type, sifTur: of.turu });
  if (opened.state !== 'done') return false;
  let complete = true;
  const step = ({ state }: { state: string }) => {
    complete &&= state === 'done';
  };
  const pairs = headerPairs(kept);
  if (pairs[0]) {
    const params = { veriGetirilsin: asked || '', kullaniciAdi: data.user_name };
    step(await session.change(pairs[0].veri_key, pairs[0].deger, params, pairs));
  }
  const lines: Row[] = kept.m_kalemler ?? [];
  if (lines.length) step(await session.addLines(lines));
  for (const item of kept.m_altlar ?? []) {
    const edit = session.editFooter();
    step(await edit.change('', '', footerPairs(item)));
    step(await edit.keep());
  }
  return complete && session.lines.length >= lines.length;
}

/** What a session is opened with: nothing, the stored document, or the one to copy. */
export function openingFields({ type, turu, mode, copy, row, parameters }: Entry): Row {
  const key = mode === 'New' ? '0' : refText(row) || refText(parameters.dataScreen);
  return { key, sifType: type, sifTur: turu, ...(copy && { copy_mode: true }) };
}

/** Brings back what was entered, and tries again for as long as the user wants when a part is missing. */
export async function rebuild(road: Road, kept: Row, asked: boolean): Promise<boolean> {
  for (;;) {
    if (await replay(road, kept, asked)) {
      road.io.say('Veriler getirildi', 'Default');
      return true;
    }
    const text = 'Kaydedilmemiş verilerin bir kısmı getirilemedi. Yeniden denensin mi?';
    if (!(await confirm(road.io, 'Uyarı!', text))) return false;
  }
}

/** 'partly': the copy on the device still holds more than the document, so it must stay as it is. */
export type Offered = 'restored' | 'partly' | 'none' | 'left';

/**
 * Offers the document of an earlier visit. 'left': so the new document is left too, or the first thing entered there
 * would take the old one's place.
 */
export async function offerCopy(road: Road, copy: Copy): Promise<Offered> {
  const kept = await copy.read();
  if (!kept || !isWorthKeeping(kept)) return 'none';
  const text = 'Kaydedilmemiş veriler getirilsin mi?';
  const answer = await road.io.ask('Uyarı!', text, ['Tamam', 'Vazgeç'], 'Warning');
  if (answer === 'Tamam') return (await rebuild(road, kept, true)) ? 'restored' : 'partly';
  if (answer !== 'Vazgeç') return 'left';
  await copy.forget();
  const params = { veriGetirilsin: false, kullaniciAdi: data.user_name };
  await road.session.change('kilitli', 'f', params, undefined, true);
  return 'none';
}
