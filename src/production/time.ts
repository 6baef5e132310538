import { currentTime, formatTime } from '@/core/days';

/**
 * Returns a time as the server writes it in production, seconds without a leading zero: "14:05:7". The present time if
 * none is given.
 */
export const timeWithSeconds = (time = currentTime()): string => `${formatTime(time)}:${time.getSeconds()}`;
