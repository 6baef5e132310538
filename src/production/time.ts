import { clock, timeOf } from '@/core/days';

/** "14:05:7": the server's production books write seconds without a leading zero. */
export const clockTime = (at = clock()): string => `${timeOf(at)}:${at.getSeconds()}`;
