import type { Day } from './days';
import { type CallArguments, type CallOptions, resultOf, type ServerCall } from './webservice';

/**
 * Fetches the hotel's working day, which ends with the night audit and not at midnight. "" if the company has none,
 * undefined if the server doesn't answer.
 */
export async function fetchHotelDay(
  call: ServerCall,
  args?: CallArguments,
  options?: CallOptions,
): Promise<Day | '' | undefined> {
  const answer = await call<Day | null>('ote_programtarihi_getir', args, options);
  return answer.state === 'unknown' ? undefined : (resultOf(answer) ?? '').slice(0, 10);
}
