/*
 * Checks how payload values of the wrong shape are made to fit their columns, first by calling the
 * coercion directly and then by sending a document through extraction and promotion. Both halves
 * use the same sample values, so a rule proved on the plain object is met again in the stored row.
 * The last step reads one character back from the graph and compares it with its SQLite row.
 */
import { coercePayload } from '../../../../shared/facts/fieldValues';
import { rowsOf } from '../../../db/queries/identity/tableRows';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { getCharacter } from '../../../services/records/characters/characters';
import { CLOSINGS } from '../../kit/closings';
import { pairs, type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { item, readAndPromote, scriptedExtractor, seedDocument, withSeriesAndGraph } from '../kit';

/**
 * These constants are passed by shorthand, so their names are the payload keys. Renaming one
 * changes which field is sent.
 */
const runningThreads = ['A debt he will not name', 'Whether the ring is truly broken'];
const currentStatus = { conflicts: ['Missing since the regatta', 'Presumed dead'] };
const distinctiveFeatures = { inDisguise: 'dyed hair, a painted scar', beneath: 'pale and refined' };
/**
 * The opposite mismatch: a single string for a column that holds a list.
 */
const speechPatterns = 'clipped and precise';
const unknownKey = { keep: 'me' };
const mood = { conflicts: ['expectant', 'oppressive'] };
/**
 * Written out by hand, not built with join(), so that the expected text does not depend on the
 * code under test.
 */
const JOINED_THREADS = 'A debt he will not name; Whether the ring is truly broken';

const [DETECTIVE, GENTLEMAN, STREET] = ['Ambrose Brannock', 'Everard Lisle', 'Pellwood Row'] as const;

/**
 * Between them the three items cover a list and an object in text columns, a string in a list
 * column, an uncatalogued key, and a second kind of record.
 */
const ITEMS = [
  item('character', DETECTIVE, {
    name: DETECTIVE,
    occupation: 'Private inquiry agent',
    runningThreads,
    speechPatterns,
    unknownKey,
  }),
  item('character', GENTLEMAN, {
    name: GENTLEMAN,
    occupation: 'Gentleman of independent means',
    currentStatus,
    distinctiveFeatures,
  }),
  item('location', STREET, { name: STREET, atmosphere: ['close', 'gaslit'], mood }),
];

/**
 * Names none of the subjects. The scripted extractor returns ITEMS whatever it is given, so this
 * only has to be a document that can be read.
 */
const TEXT =
  '# The Coercion Notes\n\n## The Detective\nHe came up the stairs without a sound.\nNobody had sent for him.\n';

const json = JSON.stringify;

function checkRule({ ok }: Recorder): void {
  // One call holds a case for each rule, so the assertions below also show that the cases do not
  // disturb one another.
  const coerced = coercePayload('character', {
    runningThreads,
    currentStatus,
    speechPatterns,
    unknownKey,
    fatalFlaw: null,
    moralCode: undefined,
  });
  ok(
    'A1. AC-1 THE ARRAY joins on "; " — hand-computed, asserted by VALUE not by shape',
    coerced.runningThreads === JOINED_THREADS,
    coerced,
  );
  ok(
    'A2. AC-1 THE OBJECT becomes JSON, NEVER "[object Object]" (a value nobody can debug from)',
    coerced.currentStatus === json(currentStatus),
    coerced,
  );
  ok(
    'A3. an ARRAY column receiving a bare scalar becomes a ONE-element array (the reverse mis-emission)',
    json(coerced.speechPatterns) === json([speechPatterns]),
    coerced,
  );
  ok(
    'A4. an UNCATALOGUED key passes through UNTOUCHED (mutating it would hide the extractor drift 17-04 surfaces)',
    json(coerced.unknownKey) === json(unknownKey),
    coerced,
  );
  // Tests for the key itself, because a key kept with an undefined value would look absent if only
  // its value were read.
  ok(
    "A5. ★ ABSENT STAYS ABSENT — null/undefined are DROPPED, never invented as '' (18-05 reads an empty column as permission to infer)",
    !('fatalFlaw' in coerced) && !('moralCode' in coerced),
    Object.keys(coerced),
  );
  const setup = coercePayload('setup_payoff', { payoffEpisode: 7, setup: 'a locked drawer' });
  // Strict equality matters here: the string "7" would fail.
  ok(
    'A6. a NUMBER column stays NUMERIC — coercion must not stringify it (payoffEpisode bridges onto an INTEGER column)',
    setup.payoffEpisode === 7,
    setup,
  );
}

async function checkStored({ ok }: Recorder, graph: GraphClient): Promise<string> {
  const { promoted, errors } = await readAndPromote(
    graph,
    seedDocument('The Coercion Notes', TEXT),
    scriptedExtractor(() => ITEMS),
  );
  ok(
    'B1. ★ AC-1 THE CANDIDATES PROMOTE AT ALL: 3 promoted, ZERO errors (unfixed, ALL THREE throw in better-sqlite3)',
    promoted === 3 && errors.length === 0,
    pairs({ promoted, errors }),
  );
  // A missing row leaves these undefined, and the optional reads below then turn that into failed
  // assertions, not exceptions.
  const [detective] = rowsOf('character_profiles', { name: DETECTIVE });
  const [gentleman] = rowsOf('character_profiles', { name: GENTLEMAN });
  const [street] = rowsOf('location_profiles', { name: STREET });
  ok(
    'B2. ★ AC-1 THE BRANNOCK SHAPE LANDED, and the stored text is the hand-computed join',
    detective?.running_threads === JOINED_THREADS,
    detective,
  );
  ok(
    'B3. ★ AC-1 THE LISLE SHAPE LANDED: BOTH object columns are JSON, neither is "[object Object]"',
    gentleman?.current_status === json(currentStatus) && gentleman.distinctive_features === json(distinctiveFeatures),
    gentleman,
  );
  // The stored text should be ["clipped and precise"], brackets and quotes included.
  ok(
    'B4. the array column round-trips as a JSON array of ONE (not the bare string, not a char-split)',
    detective?.speech_patterns === json([speechPatterns]),
    detective,
  );
  // The list of "close" and "gaslit" becomes "close; gaslit", while the mood object keeps its
  // structure as JSON.
  ok(
    "B5. ★ AC-3 NOT CHARACTER-ONLY: a location's array-in-scalar joins and its object-in-scalar is JSON",
    street?.atmosphere === 'close; gaslit' && street.mood === json(mood),
    street,
  );
  const node = await getCharacter(graph, DETECTIVE);
  // The detective was given no currentStatus, so the second comparison covers an absent value:
  // both stores must return the same thing for it. Requiring the node first keeps a missing
  // character from passing.
  ok(
    'B6. ★ AC-4 GRAPH AND SQLITE AGREE on the coerced value (the asymmetry that hid this bug is closed)',
    !!node && node.runningThreads === detective?.running_threads && node.currentStatus === detective.current_status,
    pairs({ graph: node?.runningThreads, sqlite: detective?.running_threads }),
  );
  return `PAYLOAD_COERCE ${promoted} 0 — all assertions PASS`;
}

const OPTIONS: SelfCheckOptions = {
  name: 'PAYLOAD_COERCE',
  banner: 'PAYLOAD_COERCE smoke — the promotion-boundary coercion (20-01)',
  closing: CLOSINGS.ownLine,
};

/** Whatever shape a model gives a value, it fits its column, and the row and the graph hold the same. */
export const runPayloadCoerceSmoke = (): Promise<0 | 1> =>
  selfCheck(OPTIONS, (recorder) => {
    // Works on plain objects, so it comes before any series or graph is opened.
    checkRule(recorder);
    return withSeriesAndGraph((graph) => checkStored(recorder, graph));
  });
