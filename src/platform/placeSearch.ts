import type { Point } from './location';

export interface PlaceSuggestion {
  description: string;
  /** Returns the place's position, undefined if it can't be had. Called only when the user has chosen the place. */
  fetchPoint: () => Promise<Point | undefined>;
}

const SERVICE_URL = 'https://maps.googleapis.com/maps/api/place';

/** Sends a request to the place-search service and returns its answer. Rejects if there is none. */
async function callPlaceService(path: string, query: Record<string, string>): Promise<any> {
  const reply = await fetch(`${SERVICE_URL}/${path}/json?${new URLSearchParams(query)}`);
  if (!reply.ok) throw new Error(`${path}: ${reply.status}`);
  return reply.json();
}

/**
 * Fetches the place-search service's suggestions for a typed text. [] if there are none, without a key for the service,
 * or without an answer, which the user isn't told. Where a place is, only its `fetchPoint` finds out.
 */
export async function searchPlaces(text: string, apiKey: string): Promise<PlaceSuggestion[]> {
  if (!apiKey) return [];
  try {
    const { predictions = [] } = await callPlaceService('autocomplete', {
      input: text,
      key: apiKey,
      language: 'en',
    });
    return predictions.map(
      (found: { description: string; place_id: string }): PlaceSuggestion => ({
        description: found.description,
        async fetchPoint() {
          const details = await callPlaceService('details', {
            place_id: found.place_id,
            key: apiKey,
            language: 'en',
          }).catch(() => null);
          const at = details?.result?.geometry?.location;
          return at && { latitude: at.lat, longitude: at.lng };
        },
      }),
    );
  } catch {
    return [];
  }
}
