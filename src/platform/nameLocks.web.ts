const releaseByName = new Map<string, () => void>();

/** Pages without a secure address have no locks: there the other tabs are asked, and whoever holds a name says so. */
class OtherTabs {
  private readonly channel = new BroadcastChannel('claim');
  private readonly id = Math.random();
  /** Names that nobody has claimed so far, and what to do when somebody does. */
  private readonly onNameTaken = new Map<string, () => void>();

  constructor() {
    this.channel.onmessage = ({ data: { asks, says, id } }) => {
      if (says) this.onNameTaken.get(says)?.();
      // If two tabs ask at once, the one with the greater id gets it.
      else if (releaseByName.has(asks) && (!this.onNameTaken.has(asks) || this.id > id))
        this.channel.postMessage({ says: asks });
    };
  }

  requestName = (name: string): Promise<boolean> =>
    new Promise<boolean>(resolve => {
      this.onNameTaken.set(name, () => resolve(false));
      setTimeout(() => resolve(true), 400);
      this.channel.postMessage({ asks: name, id: this.id });
    }).finally(() => this.onNameTaken.delete(name));
}

const otherTabs = !navigator.locks && 'BroadcastChannel' in globalThis ? new OtherTabs() : undefined;

/** Takes a name among all tabs of the browser, which frees it when the tab is closed or killed. */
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
