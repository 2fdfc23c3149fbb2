import { randomUUID } from 'node:crypto';
import { and, eq, type SQL } from 'drizzle-orm';
import { decodeList } from '../../../../../shared/common/storedValues';
import { isRecord, parseJson } from '../../../../../shared/common/unknownValues';
import type { TerrainFeature, TerrainFeatureInput } from '../../../../../shared/types/map/map';
import { getDatabase, inTransaction, schema } from '../../../database';
import { preparedInsert } from '../../common/preparedWrites';

const { frameTerrainFeatures: features } = schema;

function toTerrainFeature({ createdAt, updatedAt, ...row }: typeof features.$inferSelect): TerrainFeature {
  const properties = parseJson(row.properties);
  return { ...row, coordinates: decodeList(row.coordinates), properties: isRecord(properties) ? properties : null };
}

export const listTerrainFeatures = (frameId: string): TerrainFeature[] =>
  getDatabase()
    .select()
    .from(features)
    .where(eq(features.frameId, frameId))
    .orderBy(features.id)
    .all()
    .map(toTerrainFeature);

const addFeature = preparedInsert(features, [
  ...(['id', 'frameId', 'featureKind', 'geometryType', 'coordinates'] as const),
  ...(['name', 'source', 'properties', 'updatedAt'] as const),
]);

/** Its coordinates may be JSON already: whoever has millions writes them out before the transaction. */
export type GivenFeature = Omit<TerrainFeatureInput, 'coordinates'> & { coordinates: unknown[] | string };

/** An id that any frame has already fails it all, and the frame keeps what it had. */
function replaceFeatures(frameId: string, among: SQL | undefined, given: readonly GivenFeature[]): void {
  const updatedAt = new Date().toISOString();
  inTransaction(() => {
    getDatabase()
      .delete(features)
      .where(and(eq(features.frameId, frameId), among))
      .run();
    for (const { id = randomUUID(), name = null, source = 'manual', coordinates, properties, ...feature } of given) {
      addFeature({
        ...{ ...feature, id, frameId, name, source, updatedAt },
        coordinates: typeof coordinates === 'string' ? coordinates : JSON.stringify(coordinates),
        properties: properties ? JSON.stringify(properties) : null,
      });
    }
  });
}

export const setTerrainFeatures = (frameId: string, given: readonly TerrainFeatureInput[]): void =>
  replaceFeatures(frameId, undefined, given);

/** The given features carry their own source. */
export const replaceTerrainFeaturesBySource = (frameId: string, source: string, given: readonly GivenFeature[]): void =>
  replaceFeatures(frameId, eq(features.source, source), given);
