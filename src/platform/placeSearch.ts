import type { Point } from './location';

export interface PlaceSuggestion {
  description: string;
  /** Asked for only when the place is chosen. */
  fetchPoint: () => Promise<Point | undefined>;
}

const SERVICE_URL = 'https://maps.googleapis.com/maps/api/place';

async function callPlaceService(path: string, query: Record<string, string>): Promise<any> {
  const reply = await fetch(`${SERVICE_URL}/${path}/json?${new URLSearchParams(query)}`);
  if (!reply.ok) throw new Error(`${path}: ${reply.status}`);
  return reply.json();
}

/** Suggestions of the place-search service. Without a key, or without an answer, there are none. */
export async function searchPlaces(text: string, apiKey: string): Promise<PlaceSuggestion[]> {
  if (!apiKey) return [];
  try {
    const { predictions = [] } = await callPlaceService('autocomplete', {
      input: text,
      key: apiKey,
      language: 'en',
    });
    return predictions.map((found: { description: string; place_id: string }) => ({
      description: found.description,
      async locate() {
        const details = await callPlaceService('details', {
          place_id: found.place_id,
          key: apiKey,
          language: 'en',
        }).catch(() => null);
        const at = details?.result?.geometry?.location;
        return at && { latitude: at.lat, longitude: at.lng };
      },
    }));
  } catch {
    return [];
  }
}
