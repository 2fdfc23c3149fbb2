/*
 * Takes each listed table column on its own and reports how alike its names are, so a scene's name
 * is never compared with its setting or with a character's name. The phonetic settings affect only
 * the grouping, not the count or the shape census.
 */
import { censusShape, groupNames, type NameShapeCensus } from '../../../shared/identity/nameGroups';
import { PHONETIC_STANDARD } from '../../../shared/identity/phonetics';
import type { IdentityGroup } from '../../../shared/types/identity/identity';
import { listTexts } from '../../db/queries/identity/tableRows';

const DOMAINS = [
  ['scene_profiles', 'name'],
  ['scene_profiles', 'setting'],
  ['location_profiles', 'name'],
  ['character_profiles', 'name'],
  ['prop_profiles', 'name'],
] as const;

export interface NameDomainReport {
  domain: string;
  /**
   * Only exact repeats fall together: "Hall", "Hall" and "hall" count as 2.
   */
  distinctNames: number;
  groups: IdentityGroup[];
  shape: NameShapeCensus;
}

export interface IdentityProbeReport {
  domains: NameDomainReport[];
}

/** How alike the names of a series are, scenes and their settings included. */
export const probeIdentity = (settings = PHONETIC_STANDARD): IdentityProbeReport => ({
  domains: DOMAINS.map(([table, column]) => {
    const names = listTexts(table, column);
    return {
      domain: `${table}.${column}`,
      distinctNames: new Set(names).size,
      groups: groupNames(names, settings),
      shape: censusShape(names),
    };
  }),
});
