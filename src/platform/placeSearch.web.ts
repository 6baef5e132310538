/*
 * Loads the maps script, asks it for suggestions and keeps each prediction in a closure, so that
 * `fetchPoint` can later turn it into a position.
 */
import { loadGoogleMaps } from './googleMaps';
import type { PlaceSuggestion } from './placeSearch';

/** Does the same as in `placeSearch.ts`, through the service's own script, as it answers browsers only through that. */
export async function searchPlaces(text: string, apiKey: string): Promise<PlaceSuggestion[]> {
  if (!apiKey) return [];
  try {
    const { AutocompleteSuggestion } = await (await loadGoogleMaps(apiKey)).importLibrary('places');
    const { suggestions } = await AutocompleteSuggestion.fetchAutocompleteSuggestions({ input: text });
    // An entry without a place prediction becomes [], which `flatMap` drops from the result.
    return suggestions.flatMap(({ placePrediction: found }: any): PlaceSuggestion | never[] =>
      found
        ? {
            description: String(found.text),
            async fetchPoint() {
              const place = found.toPlace();
              // A failed request is swallowed here, so the caller gets undefined instead of a
              // rejection when `location` stays unset.
              await place.fetchFields({ fields: ['location'] }).catch(() => {});
              return place.location && { latitude: place.location.lat(), longitude: place.location.lng() };
            },
          }
        : [],
    );
  } catch {
    return [];
  }
}
