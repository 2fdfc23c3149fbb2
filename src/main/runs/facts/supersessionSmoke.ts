/*
 * Takes one imported character and two of the author's own through a series of edits and checks
 * what the archive keeps of each replaced value and what the live facts look like afterwards. The
 * steps build on one another: seedImported lays down the facts, checkOverride replaces two of
 * them, checkDrift replaces a list, and checkChains replaces the occupation once more. The last
 * step then expects exactly four records for the imported character, so an edit added to an
 * earlier step changes its counts.
 */
import type { BibleActor } from '../../../shared/types/facts/bible';
import type { BibleFact } from '../../../shared/types/facts/facts';
import { upsertFact } from '../../db/queries/facts/bibleFacts';
import { assembleSupersededFor, countSupersededFor } from '../../db/queries/facts/supersededQueries';
import { upsertCharacterProfile } from '../../db/queries/records/characters/characterProfiles';
import { archiveNonFactDrift, recordAuthoredOverrides } from '../../services/facts/authoredWrites';
import { assembleBibleFacts } from '../../services/facts/bibleFacts';
import { type CitedText, storeText } from '../kit/citedText';
import { CLOSINGS } from '../kit/closings';
import { type Recorder, selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';

/** A value that an edit replaces goes to the archive with all that spoke for it, before the new one takes its place. */

const IMPORTED = 'Imported Kellow';
const OWN = 'My Own Character';
const RETCONNED = 'Retconned Character';
const OCCUPATION = 'consulting detective';
const FLAW = 'arrogance tempered by genius';
const TEXT = `Of all who came to Harbour Street, Thaddeus Kellow was the one ${OCCUPATION}.
He was a man of ${FLAW}, and he spoke in clipped, precise sentences.
`;
const HUMAN: BibleActor = 'human';

const authored = (subjectRef: string, field: string, assertedValue: string): BibleFact =>
  upsertFact({ subjectKind: 'character', subjectRef, field, assertedValue, origin: 'authored', confidence: 'high' });

/**
 * Records the override alone and leaves the stored profile as it was; the checks here look at
 * facts and archive, not at the profile. The unchanged name goes along with the edited fields.
 */
const edit = (name: string, values: Record<string, string>): number =>
  recordAuthoredOverrides('character', name, { name, ...values }, HUMAN);

/**
 * Gives back how many values were archived: 1 for the replaced list in check 8, 0 for the equal
 * one in 8c.
 */
const drift = (name: string, from: string[], to: string[]): number =>
  archiveNonFactDrift('character', name, { name, speechPatterns: from }, { name, speechPatterns: to }, HUMAN);

const ledgerOf = (name: string) => assembleSupersededFor('character', name);
const replaced = (name: string, field: string) => ledgerOf(name).records.filter((record) => record.field === field);
const liveFact = (name: string, field: string) =>
  assembleBibleFacts('character', name).facts.find((fact) => fact.field === field);

/**
 * Gives the character fields of different standing: an occupation with a citation and a context
 * row, a flaw with one citation, a motivation that is the author's own, and a list without a fact.
 * That makes the three facts of check 1.
 */
function seedImported(text: CitedText): void {
  const speechPatterns = ['clipped', 'precise'];
  const values = { occupation: OCCUPATION, fatalFlaw: 'arrogance', coreMotivation: 'to be proven right' };
  upsertCharacterProfile({ name: IMPORTED, ...values, speechPatterns });
  const revealed = { subjectKind: 'character', subjectRef: IMPORTED, origin: 'revealed' } as const;
  const evidence = [text.cite(OCCUPATION), text.behind(0, 80)];
  upsertFact({ ...revealed, field: 'occupation', assertedValue: OCCUPATION, confidence: 'high', evidence });
  const flaw = { field: 'fatalFlaw', assertedValue: 'arrogance', confidence: 'medium' } as const;
  upsertFact({ ...revealed, ...flaw, evidence: [text.cite(FLAW)] });
  authored(IMPORTED, 'coreMotivation', 'to be proven right');
}

function checkOverride({ ok }: Recorder, text: CitedText): void {
  // Read before the edit, because the edit replaces these facts. Check 3 needs the id of the old
  // occupation, and check 7 the earlier counts.
  const before = assembleBibleFacts('character', IMPORTED);
  const source = before.facts.find((fact) => fact.field === 'occupation');
  const passages = [source?.evidence.length, source?.context.length];
  ok(
    '1. the imported occupation stands in canon on one citation and one context row',
    before.facts.length === 3 && source?.inCanon === true && source.origin === 'revealed' && String(passages) === '1,1',
    { facts: before.facts.length, inCanon: source?.inCanon, passages },
  );

  // Sends three fields as a form would, but fatalFlaw with the value it already has. Check 6 asks
  // that it leave no record.
  const overridden = edit(IMPORTED, {
    occupation: 'barista in modern Seattle',
    fatalFlaw: 'arrogance',
    coreMotivation: 'to make a decent flat white',
  });
  const live = liveFact(IMPORTED, 'occupation');
  ok(
    "2. the author's value stands now, as the author's",
    live?.assertedValue === 'barista in modern Seattle' && live.origin === 'authored',
    { overridden, value: live?.assertedValue, origin: live?.origin },
  );

  const [record] = replaced(IMPORTED, 'occupation');
  // The empty object stands in for a missing record, so the check fails with undefined values and
  // does not throw while they are taken apart.
  const { supersededValue, origin, confidence, inCanon, ratified, sourceFactId, supersededBy } = record ?? {};
  const isWhole = origin === 'revealed' && confidence === 'high' && inCanon === true && ratified === false;
  ok(
    '3. the replaced value is archived with everything that was known of it',
    supersededValue === OCCUPATION && isWhole && sourceFactId === source?.id && supersededBy === HUMAN,
    { supersededValue, origin, inCanon, sourceMatches: sourceFactId === source?.id },
  );
  const citation = record?.evidence[0];
  const context = record?.context[0];
  // The same counts as the live fact had in check 1. Had the passages been dropped before the
  // value was archived, there would be none left to carry over.
  const carried = [record?.evidence.length, record?.context.length];
  ok('4. it was archived before its passages were dropped', String(carried) === '1,1', carried);
  const expected = text.cite(OCCUPATION);
  // Only the keys of the expected citation are compared, so further fields on the archived one do
  // no harm.
  const isVerbatim = Object.entries(expected).every(
    ([key, value]) => citation?.[key as keyof typeof expected] === value,
  );
  ok('4b. the citation is carried word for word', isVerbatim, { citation, expected });
  ok('4c. a context row never turns into a citation', context?.locator === 'context' && context.quote === '', context);

  const [motive] = replaced(IMPORTED, 'coreMotivation');
  const archived = ledgerOf(IMPORTED).records.map(({ field }) => field);
  ok("5. the author's own earlier value is archived too", motive?.supersededValue === 'to be proven right', archived);
  const isCanon = motive?.origin === 'authored' && motive.inCanon === true;
  ok('5b. it is archived as hers, and as canon', isCanon, { origin: motive?.origin, inCanon: motive?.inCanon });
  ok('6. a field that was sent unchanged archives nothing', !archived.includes('fatalFlaw'), archived);

  const after = assembleBibleFacts('character', IMPORTED);
  // Pairs the number of facts with the number in canon, before and after. An edit replaces a fact
  // in its place, so neither may change, however many records the archive gains.
  const counts = [before, after].map((view) => [view.facts.length, view.canonicalCount]);
  const isApart = after.facts.every((fact) => fact.subjectRef === IMPORTED && fact.assertedValue !== OCCUPATION);
  ok('7. the live facts know nothing of the archive', String(counts[0]) === String(counts[1]) && isApart, counts);
}

function checkDrift({ ok }: Recorder): void {
  const count = drift(IMPORTED, ['clipped', 'precise'], ['rambling']);
  const [record] = replaced(IMPORTED, 'speechPatterns');
  // Each must be null, which says that the source is unknown. A missing record would give
  // undefined and fail the strict comparison.
  const known = [record?.origin, record?.confidence, record?.inCanon];
  ok(
    '8. a replaced list is archived as it was, and its source is not made up',
    count === 1 &&
      record?.supersededValue === '["clipped","precise"]' &&
      known.every((value) => value === null) &&
      record.supersededBy === HUMAN,
    { count, value: record?.supersededValue, origin: record?.origin },
  );
  const fields = assembleBibleFacts('character', IMPORTED).facts.map((fact) => fact.field);
  ok('8b. a list still gets no fact', !fields.includes('speechPatterns'), fields);
  // The two lists are separate arrays with equal content, so they have to be compared by what they
  // hold and not by identity.
  ok(
    '8c. a list that stayed the same archives nothing',
    drift(IMPORTED, ['clipped', 'precise'], ['clipped', 'precise']) === 0,
  );

  // This character has both a fact and a list, but only the list is changed. The single record
  // counted must therefore be the list, and the occupation stays out of the archive.
  upsertCharacterProfile({ name: OWN, speechPatterns: ['mine'] });
  authored(OWN, 'occupation', 'novelist');
  const ownCount = drift(OWN, ['mine'], ['changed']);
  const stored = countSupersededFor('character', OWN);
  ok('9. work that is purely hers is archived as well', ownCount === 1 && stored === 1, stored);
  const [own] = ledgerOf(OWN).records;
  const isBare = own?.supersededValue === '["mine"]' && own.origin === null && own.inCanon === null;
  ok('9b. with its value and nothing invented', isBare, { value: own?.supersededValue, origin: own?.origin });
}

/**
 * Returns the number of records of the imported character for the closing line of the run.
 */
function checkChains({ ok }: Recorder, text: CitedText): number {
  const reread = `${OCCUPATION}, re-extracted`;
  const found = { field: 'occupation', assertedValue: reread, origin: 'revealed', confidence: 'high' } as const;
  // Sets the fact directly and not through an edit, so 'barista in modern Seattle' leaves no
  // record when it gives way. The edit that follows archives the re-read value, and check 10
  // therefore expects two values, not three.
  upsertFact({ subjectKind: 'character', subjectRef: IMPORTED, ...found, evidence: [text.cite(OCCUPATION)] });
  edit(IMPORTED, { occupation: 'barista, again' });
  const values = replaced(IMPORTED, 'occupation').map((record) => record.supersededValue);
  ok('10. replaced a second time, a field has two records', values.sort().join() === `${OCCUPATION},${reread}`, values);

  // Four records over three fields: occupation twice, coreMotivation once and speechPatterns once.
  const { records, fieldsWithHistory } = ledgerOf(IMPORTED);
  const isOwn = records.every((record) => record.subjectRef === IMPORTED);
  ok(
    '11. the archive of one subject holds its own records only',
    records.length === 4 && fieldsWithHistory === 3 && isOwn,
    {
      records: records.length,
      fieldsWithHistory,
    },
  );
  // With the time first and the id after it, sorting as text and reversing gives the order the
  // archive must already have.
  const places = records.map((record) => `${record.supersededAt}|${record.id}`);
  ok(
    '11b. newest first, the id deciding within one second',
    places.join() === [...places].sort().reverse().join(),
    places,
  );

  upsertCharacterProfile({ name: RETCONNED, coreMotivation: 'v1' });
  authored(RETCONNED, 'coreMotivation', 'v1');
  // Each edit archives what the one before it set: the first puts away v1, the second v2, and v3
  // is left as the live fact.
  edit(RETCONNED, { coreMotivation: 'v2' });
  edit(RETCONNED, { coreMotivation: 'v3' });
  const chain = ledgerOf(RETCONNED);
  const earlier = chain.records.map((record) => record.supersededValue).sort();
  const value = liveFact(RETCONNED, 'coreMotivation')?.assertedValue;
  ok(
    '12. a chain of edits keeps every earlier value',
    earlier.join() === 'v1,v2' && chain.fieldsWithHistory === 1 && value === 'v3',
    { earlier, value },
  );
  return records.length;
}

export const runSupersessionSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'SUPERSESSION', closing: CLOSINGS.ownLine }, (recorder) =>
    withEmptySeries(() => {
      // Stored before anything else, because the seeding and the later checks cite from it.
      const text = storeText('Imported canon', TEXT, 'supersession-smoke-doc');
      seedImported(text);
      checkOverride(recorder, text);
      checkDrift(recorder);
      // The last group of checks runs while this message is being put together, so it still comes
      // after checkDrift, whose list record it counts.
      return `SUPERSESSION ${checkChains(recorder, text)} — all assertions PASS`;
    }),
  );
