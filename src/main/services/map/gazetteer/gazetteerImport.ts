/*
 * Takes a list of places from a file on disk into the registry, together with the credit it is
 * published under. The id and the licence are judged before the file is opened; then the text is
 * parsed, and the rows are checked for an empty result and repeated ids. A step that fails comes
 * back as a sentence for the user and ends the import there. Only a list that passes every step
 * reaches the single transaction that writes.
 */
import { readFile } from 'node:fs/promises';
import { messageOf } from '../../../../shared/common/unknownValues';
import { withoutPiles } from '../../../../shared/common/withoutPiles';
import { APPROVED_GAZETTEER_LICENCES, SHARE_ALIKE_GAZETTEER_LICENCES } from '../../../../shared/map/places/gazetteer';
import { SUPPORT_TO } from '../../../../shared/support/makerAddresses';
import type { GazetteerImportOutcome, GazetteerImportRequest } from '../../../../shared/types/map/gazetteer';
import { getAttributedSource, upsertAttributedSource } from '../../../db/queries/map/attributedSources';
import { replaceGazetteerEntries } from '../../../db/queries/map/gazetteer';
import { inRegistryTransaction } from '../../../db/registry';
import { type PlaceList, parseCsv, parseGeoJson } from './placeLists';

/**
 * Null lets the id through, whether it is new or belongs to an earlier import.
 */
function idRefusal(id: string): string | null {
  const source = getAttributedSource(id);
  if (source?.origin !== 'bundled') return null;
  return `"${id}" is the id of a list that ships with Taleweft (${source.title}) and cannot be replaced by an import. Choose a different id.`;
}

function licenceRefusal(spdx: string): string | null {
  if (spdx === '') {
    return 'No licence was declared. A list with no stated licence cannot be credited, and Taleweft will not carry data it cannot credit. Add the licence the list was published under and try again.';
  }
  // Asked before the approved list, so a licence named in both would still be refused. Both lists
  // are searched for the exact spelling, capitals included.
  if (SHARE_ALIKE_GAZETTEER_LICENCES.includes(spdx)) {
    return `"${spdx}" is a SHARE-ALIKE licence. It can place obligations on work produced with it, which is a question Orvane has to answer before this data ships inside the application. Two ways forward: use a list published under a permissive licence (CC0, PDDL, ODC-By or CC-BY), or write to ${SUPPORT_TO} and ask for this licence to be reviewed.`;
  }
  if (APPROVED_GAZETTEER_LICENCES.includes(spdx)) return null;
  return `"${spdx}" is not one of the licences Taleweft has approved (${APPROVED_GAZETTEER_LICENCES.join(', ')}). If the list is published under one of those, correct the licence and try again; otherwise write to ${SUPPORT_TO} and ask for it to be reviewed.`;
}

/**
 * Two separate attempts, so that a file that can't be opened and one that can't be parsed get
 * different explanations. Both come back as a problem, not as an exception.
 */
async function readList(path: string): Promise<PlaceList | { problem: string }> {
  let text: string;
  try {
    // The decoder drops the byte-order mark of a file made on Windows.
    text = withoutPiles(new TextDecoder().decode(await readFile(path)));
  } catch (failure) {
    return { problem: `Could not read that file: ${messageOf(failure)}` };
  }
  try {
    // The ending alone decides: Towns.CSV is parsed as CSV, while towns.txt goes to the GeoJSON
    // parser whatever it holds.
    return /\.csv$/i.test(path) ? parseCsv(text) : parseGeoJson(text);
  } catch (failure) {
    return {
      problem: `That file could not be read as a place list (${messageOf(failure)}). Taleweft reads a GeoJSON FeatureCollection of Points, or a CSV whose header names at least name, lat and lon.`,
    };
  }
}

function whyUnusable({ entries, skipped }: PlaceList): string | null {
  if (entries.length === 0) return `No usable rows were found (${skipped} skipped). Nothing was imported.`;
  const ids = new Set<string>();
  // The ids made up for rows without one count too: if the first row says row:3 and the third has
  // no id, the two clash.
  for (const { extId } of entries) {
    if (ids.has(extId)) return `More than one row has the id "${extId}". Nothing was imported.`;
    ids.add(extId);
  }
  return null;
}

/** Adds a list, or replaces the imported one of that id. Whatever doesn't end as "imported" has written nothing. */
export async function importGazetteerList(request: GazetteerImportRequest): Promise<GazetteerImportOutcome> {
  const [id, licenceSpdx] = [request.id.trim(), request.licenceSpdx.trim()];
  const failure = { outcome: 'failed', sourceId: request.id, entries: 0, skipped: 0 } as const;
  if (id === '')
    return { ...failure, reason: 'This list needs a short id so its credit can be attached to its entries.' };
  // The licence is looked at only when the id has passed, so at most one refusal is shown.
  const refusal = idRefusal(id) ?? licenceRefusal(licenceSpdx);
  if (refusal) return { ...failure, outcome: 'refused', reason: refusal };

  const list = await readList(request.filePath);
  if ('problem' in list) return { ...failure, reason: list.problem };
  const reason = whyUnusable(list);
  if (reason) return { ...failure, sourceId: id, skipped: list.skipped, reason };

  const title = request.title.trim() || id;
  const { written: entryCount } = inRegistryTransaction(() => {
    // The request is spread first, so that the trimmed id and licence and the filled-in title win
    // over what was typed.
    upsertAttributedSource({ ...request, id, title, licenceSpdx, role: 'gazetteer', origin: 'imported' });
    return replaceGazetteerEntries(id, list.entries);
  });
  return { outcome: 'imported', sourceId: id, entries: entryCount, skipped: list.skipped };
}
