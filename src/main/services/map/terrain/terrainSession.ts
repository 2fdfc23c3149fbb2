/*
 * Reads the map files chosen for an import, tells them apart by their endings as a burgs CSV, SVG
 * drawings or JSON layers, and holds them in one session for the whole module. Each path is loaded
 * in turn, and an accepted source goes into the session, where it takes the place of one with the
 * same title. A file that is turned down adds a warning and leaves the session as it was. The
 * excluded layers live in the same session, and the import's inputs are put together from both on
 * request.
 */
import { readFile } from 'node:fs/promises';
import { basename, parse } from 'node:path';
import { asList, asRecord, messageOf } from '../../../../shared/common/unknownValues';
import { withoutPiles } from '../../../../shared/common/withoutPiles';
import { firstWarnings, type ImportOptions } from '../../../../shared/map/terrain/importInputs';
import { normalizeSvgMap } from '../../../../shared/map/terrain/svgMap';
import type { GeoJsonLayerInput, LoadedSourceFile, LoadedSources } from '../../../../shared/types/map/terrain';
import { finishInSlices } from '../../tasks/inSlices';

/** The files that the author has loaded for an import. They outlast a commit and a switch of series. */

interface Source {
  /**
   * The description that callers get back after loading; the content stays in the session until
   * the import's inputs are asked for.
   */
  file: LoadedSourceFile;
  /** The text of a drawing or a list; the parsed value of a layer. */
  content: unknown;
}

/** Each warning goes on from the file's name. */
type Loading = { source?: Source; warnings: string[] };

/**
 * Null until a first source is accepted, so a session that exists has at least one source.
 */
let terrainSession: { sources: readonly Source[]; excludedLayers: string[] } | null = null;

const FULL_SAVE =
  ' is an Azgaar FULL map export (internal save format) — not importable. In Azgaar use Menu → Export → GeoJSON (Cells / Rivers / Routes / Markers), and export settlements via Overview → Burgs → download CSV.';

type Named = Pick<LoadedSourceFile, 'fileName' | 'layer'>;

async function loadDrawing(names: Named, text: string): Promise<Loading> {
  const { features, warnings, layers } = await finishInSlices(normalizeSvgMap(text));
  // Without a source nothing is kept, so an earlier drawing of the same name stays loaded.
  if (features.length === 0) return { warnings: [`: no importable geography found — ${warnings[0] ?? 'skipped'}`] };
  return {
    source: { file: { ...names, kind: 'svg', svgLayers: layers }, content: text },
    warnings: firstWarnings(warnings).map((warning) => `: ${warning}`),
  };
}

function loadLayer(names: Named, text: string): Loading {
  try {
    const content: unknown = JSON.parse(text);
    // All three members must be there: a layer that merely has an `info` member still passes.
    if (['pack', 'grid', 'info'].every((member) => member in asRecord(content))) return { warnings: [FULL_SAVE] };
    return { source: { file: { ...names, kind: 'geojson' }, content }, warnings: [] };
  } catch (failure) {
    return { warnings: [`: not valid JSON — skipped (${messageOf(failure)})`] };
  }
}

async function loadFile(path: string): Promise<Loading> {
  let text: string;
  try {
    // The decoder drops a byte-order mark.
    text = withoutPiles(new TextDecoder().decode(await readFile(path)));
  } catch (failure) {
    return { warnings: [`: could not read — skipped (${messageOf(failure)})`] };
  }
  // Only the last ending is cut off: `World.rivers.geojson` gives the layer `World.rivers`.
  const names = { fileName: basename(path), layer: parse(path).name };
  // Whatever is neither CSV nor SVG is tried as JSON, whatever its ending.
  if (/\.csv$/i.test(path)) return { source: { file: { ...names, kind: 'burgs-csv' }, content: text }, warnings: [] };
  return /\.svg$/i.test(path) ? loadDrawing(names, text) : loadLayer(names, text);
}

/** Of the files that are called the same here, only the last is kept. */
const titleOf = ({ kind, layer }: LoadedSourceFile): string =>
  kind === 'burgs-csv' ? 'burgs CSV' : `"${layer}" ${kind === 'svg' ? 'SVG' : 'layer'}`;

/** Answers a warning when it takes another's place. */
function keep(source: Source): string[] {
  const { sources = [], excludedLayers = [] } = terrainSession ?? {};
  const title = titleOf(source.file);
  // A replaced source moves to the end: with Rivers and Routes loaded, loading Rivers again gives
  // Routes, Rivers.
  const otherSources = sources.filter(({ file }) => titleOf(file) !== title);
  terrainSession = { sources: [...otherSources, source], excludedLayers };
  return otherSources.length < sources.length ? [` replaces the previously loaded ${title}`] : [];
}

/**
 * Answers with every file of the session, not just those of these paths. Files go one after
 * another, so of two with the same title the later path wins.
 */
export async function loadSources(paths: readonly string[]): Promise<LoadedSources> {
  const lines: string[] = [];
  for (const path of paths) {
    const { source, warnings } = await loadFile(path);
    for (const warning of [...(source ? keep(source) : []), ...warnings]) lines.push(`"${basename(path)}"${warning}`);
  }
  return { files: terrainSession?.sources.map(({ file }) => file) ?? [], warnings: lines };
}

export function clearSources(): void {
  // The excluded layers go too, so the next load starts with none.
  terrainSession = null;
}

export function setExcludedLayers(layers: unknown): void {
  // Without a session the choice is dropped, not remembered for a later load.
  if (terrainSession) terrainSession.excludedLayers = asList(layers).filter((layer) => typeof layer === 'string');
}

/** Files that were all refused are nothing loaded: committing them would only wipe the frame's earlier import. */
export function loadedSources(): { layers: GeoJsonLayerInput[]; options: ImportOptions } {
  if (!terrainSession) throw new Error('No import sources loaded — use "Load map sources…" first.');
  const { sources, excludedLayers } = terrainSession;
  // All CSV files share one title, so there is at most one, and `burgsCsv` is undefined when there
  // is none.
  const ofKind = (kind: LoadedSourceFile['kind']) => sources.filter(({ file }) => file.kind === kind);
  return {
    layers: ofKind('geojson').map(({ file, content }) => ({ layer: file.layer, collection: content })),
    options: {
      burgsCsv: ofKind('burgs-csv').map(({ content }) => String(content))[0],
      svgSources: ofKind('svg').map(({ file, content }) => ({ sourceKey: file.layer, text: String(content) })),
      excludeLayers: excludedLayers,
    },
  };
}
