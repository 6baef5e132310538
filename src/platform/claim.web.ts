const held = new Map<string, () => void>();

/** Pages without a secure address have no locks: there the other tabs are asked, and whoever holds a name says so. */
class Tabs {
  private readonly channel = new BroadcastChannel('claim');
  private readonly id = Math.random();
  /** Names that nobody has claimed so far, and what to do when somebody does. */
  private readonly asked = new Map<string, () => void>();

  constructor() {
    this.channel.onmessage = ({ data: { asks, says, id } }) => {
      if (says) this.asked.get(says)?.();
      // If two tabs ask at once, the one with the greater id gets it.
      else if (held.has(asks) && (!this.asked.has(asks) || this.id > id))
        this.channel.postMessage({ says: asks });
    };
  }

  isFree = (name: string): Promise<boolean> =>
    new Promise<boolean>(resolve => {
      this.asked.set(name, () => resolve(false));
      setTimeout(() => resolve(true), 400);
      this.channel.postMessage({ asks: name, id: this.id });
    }).finally(() => this.asked.delete(name));
}

const tabs = !navigator.locks && 'BroadcastChannel' in globalThis ? new Tabs() : undefined;

/** Takes a name among all tabs of the browser, which frees it when the tab is closed or killed. */
export const claim = {
  async take(name: string): Promise<boolean> {
    if (held.has(name)) return false;
    held.set(name, () => {});
    if (!navigator.locks) {
      const isFree = !tabs || (await tabs.isFree(name));
      if (!isFree) held.delete(name);
      return isFree;
    }
    return new Promise(resolve => {
      void navigator.locks.request(name, { ifAvailable: true }, lock => {
        resolve(!!lock);
        if (lock) return new Promise<void>(free => held.set(name, free));
        held.delete(name);
        return undefined;
      });
    });
  },
  release(name: string): void {
    held.get(name)?.();
    held.delete(name);
  },
};
