const releaseByName = new Map<string, () => void>();

/** Asks the browser's other tabs whether a name is free. For pages without https, which have no `navigator.locks`. */
class OtherTabs {
  private readonly channel = new BroadcastChannel('claim');
  private readonly id = Math.random();
  /** For each name being requested: what to call when another tab has it. */
  private readonly onNameTaken = new Map<string, () => void>();

  /** Starts to answer other tabs that ask for a name: says so if this tab has locked it. */
  constructor() {
    this.channel.onmessage = ({ data: { asks, says, id } }) => {
      if (says) this.onNameTaken.get(says)?.();
      // If two tabs ask at once, the one with the greater id gets it.
      else if (releaseByName.has(asks) && (!this.onNameTaken.has(asks) || this.id > id))
        this.channel.postMessage({ says: asks });
    };
  }

  /** Returns false if another tab says within 400 ms that it has locked the name. */
  requestName = (name: string): Promise<boolean> =>
    new Promise<boolean>(resolve => {
      this.onNameTaken.set(name, () => resolve(false));
      setTimeout(() => resolve(true), 400);
      this.channel.postMessage({ asks: name, id: this.id });
    }).finally(() => this.onNameTaken.delete(name));
}

const otherTabs = !navigator.locks && 'BroadcastChannel' in globalThis ? new OtherTabs() : undefined;

/** Locks names among all tabs of the browser. The locks of a tab end when it is closed or crashes. */
export const nameLocks = {
  async tryLock(name: string): Promise<boolean> {
    if (releaseByName.has(name)) return false;
    releaseByName.set(name, () => {});
    if (!navigator.locks) {
      const isFree = !otherTabs || (await otherTabs.requestName(name));
      if (!isFree) releaseByName.delete(name);
      return isFree;
    }
    return new Promise(resolve => {
      void navigator.locks.request(name, { ifAvailable: true }, lock => {
        resolve(!!lock);
        if (lock) return new Promise<void>(release => releaseByName.set(name, release));
        releaseByName.delete(name);
        return undefined;
      });
    });
  },
  unlock(name: string): void {
    releaseByName.get(name)?.();
    releaseByName.delete(name);
  },
};
