import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { data } from '@/core/data';
import { readStored, toJson } from '@/core/json';
import { claim } from '@/platform/claim';
import { storage } from '@/platform/storage';
import type { Journal, Row, Step } from './editingSession';
import { loginText, seal, unseal } from './sealed';

/** So many steps are written together: a change rewrites the last part only, however long the journal is. */
const PART = 4;

interface Part {
  /** Raised when a journal replaces another one: parts of two never make one. */
  round: number;
  /** 0 when something that came later could not be written. */
  whole: 0 | 1;
  opening?: Pick<Journal, 'opening' | 'lines'>;
  steps: Step[];
  more: Row;
}

/** What an earlier visit has left. */
export interface Kept {
  draft: Draft;
  journal: Journal;
  more: Row;
  /** Cut: what came last found no room. Sealed: by another password. */
  state: 'whole' | 'cut' | 'sealed';
}

/** After the screen is drawn, between two steps of the user; soon also where it never gets quiet. */
const quiet = () =>
  new Promise<void>(resolve => {
    if (typeof requestIdleCallback === 'function') requestIdleCallback(() => resolve(), { timeout: 200 });
    else setTimeout(resolve, 50);
  });

const PREFIX = 'unsaved.';
const numberOf = (name: string) => Number(name.slice(name.lastIndexOf('.') + 1));

/** Where the copies of one kind of record lie: server, company, period and user stand in it, readable for nobody. */
function placeOf(kind: string): string {
  const { uye_kodu, user_name } = data.datalogin;
  const owner = [uye_kodu, data.firma_kodu, data.donem_kodu, user_name, kind].map(one => String(one).trim());
  return `${PREFIX}${bytesToHex(sha256(utf8ToBytes(toJson(owner)))).slice(0, 24)}.`;
}

/**
 * The copy on the device of one open record. It outlives the app and the login, and belongs to nobody else: another
 * tab has its own.
 */
export class Draft {
  /** Whether the newest state is on the device. */
  onState?: (isKept: boolean) => void;
  private journal?: Journal;
  private next?: { journal: Journal; more: () => Row };
  private writing?: Promise<void>;
  private written: Step[] = [];
  private last?: { name: string; part: Part };
  private round = 0;
  private isFull = false;
  private login = loginText();

  private constructor(readonly name: string) {}

  static async start(kind: string): Promise<Draft> {
    const id = `${Date.now().toString(36)}${Math.random().toString(36).slice(2, 6)}`;
    const draft = new Draft(`${placeOf(kind)}${id}`);
    await claim.take(draft.name);
    return draft;
  }

  /** Copies that no open record uses, the newest first. They are held until they are forgotten or let go. */
  static async find(kind: string): Promise<Kept[]> {
    const place = placeOf(kind);
    const names = (await storage.keys()).filter(name => name.startsWith(place));
    const ids = [...new Set(names.map(name => name.slice(0, name.lastIndexOf('.'))))].sort().reverse();
    const found: Kept[] = [];
    for (const id of ids) {
      if (!(await claim.take(id))) continue;
      const draft = new Draft(id);
      found.push(await draft.read(names.filter(name => name.startsWith(`${id}.`))));
    }
    return found;
  }

  private async read(names: string[]): Promise<Kept> {
    const parts: Part[] = [];
    let whole = true;
    for (const name of names.sort((a, b) => numberOf(a) - numberOf(b))) {
      const part = readStored<Part>(await unseal((await storage.get(name)) ?? ''));
      whole = !!part?.whole && numberOf(name) === parts.length && part.round === (parts[0] ?? part).round;
      if (part && (whole || !part.whole)) parts.push(part);
      if (!whole) break;
    }
    const { opening, lines } = parts[0]?.opening ?? { opening: {}, lines: [] };
    const journal = { opening, lines, steps: parts.flatMap(part => part.steps) };
    return {
      draft: this,
      journal,
      more: parts.at(-1)?.more ?? {},
      state: parts.length ? (whole ? 'whole' : 'cut') : 'sealed',
    };
  }

  /** Keeps the newest state; what comes too fast is left out, the last one never. */
  keep(journal: Journal, more: () => Row): void {
    this.next = { journal, more };
    this.writing ??= this.writeAll();
  }

  private async store(name: string, part: Part): Promise<void> {
    // After a logout the last state still has to be written, for the same user.
    if (data.datalogin.password) this.login = loginText();
    await storage.set(name, await seal(toJson(part), this.login));
  }

  private async writeAll(): Promise<void> {
    while (this.next) {
      await quiet();
      const { next } = this;
      this.next = undefined;
      if (!next) break;
      const isKept = await this.write(next).then(
        () => true,
        () => false,
      );
      if (!isKept) await this.markCut();
      if (isKept === this.isFull) this.onState?.(isKept);
      this.isFull = !isKept;
    }
    this.writing = undefined;
  }

  private async write({ journal, more: read }: NonNullable<Draft['next']>): Promise<void> {
    const steps = [...journal.steps];
    const more = read();
    if (journal !== this.journal) {
      this.round++;
      this.written = [];
    }
    const { written, round } = this;
    const same = steps.findIndex((step, at) => step !== written[at]);
    const last = Math.max(0, Math.ceil(steps.length / PART) - 1);
    const first =
      journal === this.journal ? Math.min(last, Math.floor((same < 0 ? steps.length : same) / PART)) : 0;
    for (let at = first; at <= last; at++) {
      const part: Part = { round, whole: 1, steps: steps.slice(at * PART, (at + 1) * PART), more };
      if (!at) part.opening = { opening: journal.opening, lines: journal.lines };
      const name = `${this.name}.${at}`;
      await this.store(name, part);
      this.last = { name, part };
    }
    // A shorter journal leaves nothing of the longer one behind it.
    if (journal !== this.journal) await this.remove(last + 1);
    this.journal = journal;
    this.written = steps;
  }

  /** What is there stays readable, and says that it isn't all. It has the same length, so there is room for it. */
  private async markCut(): Promise<void> {
    if (!this.last?.part.whole) return;
    this.last.part.whole = 0;
    await this.store(this.last.name, this.last.part).catch(() => {});
    this.written = [];
  }

  private async remove(from: number): Promise<void> {
    for (const name of await storage.keys())
      if (name.startsWith(`${this.name}.`) && numberOf(name) >= from)
        await storage.remove(name).catch(() => {});
  }

  /** The record is stored or given up: nothing of it stays. */
  async forget(): Promise<void> {
    this.next = undefined;
    await this.writing;
    await this.remove(0);
    claim.release(this.name);
  }

  /** The record is closed without a decision: the copy can be offered again. */
  release(): void {
    claim.release(this.name);
  }

  /** Until the newest state is written. */
  settled = async (): Promise<void> => this.writing;
}
