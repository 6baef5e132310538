import type { SessionRoad } from '@/framework/session/road';
import type { Entry } from './entry';

export interface Road extends SessionRoad {
  of: Entry;
  title: string;
}
