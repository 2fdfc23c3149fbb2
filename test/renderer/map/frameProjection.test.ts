/*
 * Checks how shapes given in longitude and latitude are projected onto a flat local map, and which
 * part of a country it opens on. The cases are those where plain minimum and maximum mislead: the
 * pole, the 180th meridian and distant islands.
 */
import { geoArea } from 'd3-geo';
import { expect, test } from 'vitest';
import { frameProjection, toGeometry } from '../../../src/renderer/components/map/local/frameProjection';
import { placingSpot } from '../../../src/renderer/components/map/local/placingSpot';
import { mainlandBox } from '../../../src/renderer/components/map/local/useLocalMap/bounds';

/**
 * The ring goes up the west side, along the top and down the east side, from 18 to 16 degrees
 * south, which is clockwise with north on top.
 */
const island = (west: number, east: number, winding: 'clockwise' | 'counter-clockwise' = 'clockwise') => {
  const ring = [west, west, east, east, west].map((lon, index) => [lon, index === 1 || index === 2 ? -16 : -18]);
  return { geometryType: 'Polygon' as const, coordinates: [winding === 'clockwise' ? ring : ring.toReversed()] };
};

test('a land around the pole, whose first ring is the rim at the pole, is not turned inside out', () => {
  const rim = (lat: number) => [0, 90, 180, -90, 0].map((lon) => [lon, lat]);
  const coordinates = [rim(-89.9).toReversed(), rim(-70)];
  // The area is in steradians. A cap from the pole to 70 degrees south has at most about 0.38, the
  // whole sphere about 12.57, so a shape turned inside out would come near 12.
  expect(geoArea(toGeometry({ geometryType: 'Polygon', coordinates }, true))).toBeLessThan(1);
});

test.each(['clockwise', 'counter-clockwise'] as const)(
  '%s islands across the 180th meridian lie side by side',
  (winding) => {
    const terrainFeatures = [island(177, 179, winding), island(-179, -175, winding)];
    const geometries = terrainFeatures.map((feature) => toGeometry(feature, true));
    const { linesOf, project, invert } = frameProjection(true, geometries);
    const xs = geometries.flatMap(linesOf).flatMap((line) => line.map(([x]) => x));
    // From 177 to 185, as -175 is 185 when counted on: 8 degrees. Torn apart at the meridian, they
    // would span 358.
    expect(Math.max(...xs) - Math.min(...xs)).toBeCloseTo(8);
    expect(invert(project([-176, -17]) ?? [0, 0])).toEqual([expect.closeTo(-176), expect.closeTo(-17)]);

    const spot = placingSpot({ places: [], terrainFeatures, coordinateSpace: 'geographic' });
    // The middle of 177 and 185 is 181, which is written as -179.
    expect(spot).toEqual([expect.closeTo(-179), expect.closeTo(-17, 1)]);
  },
);

test('a country opens on its mainland with the islands near it, and an archipelago as a whole', () => {
  const box = (minX: number, minY: number, width: number) => ({ minX, minY, maxX: minX + width, maxY: minY + width });
  const [land, nearby, overseas] = [box(0, 0, 10), box(12, 0, 1), box(-60, 30, 2)];
  // The right edge is that of the near island, 12 + 1. The one at -60 is left out.
  expect(mainlandBox([overseas, nearby, land])).toEqual({ minX: 0, minY: 0, maxX: 13, maxY: 10 });
  // The first island is hardly larger than the others and the gaps are 3 or 4 wide, so none counts
  // as the mainland and the box runs to 48 + 8 = 56.
  const chain = [0, 1, 2, 3, 4].map((index) => box(index * 12, 0, index === 0 ? 9 : 8));
  expect(mainlandBox(chain)).toEqual({ minX: 0, minY: 0, maxX: 56, maxY: 9 });
});
