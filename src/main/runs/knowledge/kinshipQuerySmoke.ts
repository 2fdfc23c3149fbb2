/*
 * Seeds a series database with a small cast and its ties, then asks kinship questions of it and
 * compares answers and audits with fixed expectations. `runKinshipQuerySmoke` writes profiles and
 * ties first, takes the headline answer, and hands it to the check functions, several of which
 * read only its audit. The order of the checks matters: `checkDeclined` adds one more character,
 * so the headline must be taken before it. `checkRoutes` returns its cycle answer, which
 * `checkAnswers` reuses. Most expected numbers are counts over `CAST` and `TIES`, so a new row in
 * either can change them.
 */
import type { KinshipQuerySpec, KinshipStep } from '../../../shared/types/knowledge/kinshipQuery';
import { upsertCharacterProfile } from '../../db/queries/records/characters/characterProfiles';
import { upsertCharacterRelationship } from '../../db/queries/records/characters/characterRelationships';
import { assembleKinshipQuery } from '../../services/knowledge/kinshipQuery';
import { CLOSINGS } from '../kit/closings';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { withSeriesFile } from '../kit/series';

/**
 * An omitted occupation is stored as an empty string and an empty gender counts as unknown. Check
 * 2c expects exactly these 16 characters, and check 2 expects Kit Holder to be the one person
 * whose gender is missing, so a new row has to be reflected there.
 */
const CAST: [name: string, gender: string, occupation?: string][] = [
  ['Mary Ingles', 'FEMALE'],
  ['John Holder', 'MALE', 'banker'],
  ['Alice Holder', 'FEMALE'],
  ['Emma Holder', 'FEMALE'],
  ['Nell Holder', 'FEMALE'],
  ['Dr. Grace Vane', 'FEMALE', 'consulting doctor'],
  ['Kit Holder', ''],
  ['Kip Holder', 'MALE'],
  ['Rex Loveless', 'MALE'],
  ['Iris Loveless', 'FEMALE'],
  ['Ada Cycle', 'FEMALE'],
  ['Bea Cycle', 'FEMALE'],
  ['Dia Split', 'FEMALE'],
  ['Lef Split', 'FEMALE'],
  ['Rig Split', 'FEMALE'],
  ['Bot Split', 'FEMALE'],
];

/**
 * Each row reads as a sentence: subject, type, object. Mary's descent is stored from the child's
 * side (`CHILD_OF`), so the headline can be answered only by reading those ties in reverse. Kit is
 * married so that the missing gender alone leaves that question open. Mary's three ties, to John,
 * Alice and Dr. Vane, give the path counts in checks 9a and 10.
 */
const TIES = [
  ['Mary Ingles', 'SPOUSE_OF', 'John Holder'],
  ['Alice Holder', 'CHILD_OF', 'Mary Ingles'],
  ['Emma Holder', 'CHILD_OF', 'Alice Holder'],
  ['Nell Holder', 'CHILD_OF', 'Emma Holder'],
  ['Nell Holder', 'SPOUSE_OF', 'Dr. Grace Vane'],
  ['Mary Ingles', 'FRIEND_OF', 'Dr. Grace Vane'],
  ['Kit Holder', 'SPOUSE_OF', 'Kip Holder'],
  ['Rex Loveless', 'LOVES', 'Iris Loveless'],
  ['Ada Cycle', 'PARENT_OF', 'Bea Cycle'],
  ['Bea Cycle', 'PARENT_OF', 'Ada Cycle'],
  // A type that no vocabulary has, and a character that no one wrote.
  ['Ada Cycle', 'BONDMATE_OF', 'Bea Cycle'],
  ['Dia Split', 'PARENT_OF', 'Lef Split'],
  ['Dia Split', 'PARENT_OF', 'Rig Split'],
  ['Lef Split', 'PARENT_OF', 'Bot Split'],
  ['Rig Split', 'PARENT_OF', 'Bot Split'],
  ['Ghost Person', 'KNOWS', 'Rex Loveless'],
] as const;

const person = (name: string, gender: string, occupation = '') => upsertCharacterProfile({ name, gender, occupation });

/**
 * A string is shorthand for a step that accepts one type. An object overrides just the defaults it
 * names, so a step given by category keeps an empty `types` list.
 */
const step = (given: Partial<KinshipStep> | string): KinshipStep => ({
  types: [],
  category: null,
  followImplied: false,
  where: null,
  ...(typeof given === 'string' ? { types: [given] } : given),
});

/**
 * The default `maxPaths` of 0 sets no cap here: check 3 relies on it to get both paths of the
 * diamond, while check 11 passes 1 to force a cut.
 */
const ask = (spec: Partial<KinshipQuerySpec>) =>
  assembleKinshipQuery({ start: null, startTie: null, steps: [], maxPaths: 0, ...spec });

/**
 * The start is matched by a fragment of a name, so it must be specific enough: "Iris" selects one
 * character, whereas "Holder" would select six of the cast.
 */
const from = (nameContains: string, ...steps: (Partial<KinshipStep> | string)[]): Partial<KinshipQuerySpec> => ({
  start: { nameContains },
  steps: steps.map(step),
});

/** Which married woman has a great-grandchild who is married to a doctor? */
const HEADLINE: Partial<KinshipQuerySpec> = {
  start: { gender: 'FEMALE' },
  startTie: step('SPOUSE_OF'),
  steps: [
    ...Array.from({ length: 3 }, () => step('PARENT_OF')),
    step({ types: ['SPOUSE_OF'], where: { occupationContains: 'doctor' } }),
  ],
};

/**
 * Taken from `ask` itself, so the checks follow the service's result type without naming it.
 */
type Answer = ReturnType<typeof ask>;
const namesOf = ({ matches }: Answer): string => matches.map((match) => match.name).join(', ');

/**
 * A match is a starting character, and its paths lead to the people reached. Here that is Mary to
 * Alice to Emma to Nell to Dr. Vane. The optional chaining lets an empty answer fail the checks
 * below instead of throwing, so the rest of the run still reports.
 */
function checkChain({ matches: [match, ...others], audit }: Answer, { ok }: Recorder): void {
  const path = match?.paths[0];
  const terms = path?.hops.map((hop) => hop.term);
  const [first] = path?.hops ?? [];
  ok(
    '1. ★ the four-hop chain returns exactly one answer',
    match?.name === 'Mary Ingles' && others.length === 0,
    match?.name ?? '(none)',
  );
  ok(
    '1a. ★ she is called "Wife" — SPOUSE_OF read through her OWN gender, not "Spouse"',
    match?.term === 'Wife',
    `term=${match?.term}`,
  );
  ok(
    '1b. the path is four hops, ending on the doctor',
    match?.paths.length === 1 && path?.hops.length === 4 && path.end === 'Dr. Grace Vane',
    `hops=${path?.hops.length} end=${path?.end}`,
  );
  // Mary, Alice and Emma are each worded as the mother of the next person, and Nell as the wife of
  // the doctor. Wording every hop from the starting character would lose that last change.
  ok('1c. ★ every hop is worded from ITS OWN subject', terms?.join() === 'Mother,Mother,Mother,Wife', terms);
  // The stored row is "Alice CHILD_OF Mary", and the walk goes from Mary to Alice, so the hop
  // keeps the stored type beside the type it was read as.
  ok(
    '1d. stored CHILD_OF is READ as PARENT_OF (the inverse resolved, not restated)',
    first?.storedType === 'CHILD_OF' && first.readType === 'PARENT_OF',
    `stored=${first?.storedType} read=${first?.readType}`,
  );

  // Taking the first entry and the rest apart proves both that Kit is listed and that nobody else
  // is. Step 0 is the filter on the starting character, before any hop.
  const [unknown, ...more] = audit.unresolved;
  const isKit = unknown?.name === 'Kit Holder' && unknown.step === 0 && unknown.reason === 'gender-unknown';
  ok(
    '2. ★ the ungendered character is NOT silently excluded — they are NAMED',
    isKit && more.length === 0,
    audit.unresolved,
  );
  ok(
    '2a. and they are NOT in the matches',
    match?.name !== 'Kit Holder' && others.every(({ name }) => name !== 'Kit Holder'),
  );
  ok('2b. the count a UI shows beside the answer', audit.unresolvedCount === 1, audit.unresolvedCount);
  // The count shows that the whole cast was looked at, John included. His absence from the
  // unresolved list therefore means that he was judged and rejected, not skipped.
  ok(
    '2c. CONTROL — a known gender that fails the filter is a DEFINITE no, never "unresolved"',
    audit.charactersConsidered === 16 && audit.unresolved.every(({ name }) => name !== 'John Holder'),
    `considered=${audit.charactersConsidered}`,
  );
}

/**
 * Saves a 17th character, so any answer taken from here on is drawn from a larger cast than the
 * headline was.
 */
function checkDeclined({ ok }: Recorder): void {
  person('Pat Holder', 'PREFER_NOT_TO_SAY');
  const { matches, audit } = ask({ start: { gender: 'FEMALE' } });
  const unresolved = audit.unresolved.map(({ name }) => name);
  // Pat must be missing from both lists: a match would treat the refusal as female, and an
  // unresolved entry would treat it as a missing value.
  const isNowhere = ![...unresolved, ...matches.map(({ name }) => name)].includes('Pat Holder');
  ok(
    '2d. ★ "declined to say" is a VALUE, not an unknown — it fails the filter definitively',
    isNowhere,
    `unresolved=${unresolved}`,
  );
}

/**
 * The two questions have the same shape, two `PARENT_OF` steps, but different graphs. Dia reaches
 * Bot through Lef and through Rig, which is one match with two paths. Ada reaches Bea and would
 * then return to Ada, which is already on the path, so that route is dropped and counted once.
 */
function checkRoutes({ ok }: Recorder): Answer {
  const diamond = ask(from('Dia Split', 'PARENT_OF', 'PARENT_OF'));
  const paths = diamond.matches[0]?.paths ?? [];
  // Two distinct first stops show that the paths are different routes and not one route listed
  // twice.
  const middles = new Set(paths.map((path) => path.hops[0]?.to));
  const counts = `matches=${diamond.matches.length} paths=${paths.length}`;
  ok(
    '3. ★ BOTH routes of a diamond survive — a repeated NODE is not a cycle',
    diamond.matches.length === 1 && paths.length === 2,
    counts,
  );
  ok(
    '3a. both routes end at the same person, via different middles',
    paths.every((path) => path.end === 'Bot Split') && middles.size === 2,
    paths.map((path) => path.hops.map((hop) => hop.to)),
  );
  ok('3b. a legitimate diamond breaks NO cycles', diamond.audit.cyclesBroken === 0, diamond.audit.cyclesBroken);

  const cycle = ask(from('Ada Cycle', 'PARENT_OF', 'PARENT_OF'));
  const broken = `matches=${cycle.matches.length} cyclesBroken=${cycle.audit.cyclesBroken}`;
  ok(
    '4. a cycle yields no answer and is COUNTED, not silently dropped',
    cycle.matches.length === 0 && cycle.audit.cyclesBroken === 1,
    broken,
  );
  // Returned because `checkAnswers` reads the funnel of this same answer in check 14a.
  return cycle;
}

function checkDirections({ audit }: Answer, { ok }: Recorder): void {
  // The tie is stored as "Mary SPOUSE_OF John", so John qualifies only if the tie is also read
  // from his end, and the word must then come from his gender.
  const husband = ask({ start: { nameContains: 'John Holder' }, startTie: step('SPOUSE_OF') }).matches;
  const word = `matches=${husband.length} term=${husband[0]?.term}`;
  ok(
    '5. ★ a symmetric tie reads from the end it was NOT stored from, and words itself "Husband"',
    husband.length === 1 && husband[0]?.term === 'Husband',
    word,
  );

  const loved = ask(from('Iris', 'LOVES'));
  ok(
    '6. ★ "Loves" does not run backwards — being loved is a different question',
    loved.matches.length === 0,
    `matches=${namesOf(loved)}`,
  );
  const loves = ask(from('Rex', 'LOVES')).matches;
  const reachesHer = loves.length === 1 && loves[0]?.paths[0]?.end === 'Iris Loveless';
  ok(
    '6a. CONTROL — forwards it runs fine (the refusal is directional, not a blanket drop)',
    reachesHer,
    `matches=${loves.length}`,
  );
  // This audit belongs to the headline, which never asks about `LOVES`. The count of 1 therefore
  // covers ties that play no part in the question, and another one-way tie in `TIES` could raise
  // it.
  ok('6b. the refusal is COUNTED', audit.backwardSkipped === 1, audit.backwardSkipped);
}

function checkTypes({ audit }: Answer, { ok }: Recorder): void {
  ok(
    '7. an UNREGISTERED type is named in the audit',
    audit.unregisteredTypes.join() === 'BONDMATE_OF',
    audit.unregisteredTypes,
  );
  const bond = ask(from('Ada Cycle', 'BONDMATE_OF')).matches;
  ok(
    "7a. ★ and it is still TRAVERSED — a retired type must not hide an author's data",
    bond.length === 1 && bond[0]?.paths[0]?.end === 'Bea Cycle',
    `matches=${bond.length}`,
  );
  ok(
    '8. the tie naming a character the bible lacks is NAMED, and nothing threw',
    audit.danglingRefs.join() === 'Ghost Person',
    audit.danglingRefs,
  );

  // Mary has no stored `KNOWS` tie, so any match here would come from widening that the step did
  // not ask for.
  const narrow = ask(from('Mary Ingles', 'KNOWS')).matches;
  ok(
    '9. a narrow question stays narrow — KNOWS does not silently match FRIEND_OF',
    narrow.length === 0,
    `matches=${narrow.length}`,
  );
  // Same start and type as the narrow question, with implication switched on. Her spouse, child
  // and friend ties now all count as `KNOWS`, which gives one match with three paths.
  const wide = ask(from('Mary Ingles', { types: ['KNOWS'], followImplied: true })).matches;
  ok(
    '9a. opting in walks the IMPLIES chain transitively (SPOUSE_OF ⇒ RELATIVE_OF ⇒ KNOWS)',
    wide.length === 1 && wide[0]?.paths.length === 3,
    `paths=${wide[0]?.paths.length}`,
  );
  // Of the same three ties, the ones to John and Alice are family and the one to Dr. Vane is a
  // friendship, so two paths remain.
  const kin = ask(from('Mary Ingles', { category: 'kinship' })).matches;
  ok(
    '10. a category matches the family ties and EXCLUDES the social one',
    kin.length === 1 && kin[0]?.paths.length === 2,
    `paths=${kin[0]?.paths.length}`,
  );
}

function checkAnswers(headline: Answer, cycle: Answer, { ok }: Recorder): void {
  const capped = ask({ ...from('Dia Split', 'PARENT_OF', 'PARENT_OF'), maxPaths: 1 });
  const [left] = capped.matches;
  ok(
    '11. truncation reports itself, so an incomplete answer can SAY it is incomplete',
    capped.audit.pathsTruncated === 1 && left?.paths.length === 1,
    `truncated=${capped.audit.pathsTruncated} paths=${left?.paths.length}`,
  );
  // Both runs are made here and compared with each other. The earlier `headline` would not do as a
  // partner, because Pat Holder was saved after it was taken.
  ok(
    '12. two runs of one query on one database are byte-identical',
    new Set([ask(HEADLINE), ask(HEADLINE)].map((answer) => JSON.stringify(answer))).size === 1,
  );

  const bankers = ask({ start: { occupationContains: 'banker' } });
  ok(
    '13. a query with no steps filters characters and returns them',
    namesOf(bankers) === 'John Holder',
    `matches=${namesOf(bankers)}`,
  );
  ok(
    '13a. with no qualifying tie, the term is EMPTY rather than invented from a later hop',
    bankers.matches[0]?.term === '',
    `term="${bankers.matches[0]?.term}"`,
  );
  ok(
    '13b. ★ an empty occupation is "couldn\'t check", not "no"',
    bankers.audit.unresolved.some(({ name, reason }) => name === 'Mary Ingles' && reason === 'occupation-unknown'),
    `unresolvedCount=${bankers.audit.unresolvedCount}`,
  );

  // The first number counts the starting characters and each later one what is left after a step.
  // The headline starts with three married women, Mary, Nell and Dr. Vane, and only Mary's line
  // has a child to follow, hence 3,1,1,1,1.
  const funnelIs = ({ audit }: Answer, ...counts: number[]): boolean => audit.funnel.join() === counts.join();
  ok('14. ★ the funnel reports what survived each step', funnelIs(headline, 3, 1, 1, 1, 1), headline.audit.funnel);
  ok('14a. a chain that dies names the step it died at', funnelIs(cycle, 1, 1, 0), cycle.audit.funnel);
  // Iris loves nobody on record, so the first step already leaves nothing. The funnel is 1,0
  // although two steps were asked; a third number would claim that the second step had run.
  const died = ask(from('Iris', 'LOVES', 'LOVES'));
  ok(
    '14b. ★ steps after the death are reported as NOT REACHED, not as zeroes',
    funnelIs(died, 1, 0),
    `funnel=${JSON.stringify(died.audit.funnel)} steps=2`,
  );
}

const RUN: SelfCheckOptions = {
  name: 'KINSHIP_QUERY',
  banner: '\nKINSHIP_QUERY — a question with a SHAPE\n',
  lines: 'detailed',
  closing: CLOSINGS.allPassed,
};

export const runKinshipQuerySmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, (recorder) =>
    withSeriesFile(() => {
      for (const character of CAST) person(...character);
      // The row order is subject, type, object, but the call takes both names first and the type
      // last. Profiles are saved before the ties, which leaves Ghost Person as the one name
      // without a profile.
      for (const [one, type, other] of TIES) upsertCharacterRelationship(one, other, type);

      const headline = ask(HEADLINE);
      checkChain(headline, recorder);
      checkDeclined(recorder);
      const cycle = checkRoutes(recorder);
      checkDirections(headline, recorder);
      checkTypes(headline, recorder);
      checkAnswers(headline, cycle, recorder);
    }),
  );
