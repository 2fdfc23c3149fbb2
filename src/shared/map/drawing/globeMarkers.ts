import { inNameOrder } from '../../common/collator';
import { counted } from '../../common/counted';
import { groupBy } from '../../common/groupBy';
import type { MapPlace } from '../../types/map/map';
import { isPositioned } from '../places/placePositions';

/** Places that share a coordinate share a marker on the globe. */

const MARKER_R_BASE = 4;
const MARKER_R_SPAN = 3;
const MARKER_R_SATURATION = 24;
const LABEL_ZOOM = 2.5;

export type PositionedPlace = MapPlace & { lat: number; lon: number };

/** In name order. The first stands for all of them. */
export type Cluster = [PositionedPlace, ...PositionedPlace[]];

export interface MarkerCensus {
  markerCount: number;
  placeCount: number;
  /** Only the markers that stand for several places. */
  clusters: { representativeId: string; memberIds: string[] }[];
}

export interface MarkerView {
  selected: boolean;
  label: string;
  radius: number;
  labelled: boolean;
}

export function clusterPlaces(places: readonly MapPlace[]): Cluster[] {
  const positioned = places.filter(isPositioned).sort((one, other) => inNameOrder(one.name, other.name));
  return [...groupBy(positioned, ({ lon, lat }) => `${lon.toFixed(6)},${lat.toFixed(6)}`).values()] as Cluster[];
}

export const markerCensus = (clusters: readonly Cluster[]): MarkerCensus => ({
  markerCount: clusters.length,
  placeCount: clusters.reduce((sum, members) => sum + members.length, 0),
  clusters: clusters
    .filter((members) => members.length > 1)
    .map((members) => ({ representativeId: members[0].id, memberIds: members.map(({ id }) => id) })),
});

export function markerRadius(memberCount: number): number {
  if (memberCount <= 1) return MARKER_R_BASE;
  const growth = Math.min(1, Math.log2(memberCount) / Math.log2(MARKER_R_SATURATION));
  return Math.round((MARKER_R_BASE + MARKER_R_SPAN * growth) * 100) / 100;
}

export function clusterMarkerView(
  members: readonly Pick<MapPlace, 'id' | 'name'>[],
  selectedId: string | null,
  { hoveredId, zoom = 1 }: { hoveredId?: string | null; zoom?: number } = {},
): MarkerView {
  const hit = members.find(({ id }) => id === selectedId);
  const place = hit ?? members[0];
  if (!place) return { selected: false, label: '', radius: MARKER_R_BASE, labelled: false };
  return {
    selected: hit !== undefined,
    label: members.length > 1 ? `${place.name} +${members.length - 1}` : place.name,
    radius: markerRadius(members.length),
    labelled: hit !== undefined || members.some(({ id }) => id === hoveredId) || zoom >= LABEL_ZOOM,
  };
}

export function markerTooltip([first, ...otherPlaces]: Cluster): string {
  const title = `${first.name} (${first.placeKind})`;
  if (otherPlaces.length === 0) return title;
  return [`${title} — and ${otherPlaces.length} more here:`, ...otherPlaces.map(({ name }) => `• ${name}`)].join('\n');
}

/** Says why the globe shows fewer dots than places, and no names. */
export function withheldNote(markerCount: number, placeCount: number): string {
  if (placeCount <= 0) return 'No places are on the globe yet.';
  const hidden = placeCount - markerCount;
  const shared = hidden > 0 ? ` for ${placeCount} places · ${hidden} share a coordinate with another` : '';
  return `${counted(markerCount, 'marker')}${shared} · names appear on hover, or as you zoom in.`;
}
