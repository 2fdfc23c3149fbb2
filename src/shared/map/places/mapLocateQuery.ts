/** A word worth looking for on the map: four letters at least, so that "The" and "Old" are none. */
const WORD = /\p{L}[\p{L}\p{M}']{3,}/gu;

function hits(names: readonly string[], query: string): boolean {
  const sought = query.trim().toLowerCase();
  return sought !== '' && names.some((name) => name.toLowerCase().includes(sought));
}

const isCapitalised = (word: string): boolean => word.charAt(0) !== word.charAt(0).toLowerCase();

/** What to search the map for when no place has a location's name: all of it, or its most telling word that finds one. */
export function mapLocateQuery(locationName: string, placeNames: readonly string[]): string {
  const name = locationName.trim();
  const words = [...(name.match(WORD) ?? [])].sort((a, b) => b.length - a.length);
  return [name, ...words.filter(isCapitalised), ...words].find((query) => hits(placeNames, query)) ?? name;
}
