import { currentTime, formatTime } from '@/core/days';

/** Returns the present time as the server writes it in production, seconds without a leading zero: "14:05:7". */
export const timeWithSeconds = (): string => {
  const time = currentTime();
  return `${formatTime(time)}:${time.getSeconds()}`;
};
