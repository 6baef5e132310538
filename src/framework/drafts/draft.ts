import { Observable } from '@/core/observable';
import { nameLocks } from '@/platform/nameLocks';
import { EncryptedFolder } from './encryptedFolder';

/** So many entries are written together: a change rewrites its own part only, however long the list is. */
const CHUNK_LENGTH = 4;

/** A state as it is kept: what is small and changes all the time, and entries that stay the same objects. */
export interface DraftState<H> {
  head: H;
  list?: readonly unknown[];
}

interface DraftChunk {
  no: number;
  entries: readonly unknown[];
}

/**
 * Names the parts of a copy. It is written after them, so if the app dies in between, the copy before is still whole.
 */
interface Index<H> {
  /** 0 when something that came later could not be written. */
  whole: 0 | 1;
  parts: number[];
  head: H;
}

/** What an earlier visit has left. */
export interface StoredDraft<H> {
  draft: Draft<H>;
  head: H;
  list: any[];
  /** Cut: what came last found no room. */
  state: 'whole' | 'cut' | 'damaged';
}

const draftIdOf = (name: string) => name.split('.')[0]!;

/** Copies whose screen is gone, and whose last call is still on its way. */
const releasing = new Map<string, Promise<void>>();

/**
 * The copy on the device of one open record, or of work that goes on. It outlives the app and the login, and belongs to
 * nobody else: another tab has its own.
 */
export class Draft<H> {
  /** Counts the copies that have gone: whoever says that there is one looks again. */
  static readonly deletedCount = new Observable(0);
  /** Whether the newest state is on the device. */
  onStorageChange?: (isStored: boolean) => void;
  isStored = true;
  private readNextState?: () => DraftState<H> | undefined;
  private writing?: Promise<void>;
  private chunks: DraftChunk[] = [];
  private lastChunkNo = 0;
  private index?: Index<H>;
  /** Somebody waits until the copy is written, so it doesn't wait for a quiet moment. */
  private isUrgent = false;
  private writeNow?: () => void;
  /** The copy was removed or released: states that come later are no longer written. */
  private isClosed = false;

  private constructor(
    private readonly folder: EncryptedFolder,
    private readonly id: string,
    private readonly claimed: Promise<boolean> = nameLocks.tryLock(folder.namePrefix + id),
  ) {}

  static start<H>(kind: string): Draft<H> {
    const id = `${Date.now().toString(36)}${Math.random().toString(36).slice(2, 6)}`;
    return new Draft<H>(new EncryptedFolder(kind), id);
  }

  /** Copies that no open record uses, the newest first. They are held until they are forgotten or let go. */
  static async findUnused<H>(kind: string, description?: string): Promise<StoredDraft<H>[]> {
    const folder = new EncryptedFolder(kind, description);
    await releasing.get(folder.namePrefix);
    const names = await folder.names();
    const found: StoredDraft<H>[] = [];
    for (const id of [...new Set(names.map(draftIdOf))].sort().reverse()) {
      const draft = new Draft<H>(folder, id);
      if (!(await draft.claimed)) continue;
      const stored = names.includes(id) && (await draft.read());
      const unreadableDeleted = folder.unreadableDeleted(id);
      if (unreadableDeleted)
        void unreadableDeleted.then(isGone => (isGone ? draft.delete() : draft.release()));
      else if (stored) found.push(stored);
      else await draft.delete();
    }
    return found;
  }

  /**
   * Goes on with the newest copy without asking the user. Other copies, as of another tab, stay for the next visit.
   */
  static async resumeNewest<H>(
    kind: string,
    description: string,
  ): Promise<{ draft: Draft<H>; head?: H; list?: any[] }> {
    const all = await Draft.findUnused<H>(kind, description);
    const last = all.find(({ state }) => state !== 'damaged');
    for (const one of all) if (one !== last) one.draft.release();
    return last ?? { draft: Draft.start<H>(kind) };
  }

  /** Whether anything of this kind is left, also while it is open. */
  static exists = async (kind: string): Promise<boolean> =>
    (await new EncryptedFolder(kind).names()).length > 0;

  private async read(): Promise<StoredDraft<H>> {
    this.index = await this.folder.read<Index<H>>(this.id);
    if (!this.index) return { draft: this, head: {} as H, list: [], state: 'damaged' };
    let { whole } = this.index;
    for (const no of this.index.parts) {
      const entries = await this.folder.read<unknown[]>(`${this.id}.${no}`);
      if (!entries) whole = 0;
      if (!entries) break;
      this.chunks.push({ no, entries });
      this.lastChunkNo = Math.max(this.lastChunkNo, no);
    }
    const list = this.chunks.flatMap(part => part.entries);
    return { draft: this, head: this.index.head, list, state: whole ? 'whole' : 'cut' };
  }

  /**
   * Writes the state that `read` gives, in a quiet moment. Of several in quick succession only the last is written.
   * If `read` gives undefined, nothing needs to be kept and the copy is removed.
   */
  save(readState: () => DraftState<H> | undefined): void {
    if (this.isClosed) return;
    this.readNextState = readState;
    this.writing ??= this.writeAll();
  }

  /** Waits until the screen is drawn and the user pauses, but never for long. */
  private waitForQuietMoment = (): Promise<void> =>
    new Promise(resolve => {
      this.writeNow = resolve;
      if (typeof requestIdleCallback === 'function') requestIdleCallback(() => resolve(), { timeout: 200 });
      else setTimeout(resolve, 50);
    });

  private async writeAll(): Promise<void> {
    while (this.readNextState) {
      if (!this.isUrgent) await this.waitForQuietMoment();
      const { readNextState } = this;
      this.readNextState = undefined;
      const isKept = await this.storeState(readNextState).catch(error => {
        console.error(error);
        return false;
      });
      if (!isKept) await this.markIncomplete();
      if (isKept === this.isStored) continue;
      this.isStored = isKept;
      this.onStorageChange?.(isKept);
    }
    this.writing = undefined;
  }

  private async storeState(readState?: () => DraftState<H> | undefined): Promise<boolean> {
    const state = readState?.();
    if (state) return this.write(state);
    return !this.index || this.removeFromDevice();
  }

  /** Divides the list into parts. Parts that haven't changed stay the same objects, and so aren't written again. */
  private splitIntoChunks(list: readonly unknown[]): DraftChunk[] {
    const last = this.chunks.at(-1);
    const known = new Map(this.chunks.map(part => [part.entries[0], part]));
    const parts: DraftChunk[] = [];
    let fresh: unknown[] | undefined;
    for (let at = 0; at < list.length; ) {
      const part = known.get(list[at]);
      const length = part?.entries.length ?? 0;
      const grows = part === last && length < CHUNK_LENGTH && at + length < list.length;
      if (part && !grows && part.entries.every((entry, i) => entry === list[at + i])) {
        parts.push(part);
        at += length;
        fresh = undefined;
        continue;
      }
      if (!fresh || fresh.length === CHUNK_LENGTH) {
        fresh = [];
        parts.push({ no: ++this.lastChunkNo, entries: fresh });
      }
      fresh.push(list[at++]);
    }
    return parts;
  }

  private async write({ head, list = [] }: DraftState<H>): Promise<boolean> {
    const old = this.chunks;
    const parts = this.splitIntoChunks(list);
    const index: Index<H> = { whole: 1, parts: parts.map(({ no }) => no), head };
    const isKept =
      (await this.writeChunks(parts.filter(part => !old.includes(part)))) &&
      (await this.folder.write(this.id, index));
    const [stays, goes] = isKept ? [parts, old] : [old, parts];
    this.chunks = stays;
    if (isKept) this.index = index;
    for (const part of goes) if (!stays.includes(part)) await this.folder.remove(`${this.id}.${part.no}`);
    return isKept;
  }

  private async writeChunks(parts: DraftChunk[]): Promise<boolean> {
    for (const { no, entries } of parts)
      if (!(await this.folder.write(`${this.id}.${no}`, entries))) return false;
    return true;
  }

  /**
   * There was no room for the newest state: marks the older copy on the device as incomplete. That makes it no
   * longer, so there is room for it.
   */
  private async markIncomplete(): Promise<void> {
    if (!this.index?.whole) return;
    this.index = { ...this.index, whole: 0 };
    await this.folder.write(this.id, this.index);
  }

  private async removeFromDevice(): Promise<true> {
    // The index goes first: if the app dies in between, parts without an index are ignored.
    const names = (await this.folder.names()).filter(name => draftIdOf(name) === this.id).sort();
    for (const name of names) await this.folder.remove(name);
    this.index = undefined;
    this.chunks = [];
    return true;
  }

  /** The record is stored or given up: nothing of it stays. */
  async delete(): Promise<void> {
    this.isClosed = true;
    this.readNextState = undefined;
    await this.waitUntilWritten();
    await this.removeFromDevice();
    Draft.deletedCount.set(Draft.deletedCount.get() + 1);
    await this.releaseClaim();
  }

  private async releaseClaim(): Promise<void> {
    await this.claimed;
    nameLocks.unlock(this.folder.namePrefix + this.id);
  }

  /** The record is closed without a decision: the copy can be offered again, once `last` has been done. */
  release(after?: Promise<unknown>): void {
    const end = async () => {
      await after;
      this.isClosed = true;
      await this.waitUntilWritten();
      await this.releaseClaim();
    };
    const { namePrefix } = this.folder;
    releasing.set(
      namePrefix,
      Promise.all([releasing.get(namePrefix), end()]).then(() => {}),
    );
  }

  /** The newest state is written, at once: something is about to go out. */
  waitUntilWritten = async (): Promise<void> => {
    this.isUrgent = true;
    this.writeNow?.();
    await this.writing;
    this.isUrgent = false;
  };
}
