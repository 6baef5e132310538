import type { Day } from './days';
import { type CallArguments, type CallOptions, resultOf, type ServerCall } from './webservice';

/**
 * The hotel's working day: it ends when the night auditor says so, whatever the phone's clock shows. Empty for a company
 * that has none, undefined when nobody answers.
 */
export async function fetchHotelDay(
  call: ServerCall,
  args?: CallArguments,
  options?: CallOptions,
): Promise<Day | '' | undefined> {
  const answer = await call<Day | null>('ote_programtarihi_getir', args, options);
  return answer.state === 'unknown' ? undefined : (resultOf(answer) ?? '').slice(0, 10);
}
