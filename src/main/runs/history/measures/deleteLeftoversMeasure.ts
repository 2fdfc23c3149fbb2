/*
 * Deletes one record of each kind from a copy of a series and reports what still refers to it,
 * then makes an empty record of the same name to see what that one picks up. The record chosen is
 * the one named most often in the other tables, so that leftovers have the best chance to show.
 * Names are searched for in the text columns of the database, and for characters the graph is
 * rebuilt as well. The kinds run in turn on the same copy, so a later kind is measured after the
 * earlier ones have been deleted and made again.
 */
import { join } from 'node:path';
import { asList } from '../../../../shared/common/unknownValues';
import { getRawDatabase } from '../../../db/database';
import { savedRowOf } from '../../../db/queries/history/savedForms';
import { listTables } from '../../../db/upgrade/probes';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { deletedWrite, savedWrite } from '../../../services/history/savedWrites';
import { createStoryArcRows, deleteStoryArcRows } from '../../../services/records/arcGraph';
import { createCharacterRows, deleteCharacterRows } from '../../../services/records/characters/characters';
import { deleteDraftRows, saveDraftRows } from '../../../services/records/draftGraph';
import { createByHand, createNew } from '../../../services/records/handMadeRecords';
import { createLocationRows, deleteLocationRows } from '../../../services/records/locationGraph';
import { createPropRows, deletePropRows } from '../../../services/records/propGraph';
import {
  deleteReferenceRows,
  deleteRoleRows,
  writeReferenceRows,
  writeRoleRows,
} from '../../../services/records/roleRefGraph';
import { rebuildGraphReplacingAll } from '../../../services/series/GraphRebuilder';
import {
  AUTHORS_SERIES,
  columnLabel,
  type LiveSeries,
  measureEachSeries,
  pieces,
  type TextColumn,
  type Transcript,
  textColumnsOf,
  textsIn,
  withCopyAt,
  withFilledGraph,
  withWorkFolder,
} from '../../kit/realSeries';
import { countSavesOf, listNames, type MeasuredKind, RECORD_TABLES } from './recordTables';

/** What still names a record after it is deleted, and what a new record of that name inherits. */

interface Kind {
  kind: MeasuredKind;
  remove(graph: GraphClient, ref: string): void;
  makeEmpty(graph: GraphClient, ref: string): Promise<unknown>;
}

/**
 * What a draft needs besides its filename, which is added when it is made. The filename is the
 * name a draft is known by here.
 */
const EMPTY_DRAFT = { chapterNumber: 0, version: 1, stage: '', content: '', createdAt: '' };

/** As the author's editors do it: the History of a name and what hangs on it are their work. */
const KINDS: Kind[] = [
  {
    kind: 'character',
    remove: deleteCharacterRows,
    makeEmpty: (graph, name) => createByHand('character', name, () => createCharacterRows(graph, { name })),
  },
  {
    kind: 'location',
    remove: deleteLocationRows,
    makeEmpty: (graph, name) => createByHand('location', name, () => createLocationRows(graph, { name })),
  },
  {
    kind: 'prop',
    remove: deletePropRows,
    makeEmpty: (graph, name) => createByHand('prop', name, () => createPropRows(graph, { name })),
  },
  {
    kind: 'story_arc',
    remove: deleteStoryArcRows,
    makeEmpty: (graph, name) => createByHand('story_arc', name, () => createStoryArcRows(graph, { name })),
  },
  {
    kind: 'draft',
    remove: deleteDraftRows,
    makeEmpty: (graph, filename) =>
      savedWrite('draft', filename, () => saveDraftRows(graph, { ...EMPTY_DRAFT, filename })),
  },
  {
    kind: 'role',
    remove: deleteRoleRows,
    makeEmpty: (graph, name) => createNew('role', name, () => writeRoleRows(graph, name, '')),
  },
  {
    kind: 'reference',
    remove: deleteReferenceRows,
    makeEmpty: (graph, name) => createNew('reference', name, () => writeReferenceRows(graph, name, '')),
  },
];

/** History is counted apart, and the search tables only repeat the others. */
const LEFT_OUT = /^record_saves$|^search_index|_(fts|data|idx|docsize|config|content)$/;

/**
 * The record's own table is left out, because a row there would count as a mention of itself.
 * Among the rest, only columns whose type contains TEXT are searched.
 */
function textColumnsBeside(ownTable: string): TextColumn[] {
  const raw = getRawDatabase();
  return listTables(raw)
    .filter((table) => table !== ownTable && !LEFT_OUT.test(table))
    .flatMap((table) => textColumnsOf(raw, table, /TEXT/i));
}

/** The record that the other tables name most often. */
function busiest(kind: MeasuredKind, others: TextColumn[]): { ref: string; hits: number } | undefined {
  const raw = getRawDatabase();
  const refs = listNames(kind);
  const records = new Map(refs.map((ref) => [ref, { ref, hits: 0 }]));
  // With no records of this kind there is nothing to match, so the other tables are not read at
  // all.
  for (const other of refs.length > 0 ? others : []) {
    for (const piece of textsIn(raw, other).flatMap(pieces)) {
      // A piece must equal a name exactly; a name inside a longer piece is not counted. Every
      // matching piece adds one, so a text that yields the same name twice adds 2 here.
      const named = records.get(piece);
      if (named) named.hits += 1;
    }
  }
  // Equal counts keep the order of listNames, because sorting is stable. A kind whose records are
  // named nowhere still gives its first record with 0 hits, and undefined means the kind has no
  // records.
  return [...records.values()].sort((one, other) => other.hits - one.hits)[0];
}

/** How many rows hold the name, for each column in which any does. */
function whereHeld(ref: string, columns: TextColumn[]): Record<string, number> {
  // JSON writes a quotation mark or a backslash in its own way, so such a name is not found by its letters.
  const letters = JSON.stringify(ref) === `"${ref}"` ? ref : '';
  return Object.fromEntries(
    columns.flatMap((column) => {
      const texts = textsIn(getRawDatabase(), column, letters);
      // The texts found are checked exactly here, as a whole value or as one of the pieces. Each
      // text counts once however often it holds the name, so these numbers can be lower than the
      // hits from busiest.
      const { length } = texts.filter((text) => text === ref || pieces(text).includes(ref));
      return length > 0 ? [[columnLabel(column), length]] : [];
    }),
  );
}

/**
 * Missing rows are read through optional access, so the sizes can be asked for even when
 * savedRowOf finds nothing. Kinds other than the three handled here give an empty object.
 */
function listSizesOf(kind: MeasuredKind, ref: string): Record<string, number> {
  const row = savedRowOf(kind, ref);
  const pictures = asList(row?.images).length;
  if (kind === 'character') {
    return { skills: asList(row?.skills).length, ties: asList(row?.relationships).length, pictures };
  }
  return kind === 'location' || kind === 'prop' ? { pictures } : {};
}

function heldLines(before: Record<string, number>, after: Record<string, number>): string[] {
  // A column present on one side alone prints as 0 on the other: a label counted 3 before and
  // absent after reads 3 → 0.
  const cell = (count = 0) => String(count).padStart(5);
  const labels = Object.keys({ ...before, ...after }).sort();
  if (labels.length === 0) return ['   (named nowhere else)'];
  return labels.map((label) => `   ${label.padEnd(48)} ${cell(before[label])} → ${cell(after[label])}`);
}

async function countEdgesAfterRebuild(graph: GraphClient, name: string, say: Transcript['say']): Promise<number> {
  // Rebuilding first means the counts reflect what SQLite still holds, not what the delete
  // happened to leave in the running graph.
  await rebuildGraphReplacingAll(graph);
  // If the query gives no row, Number turns undefined into NaN, so a failed count shows up as NaN
  // and not as a plausible 0.
  const count = async (pattern: string) =>
    Number((await graph.query(`MATCH ${pattern} WHERE c.name = $name RETURN count(*) AS n`, { name }))[0]?.n);
  // The second pattern has no direction, so edges into and out of the character both count. Just
  // the edge count is returned; the node count goes to the transcript.
  const [nodes, edges] = [await count('(c:Character)'), await count('(c:Character)-[]-()')];
  say(`   graph rebuilt from SQLite (as at boot): node ${nodes} · edges ${edges}`);
  return edges;
}

async function measureKind(graph: GraphClient, { kind, remove, makeEmpty }: Kind, say: Transcript['say']) {
  const others = textColumnsBeside(RECORD_TABLES[kind].table);
  const picked = busiest(kind, others);
  if (!picked) {
    say(`\n── ${kind}: none in this series`);
    return { none: true };
  }
  const { ref, hits } = picked;
  const countSaves = () => countSavesOf(kind, ref);
  // Everything about the record is read before the delete, since its own lists come from the row
  // that is about to go.
  const [lists, histBefore, heldBefore] = [listSizesOf(kind, ref), countSaves(), whereHeld(ref, others)];
  say(
    `\n── ${kind}: "${ref}" — named ${hits}× in other tables (the most in this kind) · its own lists ${JSON.stringify(lists)}`,
  );

  // The removal goes through deletedWrite so that the History count below includes whatever that
  // wrapper writes.
  await deletedWrite(kind, ref, () => remove(graph, ref));
  const [gone, histAfter, heldAfter] = [savedRowOf(kind, ref) === null, countSaves(), whereHeld(ref, others)];
  say(`   deleted: row gone ${gone ? 'YES' : 'NO'} · History rows ${histBefore} → ${histAfter}`);
  for (const line of heldLines(heldBefore, heldAfter)) say(line);
  // Has to come before the record is made again; otherwise the rebuilt graph would hold the new
  // character of that name and the leftovers couldn't be told apart. Other kinds report null.
  const edgesAfterRebuild = kind === 'character' ? await countEdgesAfterRebuild(graph, ref, say) : null;

  await makeEmpty(graph, ref);
  // The new record was given a name and no lists, so any size above 0 comes from rows that were
  // still tied to the name. A character that lost 4 skills but shows skills 4 here has inherited
  // them.
  const inherited = listSizesOf(kind, ref);
  say(
    `   made again, EMPTY, under the same name: it arrives holding ${JSON.stringify(inherited)} · History rows ${countSaves()}`,
  );
  return { ref, hits, lists, histBefore, histAfter, gone, heldBefore, heldAfter, edgesAfterRebuild, inherited };
}

function measureSeries({ slug, dbPath }: LiveSeries, say: Transcript['say']): Promise<object> {
  say(`\n═══ ${slug} (a copy) ═══`);
  async function measureKinds(graph: GraphClient) {
    const results: Record<string, object> = {};
    // Awaited one by one, because the kinds share a single database and graph and each one deletes
    // and creates in them.
    for (const kind of KINDS) results[kind.kind] = await measureKind(graph, kind, say);
    return results;
  }
  // The live database is just the source of the copy; the deletions happen in the copy inside the
  // work folder.
  return withWorkFolder('delete-measure-', (folder) =>
    withCopyAt(dbPath, join(folder, slug, 'taleweft.db'), () => withFilledGraph(measureKinds)),
  );
}

export function runDeleteLeftoversMeasure(): Promise<0 | 1> {
  const asked = process.env.KELMO_DELETE_MEASURE_SERIES;
  return measureEachSeries({
    title: 'DELETE LEFTOVERS',
    plan: '94-01',
    fileName: 'delete-measure',
    measure: measureSeries,
    slugs: asked || `${AUTHORS_SERIES.main},${AUTHORS_SERIES.second}`,
    tag: asked || 'all',
  });
}
