import { currentTime, formatTime } from '@/core/days';

/** "14:05:7": the server's production books write seconds without a leading zero. */
export const timeWithSeconds = (time = currentTime()): string => `${formatTime(time)}:${time.getSeconds()}`;
