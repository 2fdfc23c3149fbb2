import { randomUUID } from 'node:crypto';
import { and, eq, inArray, or, type SQL, sql } from 'drizzle-orm';
import { decodeList } from '../../../../../shared/common/storedValues';
import { isRecord, parseJson } from '../../../../../shared/common/unknownValues';
import type { FeatureKind, TerrainFeature, TerrainFeatureInput } from '../../../../../shared/types/map/map';
import { getDatabase, inTransaction, schema } from '../../../database';
import { countRows } from '../../common/countRows';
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
function replaceFeatures(frameId: string, among: SQL | undefined, inputs: readonly GivenFeature[]): void {
  const updatedAt = new Date().toISOString();
  inTransaction(() => {
    getDatabase()
      .delete(features)
      .where(and(eq(features.frameId, frameId), among))
      .run();
    for (const { id = randomUUID(), name = null, source = 'manual', coordinates, properties, ...feature } of inputs) {
      addFeature({
        ...feature,
        id,
        frameId,
        name,
        source,
        updatedAt,
        coordinates: typeof coordinates === 'string' ? coordinates : JSON.stringify(coordinates),
        properties: properties ? JSON.stringify(properties) : null,
      });
    }
  });
}

export const setTerrainFeatures = (frameId: string, inputs: readonly TerrainFeatureInput[]): void =>
  replaceFeatures(frameId, undefined, inputs);

/** Some of the features of one source: those of the kinds, and those whose ids begin so. */
export interface FeatureSelection {
  kinds: readonly FeatureKind[];
  idPrefixes: readonly string[];
}

function ofSource(source: string, selection?: FeatureSelection): SQL | undefined {
  if (!selection) return eq(features.source, source);
  const beginnings = selection.idPrefixes.map((prefix) => sql`instr(${features.id}, ${prefix}) = 1`);
  return and(eq(features.source, source), or(inArray(features.featureKind, [...selection.kinds]), ...beginnings));
}

export const countTerrainFeatures = (frameId: string, source: string, selection?: FeatureSelection): number =>
  countRows(features, and(eq(features.frameId, frameId), ofSource(source, selection)));

/** The given features carry their own source. Without a selection they replace all that came from it. */
export const replaceTerrainFeaturesBySource = (
  frameId: string,
  source: string,
  inputs: readonly GivenFeature[],
  selection?: FeatureSelection,
): void => replaceFeatures(frameId, ofSource(source, selection), inputs);
