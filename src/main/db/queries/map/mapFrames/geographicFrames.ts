import { and, eq, inArray } from 'drizzle-orm';
import { COUNTRY_BASEMAP_SOURCE, MARINE_BASEMAP_SOURCE } from '../../../../../shared/map/frames/basemapSources';
import { isIdentityAnchor } from '../../../../../shared/map/frames/frameAnchors';
import type { MapFrame } from '../../../../../shared/types/map/map';
import { schema } from '../../../database';
import { countRows } from '../../common/countRows';

const { frameTerrainFeatures: features } = schema;
const isBasemap = inArray(features.source, [COUNTRY_BASEMAP_SOURCE, MARINE_BASEMAP_SOURCE]);

/** Whether the frame's coordinates are longitude and latitude. */
export const isGeographicFrame = (frameId: string): boolean =>
  countRows(features, and(eq(features.frameId, frameId), isBasemap)) > 0;

/** Whether a point on the frame is that very point on the globe. */
export function isExactGlobeFold(frame: MapFrame | null | undefined): boolean {
  if (!frame || frame.parentFrameId !== null) return false;
  return isIdentityAnchor(frame) && isGeographicFrame(frame.id);
}
