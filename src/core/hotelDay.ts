import type { Day } from './days';
import { type CallArguments, type CallOptions, resultOf, type ServerCall } from './webservice';

/**
 * Fetches the hotel's working day, which ends with the night audit and not at midnight. "" if the company has none or
 * the server refuses, undefined if it doesn't answer. The user is told of a failure unless `options` say otherwise.
 */
export async function fetchHotelDay(
  call: ServerCall,
  args?: CallArguments,
  options?: CallOptions,
): Promise<Day | '' | undefined> {
  const answer = await call<Day | null>('ote_programtarihi_getir', args, options);
  return answer.state === 'unknown' ? undefined : (resultOf(answer) ?? '').slice(0, 10);
}
