import { expect, test } from 'vitest';
import { mapLocateQuery } from '../../../../src/shared/map/places/mapLocateQuery';

test.each([
  { name: ' harbour inn ', places: ['Harbour Inn'], query: 'harbour inn' },
  { name: 'The Old Mill at Hollow Creek', places: ['Hollow Creek Farm'], query: 'Hollow' },
  { name: 'lighthouse of Ével', places: ['Old Lighthouse', 'Port-ével'], query: 'Ével' },
  { name: 'Старая мельница', places: ['Мельница у реки'], query: 'мельница' },
  { name: "the miller's Yard", places: ["Miller's Row"], query: "miller's" },
  { name: 'The Old Inn', places: ['The Old Quay'], query: 'The Old Inn' },
  { name: '  ', places: ['Harbour Inn'], query: '' },
])('the map is searched for "$query" when the location is called "$name"', ({ name, places, query }) => {
  expect(mapLocateQuery(name, places)).toBe(query);
});
