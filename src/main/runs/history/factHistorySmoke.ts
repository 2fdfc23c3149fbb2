/*
 * Runs a series of assertions on the History of facts: it writes, rules on, merges, renames and
 * deletes facts through the app's own queries and services, then reads the entries back and
 * compares their act, who, method and value. Each group takes the shared check object and hands
 * its bodies to `attempt`, which gets a boolean and a text of what was found. State lives in the
 * database and the graph, and groups build on what earlier ones left behind: the rulings skip
 * exactly two entries written by the readings, and the last group expects the tie and skill
 * entries of the removals. The exported function therefore awaits the groups one after another.
 */
import { isDeepStrictEqual as same } from 'node:util';
import { EXCLUDED_TABLES } from '../../../shared/exchange/readable/format';
import type { FactHistoryEntry } from '../../../shared/types/facts/facts';
import {
  deleteFactsForSubject,
  type FactInput,
  listFactsForSubject,
  ratifyFactsByIds,
  setFactCanonical,
  setFactRatified,
  upsertFact,
} from '../../db/queries/facts/bibleFacts';
import { countFactHistory, listFactHistory, listFactHistoryById } from '../../db/queries/facts/factHistoryEntries';
import { countRowsOf, valuesOf } from '../../db/queries/identity/tableRows';
import { assembleRatificationQueue, listMatchedFactIds } from '../../services/facts/bibleFacts';
import { rollbackMerges } from '../../services/identity/identityMerge';
import { mergeSubjectInApp } from '../../services/identity/mergeSubject';
import { createStoryArc, renameStoryArc } from '../../services/records/arcGraph';
import { saveCanvasTie } from '../../services/records/characters/canvasTies';
import { addCharacterSkill, removeCharacterSkill } from '../../services/records/characters/characterSkills';
import { addCharacterRelationship } from '../../services/records/characters/characterTies';
import { rebuildGraphReplacingAll } from '../../services/series/GraphRebuilder';
import { type HistoryCheck, makeCharacter } from './historyCheck';
import { checkMintedFacts } from './mintHistorySmoke';
import { differencesFromLedger, RAW_FACT_WRITE_LEDGER, scanRawFactWrites } from './rawWritesSmoke';

const [IVA, OREN, IVY] = ['Iva 95', 'Oren 95', 'Ivy 95'];
const FIRST_QUOTE = 'she lit the lamps on Quay Street';

/**
 * Gives one line for a failed assertion, such as `created(occupation:tool/derived)`, with entries
 * joined by a dot; an empty History gives an empty string.
 */
const actsOf = (entries: FactHistoryEntry[]): string =>
  entries.map(({ act, field, who, method }) => `${act}(${field}:${who}/${method})`).join(' · ');

/** Whether the entry says all of this, whatever else it says. */
const says = (entry: FactHistoryEntry | undefined, expected: Partial<FactHistoryEntry>): boolean =>
  entry !== undefined && same({ ...entry, ...expected }, entry);

/**
 * A missing entry yields an empty list, so a comparison with expected quotes turns out false
 * instead of throwing.
 */
const quotesOf = (entry?: FactHistoryEntry): string[] => entry?.citations.map(({ quote }) => quote) ?? [];
/**
 * Asks for ratified and unratified facts alike, with a cap high enough that a row's absence can be
 * read as "not listed" and not as "cut off".
 */
const queueAll = () => assembleRatificationQueue({ ratifiedState: 'all' }, { displayCap: 100_000 });

/**
 * Defaults to an authored fact of a character with high confidence. `more` is spread last, so it
 * can override any of these, even `subjectKind`, as the arc rename does.
 */
const writeFact = (subjectRef: string, field: string, assertedValue: string, more: Partial<FactInput> = {}) =>
  upsertFact({
    subjectKind: 'character',
    subjectRef,
    field,
    assertedValue,
    origin: 'authored',
    confidence: 'high',
    ...more,
  });

/**
 * The defaults are the second reading of the occupation; the first passes its own value and
 * `FIRST_QUOTE`. Once the default value is stored, a call without arguments is the identical
 * re-write that later checks rely on.
 */
const readLamps = (value = 'the lamp-keeper', quote = 'she kept the lamps of the harbour') =>
  writeFact(IVA, 'occupation', value, {
    origin: 'inferred',
    confidence: 'medium',
    reasoning: 'the lamps',
    evidence: [{ quote }],
  });
/**
 * Callers index this oldest first: [0] is the created entry and the last one is the latest move.
 */
const occupationHistory = () => listFactHistory('character', IVA, 'occupation');

/**
 * Must run on a fresh occupation fact, since its counts are absolute (1, still 1, then 2). Iva's
 * record already says "a lamplighter" by then, so the first count also shows that making her row
 * left no occupation entry.
 */
async function checkReadings({ attempt }: HistoryCheck): Promise<void> {
  await attempt("a read's new fact is ONE created entry: the tool, derived, with its passage", async () => {
    readLamps('a lamplighter', FIRST_QUOTE);
    const history = occupationHistory();
    return [
      history.length === 1 &&
        says(history[0], { act: 'created', who: 'tool', method: 'derived', value: 'a lamplighter' }) &&
        same(quotesOf(history[0]), [FIRST_QUOTE]),
      actsOf(history),
    ];
  });

  await attempt('…the SAME read again writes nothing (an identical re-write changes nothing)', async () => {
    readLamps('a lamplighter', FIRST_QUOTE);
    return [occupationHistory().length === 1];
  });

  await attempt(
    '…a new value and passage: ONE changed entry naming both; the first entry still holds what it said',
    async () => {
      readLamps();
      const history = occupationHistory();
      // The first entry is checked again after the change: it must still hold the old value and
      // quote, which shows that an entry keeps its own copy and does not follow the live fact.
      const [first, second] = history;
      return [
        history.length === 2 &&
          says(second, { act: 'changed', value: 'the lamp-keeper' }) &&
          ['asserted_value', 'citations'].every((part) => second?.changed.includes(part)) &&
          first?.value === 'a lamplighter' &&
          same(quotesOf(first), [FIRST_QUOTE]),
        actsOf(history),
      ];
    },
  );
}

async function checkRulings({ attempt }: HistoryCheck): Promise<void> {
  await attempt('ratify, ratify again, un-ratify, not canon: one entry per MOVE, each "you"', async () => {
    const id = listFactsForSubject('character', IVA).find(({ field }) => field === 'occupation')?.id ?? '';
    // Four rulings with the canon call below, but three expected entries: the second `true` finds
    // the fact already ratified and so is no move.
    for (const ratified of [true, true, false]) setFactRatified(id, ratified, 'human');
    setFactCanonical(id, false, 'human');
    // Skips the created and the changed entry that the readings left. Another occupation write
    // before this point would shift the slice and break the comparison.
    const moves = occupationHistory().slice(2);
    return [
      same(
        moves.map(({ act }) => act),
        ['ratified', 'unratified', 'not_canon'],
      ) &&
        moves.every((entry) => says(entry, { who: 'author', method: 'act' })) &&
        says(moves[0], { ratified: true, ratifiedBy: 'human' }) &&
        says(moves[2], { inCanon: false }),
      actsOf(moves),
    ];
  });

  await attempt('a bulk ratify writes one entry per fact it changed (never fewer)', async () => {
    readLamps();
    writeFact(IVA, 'age', '30', { origin: 'inferred', confidence: 'low', reasoning: 'her years' });
    // Takes in each fact Iva has as a character, here occupation and age. Both are unratified at
    // this point, so `changed` must come to 2; a further unratified fact of hers would alter that
    // number.
    const ids = listFactsForSubject('character', IVA).map(({ id }) => id);
    // Counted after the two writes above, so that the slice from here holds just what the bulk
    // ratify added.
    const before = listFactHistory('character', IVA).length;
    const { changed } = ratifyFactsByIds(ids, true, 'human');
    const history = listFactHistory('character', IVA);
    return [
      changed.length === 2 &&
        same(
          history.slice(before).map(({ act }) => act),
          ['ratified', 'ratified'],
        ),
      actsOf(history),
    ];
  });

  await attempt(
    "a re-read of a ratified fact's same value leaves it ratified, and writes no entry; one of another value un-ratifies it, and the entry says so: the tool",
    async () => {
      // Relies on the bulk ratify before it, which left "the lamp-keeper" ratified.
      const before = occupationHistory().length;
      readLamps();
      // This local boolean hides the imported deep comparison within the callback. It has to be
      // taken before the next read, which adds an entry of its own.
      const same = occupationHistory().length === before;
      readLamps('the harbour-master');
      const last = occupationHistory().slice(-1);
      return [same && says(last[0], { act: 'changed', who: 'tool', ratified: false }), actsOf(last)];
    },
  );
}

async function checkRemovals({ graph, attempt }: HistoryCheck): Promise<void> {
  // Spread into the service calls as from, to and type; joined with bars below, it becomes the
  // reference of the tie's facts, `Iva 95|Oren 95|MENTOR_OF`.
  const tie = [IVA, OREN, 'MENTOR_OF'] as const;
  const tieRef = tie.join('|');
  // A character's History also returns the entries of her ties and skills, hence the filter by
  // kind.
  const tieHistory = () =>
    listFactHistory('character', IVA).filter(({ subjectKind }) => subjectKind === 'relationship');
  const isListed = () => queueAll().rows.some(({ subjectRef }) => subjectRef === tieRef);

  await attempt(
    "a tie typed with a detail starts its fact's History (you); removing the tie KEEPS its fact, writes no fact entry, and the page sets it aside",
    async () => {
      await addCharacterRelationship(graph, ...tie, 'human', { history: 'she taught him the lamps' });
      // Read before the removal, so that the one created entry is proved to come from adding the
      // tie; the count is taken again afterwards to show that removing it wrote nothing.
      const typed = tieHistory();
      await saveCanvasTie(graph, 'remove', ...tie);
      const kept = listFactsForSubject('relationship', tieRef);
      const { setAside, filter } = queueAll();
      // Uses the queue's own filter: a fact set aside has to be missing from the matched ids as
      // well as from the displayed rows.
      const matchedIds = listMatchedFactIds(filter);
      return [
        typed.length === 1 &&
          says(typed[0], { act: 'created', who: 'author' }) &&
          kept.length === 1 &&
          tieHistory().length === 1 &&
          !isListed() &&
          (setAside.byKind.relationship ?? 0) >= 1 &&
          !kept.some(({ id }) => matchedIds.includes(id)),
        `${actsOf(tieHistory())} · kept ${kept.length} · listed ${isListed()} · aside ${JSON.stringify(setAside)}`,
      ];
    },
  );

  // Needs the tie removed by the attempt above. The queue spans the whole database, so a
  // relationship fact of any other subject set aside at this moment would also make this fail.
  await attempt('…adding the tie back finds its fact again (listed, no longer set aside)', async () => {
    await saveCanvasTie(graph, 'add', ...tie);
    const { setAside } = queueAll();
    return [isListed() && !setAside.byKind.relationship, JSON.stringify(setAside)];
  });

  await attempt('a skill removed KEEPS its fact (set aside), as a tie', async () => {
    const countFacts = () => listFactsForSubject('skill', `${IVA}|Trimming wicks`).length;
    await addCharacterSkill(graph, IVA, 'Trimming wicks', 'expert', 'human');
    // Without this count of 1, a skill that had no fact to begin with could not be told from one
    // whose fact was lost.
    const before = countFacts();
    await removeCharacterSkill(graph, IVA, 'Trimming wicks');
    const { setAside } = queueAll();
    return [
      before === 1 && countFacts() === 1 && (setAside.byKind.skill ?? 0) >= 1,
      `${countFacts()} · ${JSON.stringify(setAside)}`,
    ];
  });
}

async function checkMoves({ graph, attempt }: HistoryCheck): Promise<void> {
  await attempt('a merge moves the loser\'s fact (a "moved" entry: you, a merge); its undo moves it back', async () => {
    await makeCharacter(graph, IVY);
    // The id is kept because it stays the same while the fact's subject changes from Ivy to Oren
    // and back, so its History can be read by id at each stage.
    const { id } = writeFact(IVY, 'occupation', 'a ferrywoman');
    const { merged, graphRebuildRequired } = mergeSubjectInApp('character', IVY, OREN);
    if (graphRebuildRequired) await rebuildGraphReplacingAll(graph);
    // Has to be read before the rollback, which appends a second moved entry and would become the
    // last one.
    const afterMerge = listFactHistoryById(id).at(-1);
    rollbackMerges(merged.runId);
    await rebuildGraphReplacingAll(graph);
    // Once the fact is back, Ivy's own History must be as long as the one by id: entries written
    // while the fact stood under Oren are found under her too.
    const history = listFactHistoryById(id);
    return [
      says(afterMerge, { act: 'moved', who: 'author', method: 'merge', subjectRef: OREN }) &&
        says(history.at(-1), { act: 'moved', subjectRef: IVY }) &&
        listFactHistory('character', IVY).length === history.length,
      actsOf(history),
    ];
  });

  await attempt('an arc rename moves its fact (you, a rename) and its History follows the name', async () => {
    const [from, to] = ['The Long Watch 95', 'The Longest Watch 95'];
    await createStoryArc(graph, { name: from });
    // Written directly as a fact of the arc, giving the created entry; the rename then adds the
    // moved one. Both must be found under the new name and none under the old.
    writeFact(from, 'description', 'the night shift', { subjectKind: 'story_arc' });
    await renameStoryArc(graph, from, to);
    const history = listFactHistory('story_arc', to);
    return [
      history.length === 2 &&
        says(history[0], { act: 'created' }) &&
        says(history[1], { act: 'moved', method: 'rename' }) &&
        listFactHistory('story_arc', from).length === 0,
      actsOf(history),
    ];
  });

  await attempt(
    "a delete leaves the fact's last entry, the whole fact with its passage (nothing the read said is lost)",
    async () => {
      const quote = 'grey at the temples';
      writeFact(OREN, 'age', '41', { origin: 'inferred', confidence: 'low', reasoning: quote, evidence: [{ quote }] });
      // Removes the facts of Oren as a character, not just his age. The caller says who acts, and
      // that method is expected on the deleted entry.
      deleteFactsForSubject('character', OREN, { who: 'tool', whoName: null, method: 'rollback' });
      const last = listFactHistory('character', OREN, 'age').slice(-1);
      return [
        says(last[0], { act: 'deleted', value: '41', method: 'rollback' }) && quotesOf(last[0])[0] === quote,
        actsOf(last),
      ];
    },
  );
}

/**
 * Depends on the removals having run, since the tie and skill entries expected in Iva's History
 * come from there.
 */
async function checkWhole({ attempt }: HistoryCheck): Promise<void> {
  await attempt(
    "a character's fact History holds its ties' and skills' facts too; the readable file leaves it out as History",
    async () => {
      const kinds = new Set(listFactHistory('character', IVA).map(({ subjectKind }) => subjectKind));
      const excluded = EXCLUDED_TABLES.find(({ tables }) => tables.includes('fact_history'));
      return [kinds.has('relationship') && kinds.has('skill') && excluded?.reason === 'History', [...kinds].join()];
    },
  );

  await attempt(
    "the facts' History is append-only and apart from the Retcon Ledger (no row of it ever in superseded_records)",
    async () => [
      countRowsOf('fact_history') === countFactHistory() &&
        countFactHistory() > 0 &&
        valuesOf('superseded_records', 'superseded_by').every((actor) => actor === 'human' || actor === 'tool'),
    ],
  );

  await attempt('no raw fact or citation write outside the writer and its wrapped sites (named per file)', async () => {
    const found = scanRawFactWrites();
    // An empty list of differences would also result from a scan that matched nothing, so the
    // result requires `found` to be non-empty too.
    const problems = differencesFromLedger(found, RAW_FACT_WRITE_LEDGER);
    return [found.size > 0 && problems.length === 0, problems.join(' | ')];
  });
}

/** Every change of a fact is one entry of its own History, which holds the whole fact. */
export async function checkFactHistory(check: HistoryCheck): Promise<void> {
  console.log("— 94-05: the facts' own History");
  await makeCharacter(check.graph, IVA, { occupation: 'a lamplighter' });
  await checkReadings(check);
  await checkRulings(check);
  // Oren has to exist before the removals tie Iva to him; the merge and the delete use him again
  // later.
  await makeCharacter(check.graph, OREN);
  await checkRemovals(check);
  await checkMintedFacts(check);
  await checkMoves(check);
  await checkWhole(check);
}
