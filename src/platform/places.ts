import type { Point } from './location';

export interface Place {
  description: string;
  /** Asked for only when the place is chosen. */
  locate: () => Promise<Point | undefined>;
}

const SERVICE = 'https://maps.googleapis.com/maps/api/place';

async function ask(path: string, query: Record<string, string>): Promise<any> {
  const reply = await fetch(`${SERVICE}/${path}/json?${new URLSearchParams(query)}`);
  if (!reply.ok) throw new Error(`${path}: ${reply.status}`);
  return reply.json();
}

/** Suggestions of the place-search service. Without a key, or without an answer, there are none. */
export async function searchPlaces(text: string, key: string): Promise<Place[]> {
  if (!key) return [];
  try {
    const { predictions = [] } = await ask('autocomplete', { input: text, key, language: 'en' });
    return predictions.map((found: { description: string; place_id: string }) => ({
      description: found.description,
      async locate() {
        const details = await ask('details', { place_id: found.place_id, key, language: 'en' }).catch(
          () => null,
        );
        const at = details?.result?.geometry?.location;
        return at && { latitude: at.lat, longitude: at.lng };
      },
    }));
  } catch {
    return [];
  }
}
