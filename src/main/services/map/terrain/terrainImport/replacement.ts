import type { ImportOptions } from '../../../../../shared/map/terrain/importInputs';
import type { RegisteredImport } from '../../../../../shared/map/terrain/importRegistration';
import type { PlaceKind } from '../../../../../shared/types/map/map';
import type { GeoJsonLayerInput } from '../../../../../shared/types/map/terrain';
import type { FeatureSelection } from '../../../../db/queries/map/mapFrames';

export const IMPORT_FEATURE_SOURCE = 'import';

export const importFeatureId = (frameId: string, sourceId: string): string => `import:${frameId}:${sourceId}`;

/** What an import replaces of earlier ones. */
export interface Replacement {
  features: FeatureSelection;
  placeKinds: ReadonlySet<PlaceKind>;
}

/** How the ids of all shapes begin that these files brought, or an earlier version of them. */
export function idPrefixesOf(
  frameId: string,
  layers: readonly GeoJsonLayerInput[],
  { svgSources = [] }: ImportOptions,
): string[] {
  const files = [...layers.map(({ layer }) => layer), ...svgSources.map(({ sourceKey }) => sourceKey)];
  return files.map((file) => importFeatureId(frameId, `${file}:`));
}

/**
 * A map comes in parts: its coast one day, its towns and its roads on others. So an import replaces the kinds that it
 * brings, and whatever an earlier version of its files brought. Undefined, which is everything, for one without content.
 */
export function replacementOf(
  frameId: string,
  { features, places }: Pick<RegisteredImport, 'features' | 'places'>,
  layers: readonly GeoJsonLayerInput[],
  options: ImportOptions,
): Replacement | undefined {
  if (features.length + places.length === 0) return undefined;
  return {
    features: {
      kinds: [...new Set(features.map(({ featureKind }) => featureKind))],
      idPrefixes: idPrefixesOf(frameId, layers, options),
    },
    placeKinds: new Set(places.map(({ placeKind }) => placeKind)),
  };
}
