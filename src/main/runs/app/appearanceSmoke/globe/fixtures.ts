/**
 * Makes bare places for the checks, unpositioned unless degrees are given.
 */
export const placeAt = (id: string, name: string, degrees: number | null = null) => ({
  id,
  name,
  lat: degrees,
  lon: degrees,
});

export const unplacedPlaces = (count: number) =>
  Array.from({ length: count }, (_, at) => placeAt(`p${at}`, `Place ${at}`));
