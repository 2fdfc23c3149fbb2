import { inArray } from 'drizzle-orm';
import { getDatabase, inTransaction, schema } from '../../database';
import { idsIn } from '../common/idLists';
import { preparedInsert } from '../common/preparedWrites';

/** Positions kept for places that a derivation removed, so that each stands where it stood when it returns. */

const { mapLayout } = schema;

export interface ParkedPosition {
  placeId: string;
  lat: number;
  lon: number;
  lentTo?: string;
}

const park = preparedInsert(mapLayout, ['placeId', 'lat', 'lon', 'lentTo', 'updatedAt'], {
  key: ['placeId'],
  update: ['lat', 'lon', 'lentTo', 'updatedAt'],
});

export function savePlacePositions(positions: readonly ParkedPosition[]): void {
  const updatedAt = new Date().toISOString();
  inTransaction(() => {
    for (const position of positions) park({ ...position, lentTo: position.lentTo ?? null, updatedAt });
  });
}

export function getMapLayout(): Record<string, { lat: number; lon: number; lentTo: string | null }> {
  const rows = getDatabase().select().from(mapLayout).all();
  return Object.fromEntries(rows.map(({ placeId, lat, lon, lentTo }) => [placeId, { lat, lon, lentTo }]));
}

export function removePlacePositions(placeIds: readonly string[]): void {
  getDatabase()
    .delete(mapLayout)
    .where(inArray(mapLayout.placeId, idsIn(placeIds)))
    .run();
}
