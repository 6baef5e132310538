import { Observable } from '@/core/observable';
import { nameLocks } from '@/platform/nameLocks';
import { EncryptedFolder } from './encryptedFolder';

/** So many list entries are stored together. A change only rewrites its own chunk, however long the list is. */
const CHUNK_LENGTH = 4;

/**
 * What a draft stores: `head` changes often and is always written; entries of `list` are only written if they are other
 * objects than before.
 */
export interface DraftState<H> {
  head: H;
  list?: readonly unknown[];
}

interface DraftChunk {
  no: number;
  entries: readonly unknown[];
}

/**
 * Written after the chunks that it names, so that the old draft stays whole if the app dies meanwhile. Devices store
 * it, so its fields keep their names.
 */
interface Index<H> {
  /** 0 if a newer state couldn't be stored. */
  whole: 0 | 1;
  parts: number[];
  head: H;
}

/** A draft that was left on the device. */
export interface StoredDraft<H> {
  draft: Draft<H>;
  head: H;
  list: any[];
  /** `cut`: the last changes are missing, because the device had no room. `damaged`: nothing can be read. */
  state: 'whole' | 'cut' | 'damaged';
}

/** Returns the id of the draft that a stored value belongs to. */
const draftIdOf = (name: string) => name.split('.')[0]!;

/** Drafts that are being released, by folder. */
const releasing = new Map<string, Promise<void>>();

/**
 * Stores the state of one open record on the device, as long as the server doesn't have it. It survives the app and the
 * login. No other tab or record can use it meanwhile.
 */
export class Draft<H> {
  /** Counts deleted drafts, for components that show whether there is one. */
  static readonly deletedCount = new Observable(0);
  /** Called when the newest state can't be stored any more, and when it can again. */
  onStorageChange?: (isStored: boolean) => void;
  /** Whether the newest state could be stored. */
  isStored = true;
  private readNextState?: () => DraftState<H> | undefined;
  private writing?: Promise<void>;
  private chunks: DraftChunk[] = [];
  private lastChunkNo = 0;
  private index?: Index<H>;
  /** Somebody waits until the state is written. */
  private isUrgent = false;
  /** Ends the waiting for a quiet moment. */
  private writeNow?: () => void;
  /** The draft was deleted or released; nothing is written any more. */
  private isClosed = false;

  private constructor(
    private readonly folder: EncryptedFolder,
    private readonly id: string,
    private readonly claimed: Promise<boolean> = nameLocks.tryLock(folder.namePrefix + id),
  ) {}

  /** Returns a new draft. Nothing is stored before `save`. */
  static start<H>(kind: string): Draft<H> {
    const id = `${Date.now().toString(36)}${Math.random().toString(36).slice(2, 6)}`;
    return new Draft<H>(new EncryptedFolder(kind), id);
  }

  /**
   * Returns the drafts of this kind that the user has left on the device and no open record uses, newest first; [] if
   * there are none. Asks nothing: the caller must delete or release each of them, also a damaged one. One in another
   * release's format is left out, and the user is told.
   */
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
   * Returns the newest stored draft with its content, without asking the user, or a new and empty one, without `head`
   * and `list`, if there is none. Older ones stay on the device. Passes over drafts that can't be read.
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

  /** Returns whether a draft of this kind is stored, also if an open record uses it. */
  static exists = async (kind: string): Promise<boolean> =>
    (await new EncryptedFolder(kind).names()).length > 0;

  /**
   * Reads the stored state from the device. If that isn't possible, returns an empty one with the state "damaged";
   * "cut", with what there is, if the end of the list is missing or the last changes found no room. Shows nothing.
   */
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
   * Stores the state that `readState` returns, a moment later; of several calls only the last counts. If the state is
   * undefined, deletes what is stored. Does nothing after `delete` or `release`.
   */
  save(readState: () => DraftState<H> | undefined): void {
    if (this.isClosed) return;
    this.readNextState = readState;
    this.writing ??= this.writeAll();
  }

  /** Waits until the screen is drawn and the user pauses, at most 200 ms. */
  private waitForQuietMoment = (): Promise<void> =>
    new Promise(resolve => {
      this.writeNow = resolve;
      if (typeof requestIdleCallback === 'function') requestIdleCallback(() => resolve(), { timeout: 200 });
      else setTimeout(resolve, 50);
    });

  /**
   * Stores the newest state on the device when the user pauses, and again as long as newer ones have come meanwhile. If
   * there is no room, keeps the old state and marks it as incomplete. Calls `onStorageChange` when that begins or ends.
   * Never fails.
   */
  private async writeAll(): Promise<void> {
    while (this.readNextState) {
      if (!this.isUrgent) await this.waitForQuietMoment();
      const { readNextState } = this;
      this.readNextState = undefined;
      const isStored = await this.storeState(readNextState).catch(error => {
        console.error(error);
        return false;
      });
      if (!isStored) await this.markIncomplete();
      if (isStored === this.isStored) continue;
      this.isStored = isStored;
      this.onStorageChange?.(isStored);
    }
    this.writing = undefined;
  }

  /** Stores a state, or deletes the stored one if there is none. Returns false if the device has no room. */
  private async storeState(readState?: () => DraftState<H> | undefined): Promise<boolean> {
    const state = readState?.();
    if (state) return this.write(state);
    return !this.index || this.removeFromDevice();
  }

  /**
   * Returns the list divided into chunks of at most four entries, in their order. Stores nothing. Chunks without a
   * change are the same objects as before, so that they aren't written again.
   */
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

  /**
   * Stores a state on the device and deletes the chunks that it no longer needs. Returns false, without a message, if
   * the device has no room; the old state stays then.
   */
  private async write({ head, list = [] }: DraftState<H>): Promise<boolean> {
    const old = this.chunks;
    const parts = this.splitIntoChunks(list);
    const index: Index<H> = { whole: 1, parts: parts.map(({ no }) => no), head };
    const isStored =
      (await this.writeChunks(parts.filter(part => !old.includes(part)))) &&
      (await this.folder.write(this.id, index));
    const [keptChunks, unusedChunks] = isStored ? [parts, old] : [old, parts];
    this.chunks = keptChunks;
    if (isStored) this.index = index;
    for (const part of unusedChunks)
      if (!keptChunks.includes(part)) await this.folder.remove(`${this.id}.${part.no}`);
    return isStored;
  }

  /** Returns false if the device has no room for all of them. */
  private async writeChunks(parts: DraftChunk[]): Promise<boolean> {
    for (const { no, entries } of parts)
      if (!(await this.folder.write(`${this.id}.${no}`, entries))) return false;
    return true;
  }

  /** Marks the stored state as incomplete, because a newer one found no room. The mark needs none. */
  private async markIncomplete(): Promise<void> {
    if (!this.index?.whole) return;
    this.index = { ...this.index, whole: 0 };
    await this.folder.write(this.id, this.index);
  }

  /**
   * Deletes all that is stored of this draft, without asking. The draft can still be used: the next `save` stores it
   * again.
   */
  private async removeFromDevice(): Promise<true> {
    // The index is deleted first: if the app dies meanwhile, chunks without an index are ignored.
    const names = (await this.folder.names()).filter(name => draftIdOf(name) === this.id).sort();
    for (const name of names) await this.folder.remove(name);
    this.index = undefined;
    this.chunks = [];
    return true;
  }

  /**
   * Deletes the draft from the device for good, because its record is stored or given up. Doesn't ask. Later calls of
   * `save` do nothing.
   */
  async delete(): Promise<void> {
    this.isClosed = true;
    this.readNextState = undefined;
    await this.waitUntilWritten();
    await this.removeFromDevice();
    Draft.deletedCount.set(Draft.deletedCount.get() + 1);
    await this.releaseClaim();
  }

  /** Allows other tabs and records to use the draft. */
  private async releaseClaim(): Promise<void> {
    await this.claimed;
    nameLocks.unlock(this.folder.namePrefix + this.id);
  }

  /**
   * Ends the use of the draft: writes the newest state and leaves it on the device, where it is offered again. Later
   * calls of `save` do nothing. Returns at once; with `after`, ends the use only when that has ended.
   */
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

  /**
   * Stores the newest state passed to `save` without delay, and waits until it is on the device. Doesn't fail and shows
   * nothing if there is no room: `isStored` is false then.
   */
  waitUntilWritten = async (): Promise<void> => {
    this.isUrgent = true;
    this.writeNow?.();
    await this.writing;
    this.isUrgent = false;
  };
}
