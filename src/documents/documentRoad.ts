import type { SessionRoad } from '@/framework/session/road';
import type { Entry } from './entry';

export interface Road extends SessionRoad {
  of: Entry;
  title: string;
  /** The document as it was first opened, to tell whether it has been stored since. */
  opened?: Opened;
  /**
   * The app was closed while the document was on its way to the server, and nobody has found out yet if it arrived: the
   * date that it bore. Built up again on another day it bears another one.
   */
  unheard?: string;
}

export interface Opened {
  stamp: string;
  /** On the server's clock; empty where the document tells nothing of it. */
  at: string;
}
