import { currentTime, formatTime } from '@/core/days';

/** "14:05:7": the server's production books write seconds without a leading zero. */
export const clockTime = (at = currentTime()): string => `${formatTime(at)}:${at.getSeconds()}`;
