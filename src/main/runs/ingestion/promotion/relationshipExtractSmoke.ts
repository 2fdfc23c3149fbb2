/*
 * Drives extraction and promotion over a two-section document with scripted ties, then asks the
 * database what rows and facts they left. The order in `check` carries the proof: profiles come
 * before promotion because a tie needs both its characters, approval comes between extraction and
 * promotion, and the queries about the first promotion come before a missing type is registered
 * and promotion runs again. The steps share one open series, so what one of them writes is there
 * for the next.
 */
import { CANDIDATE_TYPES, type FieldProvenanceEntry } from '../../../../shared/types/ingestion/extraction';
import type { PromotionSummary } from '../../../../shared/types/ingestion/promotion';
import { listFactsForSubject } from '../../../db/queries/facts/bibleFacts';
import { upsertCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { listCharacterRelationships } from '../../../db/queries/records/characters/characterRelationships';
import { addRelationshipType, relationshipTypeExists } from '../../../db/queries/records/vocabularies';
import { renderRelationshipVocabulary } from '../../../services/ai/extractionPrompt/systemBlocks';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { identityKey } from '../../../services/ingestion/findings/itemMerge';
import { runPromotion } from '../../../services/ingestion/promotion';
import { runExtraction } from '../../../services/ingestion/reading/extraction';
import { CLOSINGS } from '../../kit/closings';
import { pairs, type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import {
  approveAllPending,
  fp,
  item,
  phraseExtractor,
  revealed,
  seedDocument,
  slicesBack,
  withSeriesAndGraph,
} from '../kit';

const DETECTIVE = 'Ambrose Brannock';
const COMPANION = 'Dr. Tobias R. Penhallow';
const LANDLADY = 'Mrs Ormsby';
const BROTHER = 'Crispin Brannock';
/** No character bears this name. */
const ENEMY = 'Colonel Vargrave';

/**
 * These passages are pasted into TEXT and cited again as quotes, so both stay identical to the
 * letter, the line break in ROOMS included. A quote typed out separately could drift and stop
 * matching exactly.
 */
const FRIENDS = 'Brannock and Penhallow had been friends since the war';
const ROOMS = 'Mrs Ormsby who\nkept the rooms at Pellwood Row and employed the girl';
const FIRMEST = 'Brannock and Penhallow were the firmest of friends';
const ELDER = 'Crispin Brannock, the elder brother';

const TEXT = `# Pellwood Row — notes

## The Arrival
${FRIENDS}, and it was ${ROOMS}.

## The Brother
Whatever was said of them, ${FIRMEST}.
${ELDER}, seldom left his club.
`;

type Tie = readonly [from: string, to: string, type: string];

/**
 * FRIENDSHIP, EMPLOYMENT, SIBLINGS and MISQUOTED become rows at the first promotion. ENMITY names
 * someone without a profile, LODGING has a type that is not registered yet, and UNQUOTED is
 * claimed as revealed but brings no quote, so those three are declined.
 */
const FRIENDSHIP: Tie = [DETECTIVE, COMPANION, 'FRIEND_OF'];
const EMPLOYMENT: Tie = [LANDLADY, COMPANION, 'EMPLOYS'];
const ENMITY: Tie = [DETECTIVE, ENEMY, 'ENEMY_OF'];
const LODGING: Tie = [COMPANION, LANDLADY, 'LODGES_WITH'];
const SIBLINGS: Tie = [BROTHER, DETECTIVE, 'SIBLING_OF'];
const UNQUOTED: Tie = [BROTHER, COMPANION, 'KNOWS'];
const MISQUOTED: Tie = [COMPANION, BROTHER, 'KNOWS'];

/**
 * Provenance covers just the fields passed at the end; a value without an entry goes into the
 * payload unattested. The values are spread last, so one named `type` would replace that of the
 * triple.
 */
const tieItem = (title: string, [from, to, type]: Tie, values: object = {}, ...fields: FieldProvenanceEntry[]) =>
  item('relationship', title, { from, to, type, ...values }, fields);

/**
 * Each key is a phrase found once in TEXT, one per section. The lists hold 4 + 4 = 8 items, but
 * FRIENDSHIP stands in both, which leaves 7 distinct triples. The `since` of EMPLOYMENT has no
 * provenance entry, and check 5b rests on that gap.
 */
const ITEMS = {
  'since the war': [
    tieItem(
      'Old friends',
      FRIENDSHIP,
      { relation: 'the closest of friends', since: 'the war' },
      revealed('relation', FRIENDS),
      revealed('since', FRIENDS),
    ),
    tieItem(
      'In service',
      EMPLOYMENT,
      { relation: 'keeps her in service', since: 'the spring of eighty-one' },
      revealed('relation', ROOMS),
    ),
    tieItem('The feud', ENMITY, { relation: 'hunts him' }, revealed('relation', FRIENDS)),
    tieItem('The lodger', LODGING, { relation: 'takes rooms from her' }, revealed('relation', ROOMS)),
  ],
  'firmest of friends': [
    tieItem(
      'Firm friends',
      FRIENDSHIP,
      { relation: 'the closest of friends' },
      fp('relation', 'revealed', 'medium', { quote: FIRMEST }),
    ),
    tieItem(
      'The brothers',
      SIBLINGS,
      {
        history: ['the elder by seven years', 'seldom leaves the Larkspur'],
        dynamic: { surface: 'cool', beneath: 'deference' },
      },
      revealed('history', ELDER),
      fp('dynamic', 'revealed', 'medium', { quote: ELDER }),
    ),
    tieItem('A nod', UNQUOTED, { relation: 'nods to him at the club' }, fp('relation', 'revealed', 'high')),
    tieItem(
      'By sight',
      MISQUOTED,
      { relation: 'knows him by sight' },
      revealed('relation', 'they had met at the Larkspur Club in ninety-one'),
    ),
  ],
};

/**
 * All three parts must match, so a tie stored the wrong way round is not found.
 */
const rowOf = ([from, to, type]: Tie) =>
  listCharacterRelationships().find(
    ({ fromRef, toRef, relType }) => fromRef === from && toRef === to && relType === type,
  );
/**
 * Facts hang on the triple joined with bars, in the same order and spelling as the tuple; swapping
 * two names asks about another subject.
 */
const factsOf = (tie: Tie) => listFactsForSubject('relationship', tie.join('|'));
const factOf = (tie: Tie, field: string) => factsOf(tie).find((fact) => fact.field === field);

function checkVocabulary({ ok }: Recorder): void {
  ok(
    '1. AC-1 `relationship` is a CandidateType — so the forced tool can emit one',
    CANDIDATE_TYPES.includes('relationship'),
  );
  const vocabulary = renderRelationshipVocabulary();
  ok(
    '1b. AC-1 the vocabulary block is rendered FROM THE DATABASE, carrying the seeded tokens',
    ['FRIEND_OF', 'SIBLING_OF', 'EMPLOYS'].every((token) => vocabulary.includes(token)),
    pairs({ vocab: vocabulary.slice(0, 120) }),
  );
  // No tie here uses this type, so registering it leaves the later counts alone. It goes in as
  // `Haunts` and is looked for in capitals.
  addRelationshipType('Haunts');
  ok(
    '1c. AC-1 the vocabulary is DERIVED, not restated: a newly registered type appears without a code change',
    renderRelationshipVocabulary().includes('HAUNTS'),
    'a type registered at runtime did not reach the prompt',
  );
  // The title must not matter: were it part of the key, `Old friends` and `Firm friends` would
  // stay two candidates and approval would count 8 instead of 7.
  const keyOf = (tie: Tie) => identityKey(tieItem('a throwaway title', tie));
  const [key, reversed] = [keyOf(FRIENDSHIP), keyOf([COMPANION, DETECTIVE, 'FRIEND_OF'])];
  ok(
    '1d. AC-1 identityKey is the DIRECTED TRIPLE — direction and type are both part of identity',
    key === 'relationship::ambrose brannock|dr. tobias r. penhallow|FRIEND_OF' &&
      key !== reversed &&
      key !== keyOf([DETECTIVE, COMPANION, 'KNOWS']),
    `${key} vs reversed ${reversed}`,
  );
}

function checkWritten({ ok }: Recorder): void {
  const rows = listCharacterRelationships();
  ok(
    '3b. AC-2 exactly four durable rows, and the FRIEND_OF triple is one of them',
    rows.length === 4 && !!rowOf(FRIENDSHIP),
    pairs({ rows }),
  );
  // The empty defaults turn a missing fact into a failed check instead of a thrown error. Two
  // citations are expected because the merged candidate brings one quote from each section,
  // FRIENDS and FIRMEST.
  const { origin, evidence = [], context = [] } = factOf(FRIENDSHIP, 'relation') ?? {};
  ok(
    '4. AC-2 ★ the first REVEALED relationship fact this system can express, cited into the book',
    origin === 'revealed' &&
      context.length === 0 &&
      evidence.length === 2 &&
      evidence.every(({ locator }) => locator === 'exact'),
    pairs({ origin, citations: evidence }),
  );
  ok(
    "4b. AC-2 the stored quote IS the document's own text at the cited span",
    evidence.length > 0 && evidence.every(slicesBack),
    evidence,
  );
  // All seven ties are asked, the declined ones too, so that a fact written for a tie without a
  // row would be judged as well.
  const facts = [FRIENDSHIP, EMPLOYMENT, ENMITY, LODGING, SIBLINGS, UNQUOTED, MISQUOTED].flatMap(factsOf);
  // A revealed fact needs a passage, as evidence or as context; a fact of another origin needs
  // reasoning that is more than blanks.
  const bare = facts.filter((fact) =>
    fact.origin === 'revealed' ? fact.evidence.length + fact.context.length === 0 : !fact.reasoning.trim(),
  );
  ok('4c. AC-2 ZERO bare relationship facts', bare.length === 0, bare);
  const blessed = facts.filter((fact) => fact.origin === 'authored' || fact.ratified);
  ok(
    '5. AC-2 ★ NO LAUNDERING: zero `authored` and zero RATIFIED relationship facts — the tool blessed nothing',
    blessed.length === 0,
    blessed,
  );
  const employment = rowOf(EMPLOYMENT);
  ok(
    '5b. AC-2 the unattested value IS on the row but carries NO fact — a value without provenance is not canon',
    employment?.since === 'the spring of eighty-one' && !factOf(EMPLOYMENT, 'since'),
    pairs({ since: employment?.since }),
  );
  // The first half is needed: with no employment row at all the reversed one would be missing too,
  // and the check would pass on nothing.
  ok(
    '6. AC-2 ★ DIRECTION SURVIVES: Ormsby EMPLOYS Penhallow, stored in that order and not inverted',
    !!employment && !rowOf([COMPANION, LANDLADY, 'EMPLOYS']),
    pairs({ rows }),
  );
  // The two entries of the array are joined with a semicolon and a space; the object becomes its
  // JSON text, with the keys in the order that ITEMS gives them.
  const { history, dynamic } = rowOf(SIBLINGS) ?? {};
  ok(
    '7. AC-5 an ARRAY in a scalar column stored as a coerced string, not a bind failure',
    history === 'the elder by seven years; seldom leaves the Larkspur',
    pairs({ history }),
  );
  ok(
    '7b. AC-5 ★ an OBJECT in a scalar column is NOT "[object Object]" — the silent half of 20-01',
    dynamic === '{"surface":"cool","beneath":"deference"}',
    pairs({ dynamic }),
  );
}

function checkDeclined({ ok }: Recorder, { declined }: PromotionSummary): void {
  // The label of a decline is the triple joined with bars, the same form as the ref of a fact. A
  // tie that was not declined stays undefined here, and the optional chaining below then makes its
  // check fail.
  const [enmity, lodging, unquoted] = [ENMITY, LODGING, UNQUOTED].map((tie) =>
    declined.find(({ label }) => label === tie.join('|')),
  );
  ok(
    '8. AC-3 the unresolvable ref DECLINED, with the offending name SPOKEN',
    enmity?.reason === 'unresolvable-ref' && !!enmity.detail?.includes(ENEMY),
    enmity,
  );
  ok(
    '8b. AC-3 the declined tie wrote NOTHING — no row and no fact, asserted BY QUERY',
    !rowOf(ENMITY) && factsOf(ENMITY).length === 0,
  );
  ok(
    '8c. AC-3 the decline is labelled `relationship`, not the hardcoded `containment` it used to be',
    enmity?.subjectKind === 'relationship',
    enmity,
  );
  ok(
    '9. AC-4 the unregistered type DECLINED, with the proposed token NAMED',
    lodging?.reason === 'unregistered-type' && !!lodging.detail?.includes('LODGES_WITH'),
    lodging,
  );
  // This holds until `check` registers the type itself, so it has to run before that.
  ok('9b. AC-4 MAP-ONLY: extraction minted NO vocabulary row', !relationshipTypeExists('LODGES_WITH'));
  // A row here would mean that it was written before the citation was looked at.
  ok(
    '10. AC-2 the QUOTELESS tie DECLINED — and, the ordering proof, left NO ROW behind',
    unquoted?.reason === 'uncitable' && !rowOf(UNQUOTED),
    unquoted,
  );
  // Both lists are taken together, so the citation counts wherever it was filed. Equality with the
  // single word also proves that there is just one.
  const { evidence = [], context = [] } = factOf(MISQUOTED, 'relation') ?? {};
  const locators = [...evidence, ...context].map(({ locator }) => locator);
  ok(
    '10b. AC-2 ★ EXACT vs APPROXIMATE: an unmatched quote promotes as `human_review`, never `exact`',
    !!rowOf(MISQUOTED) && locators.join() === 'human_review',
    pairs({ locators }),
  );
}

async function check(recorder: Recorder, graph: GraphClient): Promise<string> {
  const { ok } = recorder;
  checkVocabulary(recorder);
  // ENEMY is left out, which is what makes ENMITY unresolvable.
  for (const name of [DETECTIVE, COMPANION, LANDLADY, BROTHER]) upsertCharacterProfile({ name });
  const book = { title: 'Pellwood Row', logline: 'Two friends, a landlady and a brother.' };
  await runExtraction(seedDocument('Pellwood Row notes', TEXT), { extractor: phraseExtractor(ITEMS), book });
  const approved = approveAllPending();
  ok(
    '2. AC-2 ★ CORROBORATION NOT FRAGMENTATION: 8 emitted items collapse to 7 candidates on the triple',
    approved === 7,
    `approved=${approved} (expected 7 — the two Brannock/Penhallow phrasings must merge)`,
  );
  const first = await runPromotion(graph);
  ok(
    '3. AC-2 four ties promoted, three DECLINED, and — the load-bearing clause — ZERO ERRORS',
    first.promoted === 4 && first.declined.length === 3 && first.errors.length === 0,
    first,
  );
  // Both must come before the second promotion, which adds the LODGING row: five rows would then
  // stand where four are expected.
  checkWritten(recorder);
  checkDeclined(recorder, first);

  addRelationshipType('Lodges with');
  // One is expected and not five, since the four ties already promoted are not counted again.
  // Nothing is extracted between the two runs, so it is the candidate approved earlier that goes
  // through.
  const second = await runPromotion(graph);
  ok(
    '11. AC-4 ★ after registering the type, the SAME candidate promotes on a re-run — $0, no re-extraction',
    second.promoted === 1 && !!rowOf(LODGING),
    second,
  );
  ok(
    '11b. AC-4 the two genuinely-unfixable ties are STILL declined — a decline is not a one-off',
    second.declined.length === 2 && second.errors.length === 0,
    second,
  );
  return `RELATIONSHIP_EXTRACT ${first.promoted} promoted, ${first.declined.length} declined, ${first.factsWritten} facts — all assertions PASS`;
}

const OPTIONS: SelfCheckOptions = {
  name: 'RELATIONSHIP_EXTRACT',
  banner: '\nRELATIONSHIP_EXTRACT — the tie the prose states (20-07)\n',
  closing: CLOSINGS.ownLine,
};

/** A tie that the prose states arrives with its passages, or is held back with its reason and leaves nothing. */
export const runRelationshipExtractSmoke = (): Promise<0 | 1> =>
  selfCheck(OPTIONS, (recorder) => withSeriesAndGraph((graph) => check(recorder, graph)));
