import { appinfo } from '@/core/appinfo';
import { normalizeForSearch } from '@/core/text';
import { type PlaceSuggestion, searchPlaces } from '@/platform/placeSearch';
import { cities } from './cities';

const COORDINATES = /^\s*(-?\d{1,2}(?:[.,]\d+)?)\s*[,;\s]\s*(-?\d{1,3}(?:[.,]\d+)?)\s*$/;

/**
 * Returns the place that typed coordinates mean, latitude first: "41.0082, 28.9784", also with decimal commas.
 * Undefined if the text is anything else, or the place is outside the map. Asks no server.
 */
export function parseCoordinates(text: string): PlaceSuggestion | undefined {
  const found = COORDINATES.exec(text);
  if (!found) return undefined;
  const [latitude, longitude] = found.slice(1).map(part => Number(part.replace(',', '.'))) as [
    number,
    number,
  ];
  if (Math.abs(latitude) > 85 || Math.abs(longitude) > 180) return undefined;
  return { description: `${latitude}, ${longitude}`, fetchPoint: async () => ({ latitude, longitude }) };
}

/**
 * Returns places for a typed text: typed coordinates, or what the search service finds. If that finds nothing or
 * doesn't answer, of which the user isn't told, the larger cities that begin with the text; [] if there are none
 * either.
 */
export async function fetchSuggestions(text: string): Promise<PlaceSuggestion[]> {
  const typed = parseCoordinates(text);
  if (typed) return [typed];
  const found = await searchPlaces(text, appinfo.apiKey);
  if (found.length) return found;
  const start = normalizeForSearch(text.trim());
  return cities
    .filter(([name]) => normalizeForSearch(name).startsWith(start))
    .map(([description, latitude, longitude]) => ({
      description,
      fetchPoint: async () => ({ latitude, longitude }),
    }));
}
