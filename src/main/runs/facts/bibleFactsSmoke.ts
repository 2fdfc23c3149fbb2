/*
 * Drives the writing, refusing, ageing and rewriting of facts about one character, and reports
 * each outcome through the recorder. Facts go in through upsertFact, and assembleBibleFacts then
 * compares them with the character's own row. The steps share one database and need their order:
 * checkSources leaves three facts, checkRefusals must leave that number alone, checkStaleness
 * edits the row and puts it back, and checkRewriting replaces the claim of the inferred fact that
 * checkSources returned.
 */
import type { BibleFact, BibleFactsView } from '../../../shared/types/facts/facts';
import {
  countEvidence,
  countFacts,
  type FactInput,
  getFact,
  setFactRatified,
  upsertFact,
} from '../../db/queries/facts/bibleFacts';
import { upsertCharacterProfile } from '../../db/queries/records/characters/characterProfiles';
import { assembleBibleFacts } from '../../services/facts/bibleFacts';
import { CLOSINGS } from '../kit/closings';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';

const QUILLON = 'Isolde Quillon';
/**
 * Row and facts take their values from here, so they agree until a check edits the row. The age
 * fact repeats '33' by hand, so a change here must be made there too.
 */
const record = {
  name: QUILLON,
  occupation: 'consulting detective',
  fatalFlaw: 'takes sentiment for weakness',
  age: '33',
};
/**
 * The offsets need not fit the quote: the 27 characters of 'I am a consulting detective' are given
 * the span 4120 to 4180.
 */
const quoted = (quote: string, charStart: number, charEnd: number) => ({
  documentId: 'a-document-nobody-stored',
  quote,
  charStart,
  charEnd,
});

const factOf = (
  field: string,
  assertedValue: string,
): Pick<FactInput, 'subjectKind' | 'subjectRef' | 'field' | 'assertedValue'> => ({
  subjectKind: 'character',
  subjectRef: QUILLON,
  field,
  assertedValue,
});

/**
 * Counts any throw as a refusal, whatever its cause. An input that gets through stays written,
 * which the counts in checkRefusals would show as well.
 */
const isRefused = (input: FactInput): boolean => {
  try {
    upsertFact(input);
    return false;
  } catch {
    return true;
  }
};

/**
 * Both writes of this field spread this object first, so that they name the same subject and
 * field, and the second can override value and confidence.
 */
const flaw = { ...factOf('fatalFlaw', record.fatalFlaw), origin: 'inferred', confidence: 'medium' } as const;

const staleOf = (facts: BibleFact[], field: string) => facts.find((fact) => fact.field === field)?.stale;

function checkSources({ ok }: Recorder): BibleFact {
  const revealed = upsertFact({
    ...factOf('occupation', record.occupation),
    origin: 'revealed',
    confidence: 'high',
    evidence: [quoted('I am a consulting detective', 4120, 4180)],
  });
  ok(
    '1. revealed fact persists with its citation, ratified=0',
    revealed.origin === 'revealed' &&
      !revealed.ratified &&
      revealed.evidence.length === 1 &&
      revealed.evidence[0]?.charStart === 4120,
    revealed,
  );

  const inferred = upsertFact({
    ...flaw,
    reasoning: 'She turns away whenever anyone weeps.',
    evidence: [quoted('she looked at the rain', 9000, 9030), quoted('she was already gone', 12000, 12056)],
  });
  const isReasoned = inferred.origin === 'inferred' && !inferred.ratified && inferred.reasoning !== '';
  // Reading the revealed fact again shows that the two new passages did not end up with it: two
  // here, still one there.
  ok(
    '2. inferred fact persists with reasoning + its OWN 2 passages (independent of the revealed one)',
    isReasoned && inferred.evidence.length === 2 && getFact(revealed.id)?.evidence.length === 1,
    inferred,
  );

  const authored = upsertFact({ ...factOf('age', '33'), origin: 'authored', confidence: 'high' });
  ok(
    '3. authored fact lands ratified=1 with no evidence and no reasoning',
    authored.ratified && authored.evidence.length === 0,
    authored,
  );
  return inferred;
}

function checkRefusals({ ok }: Recorder): void {
  const before = [countFacts(), countEvidence()];
  const bare = { ...factOf('moralCode', 'the truth first'), origin: 'revealed', confidence: 'high' } as const;
  // Taking the offsets out leaves a citation without those keys, which is not the same as one that
  // spans 0 to 0.
  const { charStart, charEnd, ...unplaced } = quoted('the truth first', 0, 0);
  const notRefused = 'expected a throw, got none';
  ok('4. revealed fact with ZERO evidence is REJECTED', isRefused({ ...bare, evidence: [] }), notRefused);
  ok(
    '5. revealed fact whose evidence has NO span is REJECTED',
    isRefused({ ...bare, evidence: [unplaced] }),
    notRefused,
  );
  // Three blanks rather than an empty string, so a test of bare length would let this through.
  ok(
    '6. inferred fact with EMPTY reasoning is REJECTED',
    isRefused({ ...bare, origin: 'inferred', reasoning: '   ' }),
    notRefused,
  );
  // Arrays compare by identity, hence the strings below: three facts and three citations so far
  // give '3,3' on both sides.
  const after = [countFacts(), countEvidence()];
  ok(
    '4–6b. ROLLBACK: the three rejections wrote NOTHING (no bare fact, no orphan citation)',
    String(before) === String(after),
    `${before} → ${after}`,
  );
}

function checkStaleness({ ok }: Recorder): void {
  const baseline = assembleBibleFacts('character', QUILLON);
  const { staleCount, uncheckableCount } = baseline;
  ok(
    '7a. BASELINE: facts agree with the live row → staleCount=0 (proves the detector is not always-true)',
    baseline.facts.length === 3 && staleCount === 0 && uncheckableCount === 0,
    { staleCount, uncheckableCount },
  );

  upsertCharacterProfile({ ...record, occupation: 'private investigator' });
  const drifted = assembleBibleFacts('character', QUILLON);
  const isTold = drifted.staleCount === 1 && staleOf(drifted.facts, 'occupation') === true;
  ok(
    '7b. STALE detected: the EDITED field drifts (stale=true, staleCount=1) — its NEIGHBOURS do not',
    isTold && staleOf(drifted.facts, 'fatalFlaw') === false,
    `staleCount=${drifted.staleCount}`,
  );

  // Puts the row back, or occupation would still be stale when the roll-up expects a staleCount of
  // 0.
  upsertCharacterProfile(record);
  const voice = {
    subjectKind: 'role',
    subjectRef: 'narrator-voice',
    field: 'content',
    assertedValue: 'wry',
  } as const;
  upsertFact({ ...voice, origin: 'authored', confidence: 'high' });
  const ofVoice = assembleBibleFacts('role', 'narrator-voice');
  const isUnknown = ofVoice.facts[0]?.stale === null && ofVoice.uncheckableCount === 1 && ofVoice.staleCount === 0;
  ok(
    '8. UNCHECKABLE: a fact about a role without a record is neither stale nor fresh (stale=null)',
    isUnknown,
    ofVoice,
  );
}

function checkRewriting({ ok }: Recorder, inferred: BibleFact): BibleFactsView {
  const vouched = setFactRatified(inferred.id, true, 'human');
  const claimOf = (fact: BibleFact | null) =>
    JSON.stringify([fact?.origin, fact?.confidence, fact?.assertedValue, fact?.evidence]);
  ok(
    '9. RATIFY: ratified→1 while origin/confidence/assertedValue/evidence stay byte-identical',
    vouched?.ratified === true && claimOf(vouched) === claimOf(inferred),
    vouched,
  );

  const secondThought = 'cannot leave a question alone';
  // The row moves to the new value too; were it left as it was, the rewritten fact would disagree
  // with it and the roll-up would count one stale.
  upsertCharacterProfile({ ...record, fatalFlaw: secondThought });
  const factsBefore = countFacts();
  const rewritten = upsertFact({
    ...flaw,
    assertedValue: secondThought,
    confidence: 'high',
    reasoning: 'She goes back for the letter although the house is on fire.',
    evidence: [quoted('she went back in', 15000, 15060)],
  });
  // Evidence is replaced, not added to: of two old passages and one new, one must remain, where
  // appending would give three.
  const isOne = countFacts() === factsBefore && rewritten.id === inferred.id && rewritten.evidence.length === 1;
  const view = assembleBibleFacts('character', QUILLON);
  const flaws = view.facts.filter((fact) => fact.field === 'fatalFlaw').length;
  ok(
    '10. UPSERT: one fact per field (no duplicate), evidence 2→1, ratified RESET to 0 for the new claim',
    isOne && !rewritten.ratified && flaws === 1,
    rewritten,
  );

  const { facts, ...counts } = view;
  // The text match depends on the order of the keys as well as on the numbers. The narrator fact
  // is authored too but belongs to another subject, so authored stays at 1.
  const origins = JSON.stringify(counts.byOrigin) === '{"authored":1,"imported":0,"revealed":1,"inferred":1}';
  const isCounted = facts.length === 3 && counts.unratifiedCount === 2 && counts.staleCount === 0;
  ok(
    'roll-up: 3 Quillon facts — byOrigin {revealed:1, inferred:1, authored:1}, unratified=2, stale=0',
    origins && isCounted && counts.uncheckableCount === 0,
    counts,
  );
  return view;
}

const RUN: SelfCheckOptions = {
  name: 'BIBLE_FACTS',
  banner: 'BIBLE_FACTS smoke — field-level provenance (17-01)',
  closing: CLOSINGS.ownLine,
};

/** Where every value of the bible comes from, and whether it still agrees with the record. */
export const runBibleFactsSmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, (recorder) =>
    withEmptySeries(() => {
      upsertCharacterProfile(record);
      const inferred = checkSources(recorder);
      checkRefusals(recorder);
      checkStaleness(recorder);
      const { facts, unratifiedCount } = checkRewriting(recorder, inferred);
      return `BIBLE_FACTS ${facts.length} ${unratifiedCount} — all assertions PASS`;
    }),
  );
