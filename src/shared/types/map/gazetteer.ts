/** What outside data supplies: a list of place names, or outlines for local maps. */
export type SourceRole = 'gazetteer' | 'basemap';

/** Outside data with its credit. It belongs to the installation, and leaves with no series. */
export interface AttributedSource {
  /** A basemap's is the `source` of its terrain. */
  id: string;
  title: string;
  role: SourceRole;
  url: string;
  /** The line to show wherever the data is shown. */
  credit: string;
  /** As the publisher words it. */
  licence: string;
  licenceSpdx: string;
  licenceUrl: string;
  attributionRequired: boolean;
  origin: 'bundled' | 'imported';
  /** Always 0 for a basemap. */
  entryCount: number;
  createdAt: string;
  updatedAt: string;
}

export type AttributedSourceInput = Pick<AttributedSource, 'id' | 'title'> &
  Partial<Omit<AttributedSource, 'entryCount' | 'createdAt' | 'updatedAt'>>;

/** A named place of one list. Names repeat; the list's own id tells places apart. */
interface GazetteerEntry {
  sourceId: string;
  extId: string;
  name: string;
  nameNorm: string;
  /** The list's own word for what the place is, as it stands there. */
  classRaw: string;
  classNorm: string;
  country: string;
  region: string;
  lat: number;
  lon: number;
  popMax: number | null;
}

export type GazetteerEntryInput = Pick<GazetteerEntry, 'extId' | 'name' | 'lat' | 'lon'> &
  Partial<Pick<GazetteerEntry, 'classRaw' | 'country' | 'region' | 'popMax'>>;

export interface GazetteerLookup {
  query: string;
  queryNorm: string;
  verdict: 'none' | 'one' | 'ambiguous';
  /** The most populous first. None is chosen for the author. */
  hits: { entry: GazetteerEntry; source: AttributedSource }[];
}

export interface GazetteerImportRequest
  extends Pick<
    AttributedSource,
    'id' | 'title' | 'url' | 'credit' | 'licence' | 'licenceSpdx' | 'licenceUrl' | 'attributionRequired'
  > {
  filePath: string;
}

export interface GazetteerImportOutcome {
  outcome: 'imported' | 'refused' | 'failed';
  sourceId: string;
  entries: number;
  skipped: number;
  /** For the author; absent when the list was imported. */
  reason?: string;
}

export interface GazetteerSeedOutcome {
  sourceId: string;
  outcome: 'already-current' | 'seeded';
  entries: number;
}
