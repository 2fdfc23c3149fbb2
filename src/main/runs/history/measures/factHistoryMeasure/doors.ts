/*
 * Yields the application's ways to write facts as doors, each tried on a subject picked from the
 * series itself. The generators are lazy: a door is built when the caller asks for it, so its
 * queries see what the earlier doors wrote. The caller must therefore run each door to its end
 * before it asks for the next. Some doors depend on this directly, as an undo needs the id that
 * the act before it stored in a shared variable. The doors really write, so they belong on a copy
 * of the series.
 */
import { getRawDatabase } from '../../../../db/database';
import { identifier } from '../../../../db/identifier';
import {
  ratifyFactsByIds,
  setFactCanonical,
  setFactRatified,
  setFactsCanonicalByIds,
} from '../../../../db/queries/facts/bibleFacts';
import { renameStoryArc } from '../../../../db/queries/identity/storyArcRename';
import { mintOnTimeline } from '../../../../services/audits/convergenceMint';
import { recordAuthoredWrite } from '../../../../services/facts/authoredWrites';
import type { GraphClient } from '../../../../services/graph/GraphClient';
import { notedWrite } from '../../../../services/history/notedWrites';
import { rollbackMerges } from '../../../../services/identity/identityMerge/rollback';
import { mergeSubjectInApp } from '../../../../services/identity/mergeSubject';
import { acceptProposedFactRows } from '../../../../services/ingestion/inference/factAcceptance';
import { saveCanvasTie } from '../../../../services/records/characters/canvasTies';
import { saveCharacterEdits } from '../../../../services/records/characters/characterEdits';
import { rebuildGraphReplacingAll } from '../../../../services/series/GraphRebuilder';
import { selectRows, specimenOf, type Transcript } from '../../../kit/realSeries';
import { SKILL_REF, TIE_REF } from '../orphans';
import { countFactsOf } from '../recordTables';
import { busiestScene, undoAndRebuild } from '../timelineDoors';
import { type Door, doorOn, readTally } from './door';

const EDITED_VALUE = 'measure 94-05 value';
/**
 * Upper limit for a bulk door; with fewer matching facts it takes those there are.
 */
const BULK = 10;

interface PickedFact {
  id: string;
  kind: string;
  ref: string;
  field: string;
}

/**
 * With no match the list is empty and `[0]` gives `undefined`, which `doorOn` reports as a missing
 * subject. There is no ORDER BY, so which of several matching facts comes first is left to SQLite.
 */
const factsWhere = (condition: string, limit = 1): PickedFact[] =>
  selectRows(
    `SELECT id, subject_kind AS kind, subject_ref AS ref, field FROM bible_facts WHERE ${condition} LIMIT ${limit}`,
  );

const describeFact = ({ kind, ref, field }: PickedFact): string => `${kind} "${ref}" · ${field}`;

const columnsAsJson = (id: string, columns: string): string =>
  JSON.stringify(selectRows(`SELECT ${columns} FROM bible_facts WHERE id = ?`, id)[0]);

/**
 * The cut can fall in the middle of a value, so the result is for reading and not for parsing.
 */
const cutJson = (value: unknown, length: number): string => JSON.stringify(value).slice(0, length);

/** The first row that has a fact under the reference, else the first row. */
function firstPreferringFacts<Row>(select: string, kind: string, ref: string): Row | undefined {
  // `ref` is an SQL expression over the columns of the outer table, so it is pasted in, while
  // `kind` is a plain value and is bound to the placeholder.
  const hasFact = `${ref} IN (SELECT subject_ref FROM bible_facts WHERE subject_kind = ?)`;
  // The second query runs only when the first finds nothing. A table whose rows have no facts thus
  // still gives the door something to act on, and `undefined` means that the table is empty.
  return selectRows<Row>(`${select} WHERE ${hasFact} LIMIT 1`, kind)[0] ?? selectRows<Row>(`${select} LIMIT 1`)[0];
}

function editValue({ ref, field }: PickedFact): string {
  // Facts name a field in camel case and the table in snake case: `eyeColor` becomes `eye_color`.
  // A column name cannot be bound as a parameter, so it goes through `identifier` before it enters
  // the SQL.
  const column = identifier(field.replace(/[A-Z]/g, (capital) => `_${capital.toLowerCase()}`));
  // The old value has to be read before the UPDATE, because `recordAuthoredWrite` is given both
  // the old and the new one and the row no longer holds the old one afterwards.
  const [row] = selectRows<{ was: unknown }>(`SELECT ${column} AS was FROM character_profiles WHERE name = ?`, ref);
  getRawDatabase().prepare(`UPDATE character_profiles SET ${column} = ? WHERE name = ?`).run(EDITED_VALUE, ref);
  const result = recordAuthoredWrite('character', ref, { [field]: row?.was }, { [field]: EDITED_VALUE }, 'human');
  return `was ${specimenOf(String(row?.was), 60)} · ${JSON.stringify(result)}`;
}

function ratifyThrice({ id }: PickedFact): string {
  // The time of the first act is kept here because the row is read only after the third, and the
  // report sets the two side by side.
  const firstAt = setFactRatified(id, true, 'human')?.ratifiedAt;
  setFactRatified(id, false, 'human');
  setFactRatified(id, true, 'human');
  const now = columnsAsJson(id, 'ratified, ratified_by, ratified_at');
  return `first ratify at ${firstAt}; the row now: ${now} (the first two acts are not on it)`;
}

function toggleCanon({ id }: PickedFact): string {
  // The fact was picked as canon, so switching it off and on again leaves the flag as it was; what
  // is worth reading are the setter and the time.
  setFactCanonical(id, false, 'human');
  setFactCanonical(id, true, 'human');
  return `the row now: ${columnsAsJson(id, 'in_canon, canon_set_by, canon_set_at')}`;
}

function bulkDoor(site: string, condition: string, write: (ids: string[]) => { changed: string[] }): Door {
  // The ids are fixed when the door is built, so `input` and `act` speak of the same facts. With
  // no match the door still runs, on an empty list.
  const ids = factsWhere(condition, BULK).map(({ id }) => id);
  return { site, input: `${ids.length} facts`, act: () => `changed ${write(ids).changed.length}` };
}

function* factDoors(graph: GraphClient): Generator<Door> {
  yield doorOn(
    "Writer's Room › edit a value (recordAuthoredWrite, 27-10)",
    factsWhere(
      "subject_kind = 'character' AND field <> 'name' AND subject_ref IN (SELECT name FROM character_profiles)",
    )[0],
    'no character fact',
    describeFact,
    editValue,
  );
  yield doorOn(
    'Ratification › ratify, un-ratify, ratify (setFactRatified ×3)',
    factsWhere("NOT ratified AND origin <> 'authored'")[0],
    'none unratified',
    describeFact,
    ratifyThrice,
  );
  // The single ratify above ends with its fact ratified, so that fact no longer meets this
  // condition and the two doors work on different facts.
  yield bulkDoor('Ratification › bulk ratify (ratifyFactsByIds)', 'NOT ratified', (ids) =>
    ratifyFactsByIds(ids, true, 'human'),
  );
  yield doorOn(
    'provenance panel › not canon, then canon (setFactCanonical ×2)',
    factsWhere('in_canon')[0],
    'none',
    ({ id }) => id,
    toggleCanon,
  );
  // This has to come before Accept, which looks for a character fact outside canon. The ten facts
  // may be of any kind, so a character fact among them is likely but not certain.
  yield bulkDoor('Ratification › bulk not canon (setFactsCanonicalByIds)', 'in_canon', (ids) =>
    setFactsCanonicalByIds(ids, false, 'human'),
  );
  yield doorOn(
    'Ratification › Accept (acceptProposedFact)',
    factsWhere("subject_kind = 'character' AND NOT in_canon")[0],
    'no non-canon character fact (the bulk step above made some)',
    describeFact,
    async ({ id }) => cutJson(await notedWrite('accept', () => acceptProposedFactRows(graph, id)), 200),
  );
}

function* removalDoors(graph: GraphClient): Generator<Door> {
  yield doorOn(
    'Character editor › remove a skill (removeCharacterSkill)',
    firstPreferringFacts<{ name: string; skill: string }>(
      'SELECT char_ref AS name, skill_name AS skill FROM character_skills',
      'skill',
      SKILL_REF,
    ),
    'no skill',
    ({ name, skill }) => `"${name}" · ${skill}`,
    ({ name, skill }) => saveCharacterEdits(graph, name, {}, { removeSkills: [skill] }, 'yours').then(() => 'ok'),
  );
  // `from` and `to` are SQL keywords, hence the quotes around the aliases. Like the skill door,
  // this one prefers a row with a fact, since removing a tie without one would show nothing about
  // facts.
  yield doorOn(
    'Graph view › remove a tie (saveCanvasTie remove)',
    firstPreferringFacts<{ from: string; to: string; type: string }>(
      'SELECT from_ref AS "from", to_ref AS "to", rel_type AS type FROM character_relationships',
      'relationship',
      TIE_REF,
    ),
    'no tie',
    ({ from, to, type }) => `"${from}" → "${to}" (${type})`,
    ({ from, to, type }) => saveCanvasTie(graph, 'remove', from, to, type).then(() => 'ok'),
  );
}

function* mintDoors(graph: GraphClient): Generator<Door> {
  // Carries the id from one door to the next. The generator rests at the first `yield` while that
  // door runs and fills this in; `doorOn` reads it only on resuming. Were the doors collected into
  // an array first, it would still be undefined and the undo would answer 'not run'.
  let mintId: string | undefined;
  yield doorOn(
    'Timeline › mint a meeting (mintConvergence)',
    busiestScene(),
    'no scene',
    ({ title }) => `"${title}"`,
    async ({ id }) => {
      const mint = await mintOnTimeline(graph, id, {});
      mintId = mint.mintId;
      return `minted ${mint.minted.length}`;
    },
  );
  yield doorOn(
    'Timeline › Undo the mint (undoMint)',
    mintId,
    'mint null',
    (id) => `mint ${id}`,
    async (id) => `facts removed ${(await undoAndRebuild(graph, id)).factsRemoved}`,
  );
}

/** The two characters with the fewest facts, of those that have any and are no version of another. */
const pickMergePair = (): string[] =>
  selectRows<{ name: string }>(
    `SELECT subject_ref AS name FROM bible_facts
     WHERE subject_ref IN (SELECT name FROM character_profiles)
       AND subject_ref NOT IN (SELECT ref_a FROM entity_variants UNION SELECT ref_b FROM entity_variants)
     GROUP BY subject_ref HAVING sum(subject_kind = 'character') > 0 ORDER BY count(*), subject_ref LIMIT 2`,
  ).map(({ name }) => name);

function* mergeDoors(graph: GraphClient, say: Transcript['say']): Generator<Door> {
  // The query sorts by number of facts, so the smaller character goes into the larger: with 3, 5
  // and 9 facts, the one with 3 is merged into the one with 5.
  const [from, into] = pickMergePair();
  // A short result leaves one or both names undefined. Returning ends just this generator, and
  // `doorsInTurn` goes on to the arc door.
  if (from === undefined || into === undefined) {
    say('\n── merge: fewer than two unlinked characters with facts, not run');
    return;
  }
  // A function and not a value, because the counts are wanted anew before the merge, after it and
  // after the undo.
  const factCounts = () => [from, into].map((name) => `"${name}" ${countFactsOf('character', name)}`).join(', ');
  say(`\n   (facts before the merge: ${factCounts()})`);
  let runId: string | undefined;
  yield {
    site: 'Identity › merge a character into another (mergeSubjectInApp)',
    input: `"${from}" → "${into}"`,
    async act() {
      const { merged } = await notedWrite('merge', () => mergeSubjectInApp('character', from, into));
      // Stored before the graph rebuild, so that a rebuild that throws still leaves the undo door
      // a run to roll back.
      runId = merged.runId;
      if (merged.graphRebuildRequired) await rebuildGraphReplacingAll(graph);
      return `run ${runId} · ${cutJson(merged.merge, 220)} · facts now ${factCounts()}`;
    },
  };
  yield doorOn(
    'Identity › undo the merge (rollbackMerges)',
    runId,
    'run null',
    (id) => `run ${id}`,
    async (id) => {
      const undone = await notedWrite('undo', () => rollbackMerges(id));
      await rebuildGraphReplacingAll(graph);
      return `${cutJson(undone, 200)} · facts now ${factCounts()}`;
    },
  );
}

function renameArc({ name }: { name: string }): string {
  // Both counts must be taken before the rename: afterwards the facts are expected under the new
  // name, and the entries would include any that the rename wrote.
  const [facts, { entries }] = [countFactsOf('story_arc', name), readTally()];
  const renamed = `${name} (measure 94-05)`;
  renameStoryArc(name, renamed);
  // The rename counts as silent when `fact_history` has as many rows after it as before, for
  // example 12 and 12; 13 would leave the word out.
  const silently = readTally().entries === entries ? ' silently' : '';
  return `${facts} facts moved to the new name${silently}: ${countFactsOf('story_arc', renamed)}`;
}

/** One at a time: each door picks its input from what the doors before it have left. */
export function* doorsInTurn(graph: GraphClient, say: Transcript['say']): Generator<Door> {
  // `yield*` finishes one group before it starts the next, so the merge pair is picked from the
  // facts that the edits, removals and mint have left.
  yield* factDoors(graph);
  yield* removalDoors(graph);
  yield* mintDoors(graph);
  yield* mergeDoors(graph, say);
  yield doorOn(
    'Arcs › rename (renameStoryArc)',
    firstPreferringFacts<{ name: string }>('SELECT name FROM story_arcs', 'story_arc', 'name'),
    'no arc',
    ({ name }) => `"${name}"`,
    renameArc,
  );
}
