/*
 * Writes one record of each kind through the services, then checks that it can be read from
 * SQLite, restored into a second, empty graph and found by search. The fixtures at the top are
 * both the input and the expected values, and their words are picked up again by the search
 * checks. The steps run in a fixed order: rows first, then the rebuild from them, then search, and
 * last a check that damages the search index and repairs it. The counts of the rebuild and the
 * number of search hits end up in the closing text.
 */
import type { SearchEntityType } from '../../../shared/knowledge/searchLabels';
import { getDatabase, getRawDatabase, schema } from '../../db/database';
import { searchAll } from '../../db/queries/knowledge/search';
import { getStoredChapterState } from '../../db/queries/records/chapterStates';
import { getCharacterProfile } from '../../db/queries/records/characters/characterProfiles';
import * as draftRows from '../../db/queries/records/drafts';
import { getLocationProfile } from '../../db/queries/records/locationProfiles';
import { getNote } from '../../db/queries/records/roleRefNotes';
import * as bibleRows from '../../db/queries/records/seriesBible';
import { getSetupPayoff } from '../../db/queries/records/setupPayoffs';
import * as arcRows from '../../db/queries/records/storyArcs';
import { backfillSearchIndex } from '../../db/upgrade/search/records';
import type { GraphClient } from '../../services/graph/GraphClient';
import { createStoryArc, getStoryArcs } from '../../services/records/arcGraph';
import {
  getChapterState,
  getSetupPayoffs,
  upsertChapterState,
  upsertSetupPayoff,
} from '../../services/records/chapterKnowledge';
import * as characters from '../../services/records/characters/characterGraph';
import { getDrafts, saveDraft } from '../../services/records/draftGraph';
import { createLocation, getLocations } from '../../services/records/locationGraph';
import { createReference, createRole, getReferences, getRoles } from '../../services/records/roleRefGraph';
import { type GraphRebuildCounts, rebuildGraphFromSqlite } from '../../services/series/GraphRebuilder';
import { CLOSINGS } from '../kit/closings';
import { withGraph } from '../kit/graph';
import { must, selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';

/** Every kind of record on its way through the series, a new graph and the search. */

const draft = {
  filename: 'ch01-v1.md',
  episodeNumber: 1,
  version: 1,
  stage: 'rough',
  content: 'the runners were running fast through the rain',
};
/**
 * The word redemption occurs in this fixture alone, so a hit for it under another kind would show
 * that scoping failed.
 */
const mara = {
  name: 'Mara',
  fullName: 'Mara Vance',
  age: '29',
  role: 'protagonist',
  occupation: 'courier',
  coreMotivation: 'redemption for an old betrayal',
  speechPatterns: ['clipped'],
  primaryLanguage: 'en',
  currentStatus: 'active',
};
const bible = {
  title: 'Clockwork Saga',
  logline: 'a saga of clockwork empires',
  synopsis: 'gears and intrigue',
  genre: 'steampunk',
  format: 'novel',
  centralTheme: 'progress vs tradition',
  secondaryThemes: ['loyalty', 'invention'],
};
/**
 * The word uprising stands in the escalation point and nowhere else, so finding it proves that
 * nested text reaches the index too.
 */
const rebellion = {
  name: 'The Rebellion',
  type: 'main',
  summary: 'the rebellion against the throne',
  setup: 'a spark',
  crisisPoint: 'the siege',
  resolution: 'a new order',
  currentStatus: 'active',
  escalationPoints: [{ description: 'the uprising spreads', episodeNumber: 2 }],
};
/**
 * The word beacon occurs here and in the open question of the chapter state, so one search has to
 * return both kinds. The single sub-location lets the checks compare a nested list by its length
 * and its name.
 */
const lighthouse = {
  name: 'The Lighthouse',
  shortForm: 'LH',
  sceneHeadingFormat: 'EXT. LIGHTHOUSE',
  atmosphere: 'desolate',
  description: 'a crumbling beacon',
  lighting: 'flickering',
  sound: 'crashing waves',
  mood: 'lonely',
  keyFeatures: ['spiral staircase'],
  storySignificance: 'pivotal',
  locationType: 'primary',
  subLocations: [{ name: 'Lamp Room', description: 'the rotating lamp at the top' }],
};
const locket = { setup: 'the locket', introduced: 'chapter 1', payoff: 'reveals the heir', payoffEpisode: '5' };
const afterChapter = {
  episodeNumber: 1,
  characterStates: { Mara: 'wary' },
  openQuestions: ['who lit the beacon?'],
  immediateConsequences: ['the harbor is watched'],
};

/**
 * Exactly one record of each kind is written, which is why the rebuild counts are all compared
 * with 1. Adding a second record of a kind here means changing checkCounts and the checks for a
 * single draft and character.
 */
async function writeAll(graph: GraphClient): Promise<void> {
  await saveDraft(graph, draft);
  await characters.createCharacter(graph, mara);
  await characters.updateSeriesBible(graph, bible, 'tool');
  await createRole(graph, 'Mentor', 'the wise mentor guiding the hero');
  await createReference(graph, 'Dynasty', 'timeline of the Aldous dynasty');
  await createStoryArc(graph, rebellion);
  await createLocation(graph, lighthouse);
  await upsertSetupPayoff(graph, locket);
  await upsertChapterState(graph, afterChapter);
}

/**
 * Reads through the database queries and not through the graph, so a record that reached the graph
 * but not its table is noticed. This comes before the rebuild, which has just these rows to work
 * from.
 */
function checkRows(): void {
  must(draftRows.getDraft(draft.filename) !== null, 'draft not persisted to SQLite');
  must(getCharacterProfile(mara.name) !== null, 'character not persisted to SQLite');
  must(bibleRows.getSeriesBible()?.title === bible.title, 'series bible not persisted to SQLite');
  must(getNote('role', 'Mentor') !== null, 'role not persisted to SQLite');
  must(getNote('reference', 'Dynasty') !== null, 'reference not persisted to SQLite');
  const points = arcRows.getStoryArc(rebellion.name)?.escalationPoints;
  // A missing arc gives undefined here, which is not 1 either, so one comparison covers both the
  // arc and its escalation point.
  must(points?.length === 1, 'story arc (or escalation) not persisted to SQLite');
  const rooms = getLocationProfile(lighthouse.name)?.subLocations;
  must(rooms?.length === 1, 'location (or sub-location) not persisted to SQLite');
  must(getSetupPayoff(locket.setup) !== null, 'setup/payoff not persisted to SQLite');
  must(getStoredChapterState(1) !== null, 'chapter state not persisted to SQLite');
}

function checkCounts(counts: GraphRebuildCounts): void {
  // The keys are typed by the counts, so a misspelled kind fails to compile instead of comparing
  // undefined with 1.
  const isOne = (...kinds: (keyof GraphRebuildCounts)[]): boolean => kinds.every((kind) => counts[kind] === 1);
  must(isOne('drafts', 'characters'), 'rebuild counts mismatch');
  must(isOne('seriesBible', 'roles', 'references', 'storyArcs'), 'rebuild counts mismatch for 03-03 domains');
  must(isOne('locations', 'setupPayoffs', 'chapterStates'), 'rebuild counts mismatch for 03-04 domains');
}

async function checkRebuilt(graph: GraphClient): Promise<void> {
  // Taking the first element apart from the rest lets the next line demand exactly one draft: an
  // empty list fails on the name, a duplicate on the length of the remainder.
  const [only, ...more] = await getDrafts(graph);
  must(only?.filename === draft.filename && more.length === 0, 'draft not restored into rebuilt graph');
  const [person, ...others] = await characters.getCharacters(graph);
  must(person?.name === mara.name && others.length === 0, 'character not restored into rebuilt graph');
  // Calling includes on a string would also find the word, but the field is typed as a list, and
  // the fixture's single entry has to come back in it.
  must(person?.speechPatterns.includes('clipped') === true, 'character array field not restored (JSON round-trip)');
  must((await characters.getSeriesBible(graph))?.title === bible.title, 'series bible not restored');
  must((await getRoles(graph))[0]?.name === 'Mentor', 'role not restored');
  must((await getReferences(graph))[0]?.name === 'Dynasty', 'reference not restored');
  const [arc] = await getStoryArcs(graph);
  // Checks the length as well as the episode number, so neither a lost nor a doubled escalation
  // point passes.
  const isWhole = arc?.escalationPoints.length === 1 && arc.escalationPoints[0]?.episodeNumber === 2;
  must(isWhole, 'story arc / escalation points not restored');
  const rooms = (await getLocations(graph))[0]?.subLocations.map(({ name }) => name);
  // Joining the names compares the whole list at once: a second room would give "Lamp Room" with a
  // comma and more text, and a missing location gives undefined.
  must(rooms?.join() === 'Lamp Room', 'location / sub-locations not restored');
  must((await getSetupPayoffs(graph))[0]?.setup === locket.setup, 'setup/payoff not restored');
  const state = await getChapterState(graph, 1);
  // Covers one map and one list, the two shapes that a chapter state has to carry through storage.
  const isKept = state?.characterStates.Mara === 'wary' && state.openQuestions.length === 1;
  must(isKept, 'chapter state (map/arrays) not restored');
}

/**
 * Searches across all kinds and sorts out the hits afterwards. Without a key, a hit of the right
 * kind is enough.
 */
const finds = (word: string, entityType: SearchEntityType, entityKey?: string): boolean =>
  searchAll(word).some((hit) => hit.entityType === entityType && (!entityKey || hit.entityKey === entityKey));
/**
 * Hands the kind to the search itself, so this tests the search's own scoping, whereas the
 * function above filters the results.
 */
const findsWithin = (word: string, entityType: SearchEntityType, entityKey: string): boolean =>
  searchAll(word, { entityType }).some((hit) => hit.entityKey === entityKey);

/**
 * Relies on the index as the ordinary writes left it, so it has to run before checkBackfill clears
 * and refills parts of it. The number it returns is the hit count for "run", used in the closing
 * text.
 */
function checkSearch(): number {
  const runs = searchAll('run');
  must(finds('run', 'draft', draft.filename), 'porter-stemmed search ("run" → "running") did not match the draft');
  must(typeof runs[0]?.rank === 'number', 'BM25 rank missing on hits');
  must(findsWithin('redemption', 'character_profile', mara.name), 'entity-scoped character search failed');
  // The word is known to match the character, so an empty result under draft shows that the scope
  // is respected and not that the word is missing.
  must(searchAll('redemption', { entityType: 'draft' }).length === 0, 'entity-type scoping leaked across types');
  must(finds('clockwork', 'series_bible'), 'search did not match series bible body');
  must(finds('mentor', 'role'), 'search did not match role content');
  must(finds('dynasty', 'reference'), 'search did not match reference content');
  must(findsWithin('rebellion', 'story_arc', rebellion.name), 'scoped story_arc search failed');
  must(finds('uprising', 'story_arc'), 'search did not match story arc escalation text');
  must(findsWithin('beacon', 'location', lighthouse.name), 'scoped location search failed');
  must(finds('locket', 'setup_payoff'), 'search did not match setup/payoff body');
  must(finds('beacon', 'chapter_state'), 'search did not match chapter-state question text');
  return runs.length;
}

function checkBackfill(): void {
  const raw = getRawDatabase();
  const patrols = (): number => searchAll('patrolling', { entityType: 'dialog' }).length;
  // The dialog line names a scene that does not exist, so foreign keys have to be off for the
  // insert. They go on again before anything else is written.
  raw.pragma('foreign_keys = OFF');
  // Inserting the line and then deleting the dialog entries leaves a row that the index does not
  // know, which is the state a backfill has to mend.
  raw.exec(`
    INSERT INTO dialog_lines (id, scene_id, character_name, text)
      VALUES ('d1', 's-nonexistent', 'Mara', 'the sentries were patrolling the rampart');
    DELETE FROM search_index WHERE entity_type = 'dialog'`);
  raw.pragma('foreign_keys = ON');
  // Guards the test itself: if the line were still indexed, the backfill could do nothing and the
  // next check would pass all the same.
  must(patrols() === 0, 'smoke setup wrong: dialog still indexed after clearing the dialog index');
  backfillSearchIndex(raw);
  must(findsWithin('patrolling', 'dialog', 'd1'), 'backfill did not index pre-existing dialog row');
  // The second pass meets a line that is already indexed. The count has to stay at 1, because a
  // backfill that merely adds entries would give 2.
  backfillSearchIndex(raw);
  must(patrols() === 1, 'backfill is not idempotent (duplicate dialog index rows)');

  // Inserts into the table directly, with no backfill afterwards, so the search entry can come
  // from nothing but the write itself.
  getDatabase().insert(schema.propProfiles).values({ name: 'Sextant', description: 'a worn brass sextant' }).run();
  must(
    findsWithin('sextant', 'prop_profile', 'Sextant'),
    'trigger path did not index a freshly-written narrative prop',
  );
  const leaked = searchAll('sextant', { entityType: 'dialog' }).length > 0;
  must(!leaked, 'entity-type scoping leaked: a prop term matched under dialog');
}

/**
 * The second graph is opened inside the first and checked to be empty before the rebuild, so
 * whatever checkRebuilt finds there came from SQLite. The counts are returned out of that inner
 * graph, because the closing text is put together after it has ended.
 */
export const runPersistenceSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'PERSISTENCE_SMOKE', closing: CLOSINGS.summary }, () =>
    withEmptySeries(() =>
      withGraph(async (graph) => {
        await writeAll(graph);
        checkRows();
        const counts = await withGraph(async (rebooted) => {
          must((await getDrafts(rebooted)).length === 0, 'graph2 not empty before rebuild');
          const rebuilt = await rebuildGraphFromSqlite(rebooted);
          checkCounts(rebuilt);
          await checkRebuilt(rebooted);
          return rebuilt;
        });
        const hits = checkSearch();
        checkBackfill();
        const told = [
          `${counts.drafts} drafts, ${counts.characters} characters, ${counts.seriesBible} bible, ${counts.roles} roles`,
          `${counts.references} refs, ${counts.storyArcs} arcs, ${counts.locations} locations`,
          `${counts.setupPayoffs} setup/payoffs, ${counts.chapterStates} chapter states`,
        ].join(', ');
        return `rebuilt ${told}; run-hits=${hits}; dialog+prop backfill/trigger/scoping OK`;
      }),
    ),
  );
