/*
 * Checks character variant links on real tables, from the first link through a merge to its undo.
 * The first half tests how a link is stored, read and refused; the second clears the links and
 * builds three new ones around a loser that is merged away. Counts and partner lists are read back
 * from the database after each step. The profiles must exist before any of this, since a link to a
 * name without one is expected to be refused.
 */
import { isDeepStrictEqual as same } from 'node:util';
import { closeGroups } from '../../../../shared/records/variantGroups';
import { deleteRows } from '../../../db/queries/identity/tableRows';
import { upsertCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import {
  countVariantLinks,
  listVariantLinks,
  listVariantLinksFor,
} from '../../../db/queries/records/characters/characterVariants';
import { applyMerges, rollbackMerges } from '../../../services/identity/identityMerge';
import { planGroup } from '../../../services/identity/identityPlan';
import { linkCharacterVariants } from '../../../services/records/characters/characterVariants';
import { CLOSINGS } from '../../kit/closings';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';

// In ascending order, on which the assertions rest.
const FEMALE = 'Female Kellow';
const LOSER = 'Kellow';
const NYC = 'NYC Kellow';
const WINNER = 'Thaddeus Kellow';
const BRACKETED = 'Thaddeus Kellow [1973 NYC]';

const link = (nameA: string, nameB: string): Promise<void> => linkCharacterVariants(nameA, nameB, 'human');
/**
 * Turns a rejection into true and a success into false, so the refusal can be asserted without a
 * `try`. The reason is not looked at: any rejection counts.
 */
const isRefused = (linking: Promise<void>): Promise<boolean> =>
  linking.then(
    () => false,
    () => true,
  );
/**
 * Sorted here, so the comparisons do not rest on the order in which the query answers.
 */
const partnersOf = (name: string): string[] => listVariantLinksFor(name).sort();

async function checkLinks({ ok }: Recorder): Promise<void> {
  // `linkedBy` is part of the comparison, so check 1b also proves that linking again as `tool`
  // does not overwrite the `human` of the first link.
  const onlyLink = [{ refA: WINNER, refB: BRACKETED, linkedBy: 'human' }];
  await link(WINNER, BRACKETED);
  ok('1. a link is one row, the smaller name first', same(listVariantLinks(), onlyLink), listVariantLinks());
  await linkCharacterVariants(BRACKETED, WINNER, 'tool');
  ok('1b. linking again in the reverse order changes nothing', same(listVariantLinks(), onlyLink), countVariantLinks());
  const partners = [WINNER, BRACKETED].map(partnersOf);
  ok(
    '1c. each name lists the other',
    same(partners, [[BRACKETED], [WINNER]]),
    partners.map((names) => JSON.stringify(names)).join(' · '),
  );

  // Taken after the first link, so the two refusals are measured against a table that is not
  // empty.
  const before = countVariantLinks();
  ok('2. a link of a character to itself is refused', await isRefused(link(WINNER, WINNER)));
  ok('2b. a link to a name that nobody bears is refused', await isRefused(link(WINNER, 'Nobody At All')));
  ok('2c. neither refusal wrote a row', countVariantLinks() === before, `${before} → ${countVariantLinks()}`);

  // Works on plain pairs and needs no rows. B occurs in two pairs and so joins A and C, which were
  // never linked directly; X and Y share no name with them and stay apart.
  const groups = closeGroups([
    { refA: 'A', refB: 'B' },
    { refA: 'B', refB: 'C' },
    { refA: 'X', refB: 'Y' },
  ]);
  ok(
    '3. a chain of links closes into one class',
    same(groups, [
      ['A', 'B', 'C'],
      ['X', 'Y'],
    ]),
    groups,
  );
}

async function checkMerge({ ok }: Recorder): Promise<void> {
  // Clears what `checkLinks` left, so the counts of three and two below are those of this part
  // alone.
  deleteRows('entity_variants', { kind: 'character' });
  // The three links cover both cases of a merge. Loser and NYC has no counterpart at the winner
  // and must move to it. Female and loser would become a second link of Female and winner, which
  // already exists, so one must go: three links become two.
  await link(WINNER, FEMALE);
  await link(LOSER, NYC);
  await link(FEMALE, LOSER);
  ok(
    '4pre. the loser has two of three links',
    countVariantLinks() === 3 && partnersOf(LOSER).length === 2,
    countVariantLinks(),
  );

  const runId = 'variant-merge-run';
  // The group is built by hand, so the check does not depend on what the planner would pick from
  // these names.
  const group = planGroup({
    subjectKind: 'character',
    identityClass: 'case-variant',
    canonicalRef: WINNER,
    losingRefs: [LOSER],
    rule: 'smoke',
  });
  const { rowsDeleted } = applyMerges({ runId, groups: [group] }, 'human');
  ok("4. the winner keeps its link and takes the loser's", same(partnersOf(WINNER), [FEMALE, NYC]), partnersOf(WINNER));
  ok(
    '4b. the loser has no link left, and the one that both had is there once',
    partnersOf(LOSER).length === 0 && countVariantLinks() === 2,
    `loser=${partnersOf(LOSER).length} total=${countVariantLinks()} rowsDeleted=${rowsDeleted}`,
  );
  // Asks for at least one, and so leaves room for rows that the merge deletes elsewhere.
  ok('4c. the dropped link is counted as deleted', rowsDeleted >= 1, rowsDeleted);
  // Renaming in place would break the order: `Kellow` comes before `NYC Kellow`, but `Thaddeus
  // Kellow` comes after it, so the two ends of the moved link have to change places.
  ok(
    '4d. every link is stored in ascending order',
    listVariantLinks().every(({ refA, refB }) => refA < refB),
    listVariantLinks(),
  );

  const { mergesUndone } = rollbackMerges(runId);
  const [loser, winner] = [LOSER, WINNER].map(partnersOf);
  // The dropped link cannot be worked out from the rows that remain, as the winner's own link
  // looks the same with or without it. The winner must also give back NYC and keep Female.
  ok(
    '5. the undo gives the loser both links back, the dropped one too',
    same(loser, [FEMALE, NYC]) && same(winner, [FEMALE]),
    { loser, winner, mergesUndone },
  );
  ok('5b. there are three links again', countVariantLinks() === 3, countVariantLinks());
}

const OPTIONS: SelfCheckOptions = {
  name: 'VARIANTS',
  banner: '\nVARIANTS — co-resident variants grouped, and the link survives a merge (21-01)\n',
  closing: {
    ...CLOSINGS.ownLine,
    passed: ({ name }) => `\n${name}_OK: all assertions passed`,
    failed: (outcome) => `\n${CLOSINGS.ownLine.failed(outcome)}`,
  },
};

/** Proves that a link between two characters is stored once, follows a merge and comes back with its undo. */
export const runVariantsSmoke = (): Promise<0 | 1> =>
  selfCheck(OPTIONS, (recorder) =>
    withEmptySeries(async () => {
      // All five profiles are written first, because both parts link these names.
      for (const name of [WINNER, LOSER, FEMALE, NYC, BRACKETED]) upsertCharacterProfile({ name });
      await checkLinks(recorder);
      // Must come second: it deletes the character links that `checkLinks` works with.
      await checkMerge(recorder);
    }),
  );
