/*
 * Checks that relationship types live as rows in a table, by following ties and their types
 * through SQLite, a first graph, a rebuilt second graph and a reopened database. The checks form
 * one story: a type is refused, added, used and removed again, while the tie that uses it stays
 * behind for the rebuild and the reopening. The number of rows and the registered types therefore
 * carry over from step to step, and moving a check changes what the next ones find.
 */
import { vocabToken } from '../../../shared/records/kinship';
import type { CharacterTie } from '../../../shared/types/records/character';
import { getRawDatabase, switchDatabase } from '../../db/database';
import { listFactsForSubject } from '../../db/queries/facts/bibleFacts';
import { upsertCharacterProfile } from '../../db/queries/records/characters/characterProfiles';
import {
  countCharacterRelationships,
  listCharacterRelationships,
} from '../../db/queries/records/characters/characterRelationships';
import {
  addRelationshipType,
  listRelationshipTypes,
  relationshipTypeExists,
  removeRelationshipType,
} from '../../db/queries/records/vocabularies';
import { relationshipSubjectRef } from '../../services/facts/authoredWrites';
import type { GraphClient } from '../../services/graph/GraphClient';
import {
  addCharacterRelationship,
  getCharacterRelationships,
  removeCharacterRelationship,
} from '../../services/records/characters/characterGraph';
import { rebuildGraphFromSqlite } from '../../services/series/GraphRebuilder';
import { CLOSINGS } from '../kit/closings';
import { withGraph } from '../kit/graph';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { withSeriesFile } from '../kit/series';

/** The types of ties are rows that an author adds to, in the series and in the graph alike. */

const ALDRIC = 'Aldric Varnes';
const WATSON = 'Dr. John H. Watson';
const MYCROFT = 'Mycroft Varnes';
/**
 * Contains the brackets and arrow of a graph pattern. Pasted unescaped into a query as a type, it
 * would change the query's structure.
 */
const QUERY_SHAPED = 'Weird]->(x)-[:KNOWS';

/**
 * Kept in alphabetical order, because checkSeeds sorts the types before joining them. A new
 * built-in type has to be put in its sorted place here.
 */
const SEEDED =
  'ALLY_OF, BETROTHED_TO, CHILD_OF, CLIENT_OF, COLLEAGUE_OF, EMPLOYS, ENEMY_OF, FRIEND_OF, KNOWS, LOVES, MENTOR_OF, ' +
  'OTHER, PARENT_OF, RELATIVE_OF, RIVAL_OF, SERVES, SIBLING_OF, SPOUSE_OF, STUDENT_OF, SUSPECTS, WORKS_FOR';

/**
 * The same write is made twice, once before the type is registered and once after, so the
 * difference in outcome can be put down to the registration.
 */
const tieBrothers = (graph: GraphClient): Promise<void> =>
  addCharacterRelationship(graph, ALDRIC, MYCROFT, 'BONDMATE', 'human', { relation: 'brother' });

/**
 * Reads the ties of one person from the graph and keeps those that match every given property. The
 * result is a list, so callers can tell a missing tie from a doubled one.
 */
const tiesTo = async (graph: GraphClient, name: string, which: Partial<CharacterTie>): Promise<CharacterTie[]> =>
  (await getCharacterRelationships(graph, name)).filter((tie) =>
    Object.entries(which).every(([key, value]) => tie[key as keyof CharacterTie] === value),
  );

/**
 * Has to run before any type is added, since it compares the complete vocabulary and expects each
 * entry to be built in.
 */
function checkSeeds({ ok }: Recorder): void {
  const types = listRelationshipTypes();
  const tokens = types
    .map(({ type }) => type)
    .sort()
    .join(', ');
  ok('1. the built-ins + OTHER are seeded', tokens === SEEDED, tokens);
  const [retired, successor] = ['FAMILY_OF', 'RELATIVE_OF'].map(relationshipTypeExists);
  ok(
    '1a. ★ 20-05 — the RETIRED type is gone from the vocabulary, and its successor is present',
    !retired && successor === true,
    `FAMILY_OF=${retired} RELATIVE_OF=${successor}`,
  );
  ok(
    '1b. built-ins are flagged as such',
    types.every((type) => type.builtin),
    `${types.length} rows`,
  );
  ok('1c. OTHER exists — the bucket for a tie the author cannot yet name', relationshipTypeExists('OTHER'));
  // Collects the absent types instead of stopping at the first, so a failure names them all.
  const missing = ['KNOWS', 'RELATIVE_OF', 'FRIEND_OF', 'ENEMY_OF'].filter((type) => !relationshipTypeExists(type));
  ok(
    '1d. every type the retired ScreenwritersImporter emitted (still on old graphs) is registered by seeding',
    missing.length === 0,
    missing.join(', ') || 'all present',
  );
}

async function checkTwoTies(graph: GraphClient, { ok }: Recorder): Promise<void> {
  // Two ties between the same pair in the same direction, differing in type and in relation text.
  // If edges were matched by their two ends alone, the second write would land on the first edge.
  await addCharacterRelationship(graph, ALDRIC, WATSON, 'FRIEND_OF', 'human', { relation: 'friend and chronicler' });
  await addCharacterRelationship(graph, ALDRIC, WATSON, 'KNOWS', 'human', { relation: 'professional colleague' });
  ok(
    '2. BOTH ties are durable rows (the directed triple)',
    countCharacterRelationships() === 2,
    `${countCharacterRelationships()} rows`,
  );
  const edges = await tiesTo(graph, ALDRIC, { to: WATSON });
  ok(
    '2b. ★ BOTH edges exist IN THE GRAPH — the second did not overwrite the first',
    edges.length === 2,
    `graph edges = ${edges.length} (a pair-keyed MERGE would report 1)`,
  );
  // Keyed by type, so each text can be compared with the one given for that type. Had the second
  // write changed the first edge's properties, FRIEND_OF would carry the wrong text.
  const relations = Object.fromEntries(edges.map(({ type, relation }) => [type, relation]));
  const areOwn = relations.FRIEND_OF === 'friend and chronicler' && relations.KNOWS === 'professional colleague';
  ok('2c. ★ each graph edge kept its OWN properties', areOwn, relations);
}

async function checkAuthorType(graph: GraphClient, { ok }: Recorder): Promise<void> {
  // The ref covers both people and the type, so the fact count concerns this very tie and not the
  // ones to Watson.
  const ref = relationshipSubjectRef(ALDRIC, MYCROFT, 'BONDMATE');
  const facts = (): number => listFactsForSubject('relationship', ref).length;
  // Taken before the refused write, because the two ties to Watson are already stored. The checks
  // compare against these numbers, so the refused attempt must leave 2 rows and the accepted one
  // 3.
  const before = { rows: countCharacterRelationships(), facts: facts() };
  // Turns the promise around: a rejected write counts as a pass, a completed one as a failure. The
  // rejection is handled here, so the run goes on to look for leftovers.
  ok(
    '3. an UNREGISTERED type is refused',
    await tieBrothers(graph).then(
      () => false,
      () => true,
    ),
  );
  ok(
    '3b. …leaving ZERO durable rows behind (refused BEFORE the write)',
    countCharacterRelationships() === before.rows,
    `rows ${before.rows} → ${countCharacterRelationships()}`,
  );
  ok('3c. …and ZERO provenance (asserted with props supplied, so it CAN fail)', facts() === before.facts);

  const { row } = addRelationshipType('Bondmate');
  ok('4. adding a type returns its derived TOKEN', row.type === 'BONDMATE', row.type);
  ok('4b. …labelled as the author typed it', row.label === 'Bondmate', row.label);
  ok('4c. …and is NOT a built-in', !row.builtin);
  ok(
    '4d. the token derivation is deterministic',
    vocabToken('Sworn Enemy') === 'SWORN_ENEMY',
    vocabToken('Sworn Enemy'),
  );
  await tieBrothers(graph);
  ok(
    '4e. ★ the SAME write now SUCCEEDS — the only thing that changed is a row',
    countCharacterRelationships() === before.rows + 1,
  );
  // Asks from Mycroft's side although the tie was written from Aldric to him, so the edge has to
  // be found from its far end.
  const edges = await tiesTo(graph, MYCROFT, { type: 'BONDMATE' });
  ok('4f. …and the author-defined tie is a real graph edge', edges.length === 1, edges.length);
}

/**
 * Needs the type that checkAuthorType added. Removing it while its tie remains sets up the later
 * checks, which expect a stored tie whose type is no longer registered.
 */
function checkRemoval({ ok }: Recorder): void {
  let isRefused = false;
  try {
    removeRelationshipType('KNOWS');
  } catch {
    isRefused = true;
  }
  // An exception alone is not enough: the type must also still be there, in case it was removed
  // before the refusal.
  ok('5. a BUILT-IN cannot be removed', isRefused && relationshipTypeExists('KNOWS'));
  removeRelationshipType('BONDMATE');
  ok('5b. an author-added type CAN be removed', !relationshipTypeExists('BONDMATE'));
}

async function checkRebuilt(graph: GraphClient, { ok }: Recorder): Promise<void> {
  // The three rows are Aldric's two ties to Watson and the one to Mycroft. A rebuild that skipped
  // unregistered types would report 2.
  const { relationships } = await rebuildGraphFromSqlite(graph);
  ok(
    '6. ★ ALL rows restored, INCLUDING the one whose type is no longer registered',
    relationships === 3,
    `restored ${relationships} of 3 durable rows`,
  );
  const edges = await tiesTo(graph, MYCROFT, { type: 'BONDMATE' });
  ok(
    '6b. ★ the unregistered-type EDGE is really in the rebuilt graph',
    edges.length === 1 && edges[0]?.relation === 'brother',
    edges,
  );
  const pair = await tiesTo(graph, ALDRIC, { to: WATSON });
  ok('6c. …and the two-tie pair survived the rebuild as TWO edges', pair.length === 2, pair.length);
}

/**
 * Runs after the series has been opened again. BONDMATE was removed from the vocabulary earlier,
 * so its return can come from nothing but the tie still stored under that type.
 */
function checkReopened({ ok }: Recorder): void {
  ok(
    '7. ★ re-opening REGISTERS a type found in the data but absent from the vocabulary',
    relationshipTypeExists('BONDMATE'),
  );
  const types = listRelationshipTypes();
  ok('7b. …as an author type, not a built-in', types.find(({ type }) => type === 'BONDMATE')?.builtin === false);
  // Opening the series seeds the built-in types again, so a seeding that did not look for existing
  // rows would give 2 here.
  const known = types.filter(({ type }) => type === 'KNOWS').length;
  ok('7c. re-seeding does not DUPLICATE a built-in', known === 1, known);
}

async function checkOneOfTwoRemoved(graph: GraphClient, { ok }: Recorder): Promise<void> {
  // The type is passed along with both names, since the pair alone would fit two ties. The
  // remaining one is then looked for in the graph and in the table.
  await removeCharacterRelationship(graph, ALDRIC, WATSON, 'KNOWS');
  const edges = (await tiesTo(graph, ALDRIC, { to: WATSON })).map(({ type }) => type);
  ok("8. ★ deleting one tie type leaves the pair's OTHER tie intact", edges.join() === 'FRIEND_OF', edges);
  const rows = listCharacterRelationships().filter((tie) => tie.fromRef === ALDRIC && tie.toRef === WATSON);
  ok('8b. …in the durable store too', rows.length === 1 && rows[0]?.relType === 'FRIEND_OF');
}

async function checkTypeIsData(graph: GraphClient, { ok }: Recorder): Promise<void> {
  const tables = getRawDatabase()
    .prepare("SELECT count(*) FROM sqlite_master WHERE type = 'table' AND name = 'relationship_types'")
    .pluck()
    .get();
  ok('9. the vocabulary is a TABLE that exists', tables === 1);
  // The type is registered first, as an unregistered one would be refused before it reached the
  // graph. The tie then uses the derived token, because that is the form in which types are stored
  // and compared.
  addRelationshipType(QUERY_SHAPED);
  const token = vocabToken(QUERY_SHAPED);
  await addCharacterRelationship(graph, WATSON, MYCROFT, token, 'human');
  const edges = await tiesTo(graph, MYCROFT, { type: token });
  ok('9b. ★ a Cypher-shaped type is stored as DATA, not executed as a label', edges.length === 1, `token=${token}`);
}

const RUN: SelfCheckOptions = {
  name: 'REL_VOCABULARY',
  banner: '\nREL_VOCABULARY — the vocabulary is DATA, not DDL\n',
  lines: 'detailed',
  closing: CLOSINGS.allPassed,
};

/**
 * The first graph stays open around the second, so the rebuild starts from a graph that never saw
 * the earlier writes, and the last check can go back to the first.
 */
export const runRelVocabularySmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, (recorder) =>
    withSeriesFile((dbPath) =>
      withGraph(async (graph) => {
        // Each person gets both a profile row and a graph node: the ties need the node in this
        // graph, and the rebuild works from SQLite. The name is passed as a parameter, so its
        // characters are not read as part of the query.
        for (const name of [ALDRIC, WATSON, MYCROFT]) {
          upsertCharacterProfile({ name });
          await graph.writeTransaction('MERGE (:Character {name: $name})', { name });
        }
        checkSeeds(recorder);
        await checkTwoTies(graph, recorder);
        await checkAuthorType(graph, recorder);
        checkRemoval(recorder);
        await withGraph(async (rebooted) => {
          // The rebuild must come before the reopening, because opening the series registers
          // BONDMATE again. In the other order the rebuild would no longer meet an unregistered
          // type.
          await checkRebuilt(rebooted, recorder);
          switchDatabase(dbPath);
          checkReopened(recorder);
          await checkOneOfTwoRemoved(rebooted, recorder);
        });
        await checkTypeIsData(graph, recorder);
      }),
    ),
  );
