/*
 * Checks how secrets about hidden identities become suggestions that two characters are one
 * person. The seed holds one secret for each outcome, a first report is derived from it, and the
 * checks compare that report with those derived after a link, a new secret and some rulings. The
 * first report is kept because later writes change what is proposed: once a pair is linked or
 * ruled on, it is gone from a new report. Order matters for the same reason, as the rulings rely
 * on the link made before them.
 */
import { isDeepStrictEqual as same } from 'node:util';
import { PERSONA_OUTCOMES, type PersonaCandidateReport } from '../../../../../shared/types/records/persona';
import { upsertCharacterProfile } from '../../../../db/queries/records/characters/characterProfiles';
import { upsertSecretProfile } from '../../../../db/queries/records/secretProfiles';
import { countVariantLinks } from '../../../../db/queries/records/variants/entityVariants';
import {
  clearPersonaRuling,
  linkPersonaPair,
  listCharacterPersonas,
  listPersonaRulings,
  rulePersonaPair,
} from '../../../../services/records/characters/characterVariants';
import { derivePersonaCandidates } from '../../../../services/records/characters/personaCandidates';
import type { Recorder } from '../../../kit/selfCheck';

const [PASK, RUSK] = ['Nimble Pask', 'Ulrich Rusk'];
const [VARLO, FABRET] = ['Gaspar Varlo', 'Jean Fabret'];
const RUSK_SECRET = 'Nimble Pask is Ulrich Rusk.';

/**
 * The spread comes last so that a caller can replace the secret type as well as add fields. The
 * last secret of the seed does so to fall outside the examination.
 */
const addIdentitySecret = (name: string, content: string, more = {}): void =>
  upsertSecretProfile({ name, secretType: 'hidden identity', content, ...more });

/** A secret for each thing that can become of one, and one that is about no identity. */
function seed(): void {
  upsertCharacterProfile({ name: PASK, build: 'slight, hunched' });
  // This character has no build, only a distinctive feature. Check 10i still expects a body on his
  // side, so either field must do.
  upsertCharacterProfile({ name: RUSK, distinctiveFeatures: 'no photograph of him exists' });
  upsertCharacterProfile({ name: 'Wil Tuckle', build: 'solid but not tall' });
  upsertCharacterProfile({ name: 'Wilbold Tuckle', build: 'taller than usual for a miller' });
  upsertCharacterProfile({ name: VARLO, build: 'lean' });
  upsertCharacterProfile({ name: 'Tourel Anselm', build: 'stooped, ragged' });
  // These four get no body details at all. That makes the pair of Varlo and Fabret the weak one in
  // check 10i.
  for (const name of ['Lamotte', FABRET, 'Fabret', 'Horace Brisson']) upsertCharacterProfile({ name });
  addIdentitySecret('The Rusk Identity', RUSK_SECRET, {
    keeper: PASK,
    keptFrom: ['Dave Ostby'],
    knownBy: ['Yamanishi'],
  });
  addIdentitySecret('Wils true name', 'Wil Tuckle is Wilbold Tuckle.');
  addIdentitySecret('Who is aboard', 'Gaspar Varlo, Tourel Anselm and Lamotte are all suspected.');
  // Three names on file occur here, but 'Fabret' is part of 'Jean Fabret'. Once the shorter is
  // folded into the longer, two people are left and a pair can be proposed.
  addIdentitySecret('The Fabret Alias', 'Gaspar Varlo passes as Jean Fabret; Fabret is the name he gives.');
  addIdentitySecret('The Brisson Alias', 'Gaspar Varlo appears as Horace Brisson.');
  // Names no character on file and is counted under noRow. The next secret names just one and is
  // counted under oneNameOnly.
  addIdentitySecret('The identity of the informant', 'A dispatch names no one on file.');
  addIdentitySecret('A concealed origin', 'Ulrich Rusk came from somewhere nobody checked.');
  // Names two characters, but its type is not a hidden identity. It is left out of the
  // examination, so eight secrets give seven examined.
  addIdentitySecret('The missing case', 'Nimble Pask hid it from Ulrich Rusk.', { secretType: 'hidden object' });
  // Linked before anything is derived, so that the Brisson secret is counted as already linked
  // instead of becoming a proposal.
  linkPersonaPair(VARLO, 'Horace Brisson', 'human');
}

/**
 * Sorts both pairs before comparing, so callers may give the names in either order.
 */
const proposalFor = ({ proposals }: PersonaCandidateReport, one: string, other: string) =>
  proposals.find(({ refA, refB }) => same([refA, refB].sort(), [one, other].sort()));
const pairsIn = ({ proposals }: PersonaCandidateReport): string[] =>
  proposals.map(({ refA, refB }) => `${refA}|${refB}`);
/**
 * Adds up the report's count for each outcome. The sum equals the number examined only if no
 * secret is dropped or counted twice.
 */
const accountsForAll = (report: PersonaCandidateReport): boolean =>
  PERSONA_OUTCOMES.reduce((sum, outcome) => sum + report[outcome], 0) === report.secretsExamined;

function checkOutcomes({ ok }: Recorder, report: PersonaCandidateReport): void {
  const { sameName, ambiguous, alreadyLinked, noRow, oneNameOnly } = report;
  const proposes = (one: string, other: string): boolean => proposalFor(report, one, other) !== undefined;
  ok(
    '10. a secret that names two characters proposes them',
    same(proposalFor(report, PASK, RUSK)?.secrets, ['The Rusk Identity']),
    report.proposals,
  );
  ok(
    '10a. two spellings of one name are no pair',
    !proposes('Wil Tuckle', 'Wilbold Tuckle') && sameName === 1,
    sameName,
  );
  ok(
    '10b. of three names, no two are chosen',
    ambiguous === 1 && !proposes(VARLO, 'Tourel Anselm') && !proposes(VARLO, 'Lamotte'),
    ambiguous,
  );
  ok(
    '10c. the longer spelling stands for both',
    proposes(VARLO, FABRET) && !proposes('Fabret', FABRET),
    pairsIn(report),
  );
  ok('10d. a linked pair is not proposed', alreadyLinked === 1 && !proposes(VARLO, 'Horace Brisson'), alreadyLinked);
  ok('10e. a name without a record is never one of a pair', noRow === 1 && oneNameOnly === 1, { noRow, oneNameOnly });
  // The seven are two proposed and one each of same name, ambiguous, already linked, no row and
  // one name only.
  ok('10f. every examined secret is counted once', accountsForAll(report) && report.secretsExamined === 7, report);
}

function checkBridgingSpelling({ ok }: Recorder): void {
  // 'Marie' and 'Marilyn Crew' have no word in common, but both are contained in 'Marilyn Marie
  // Crew'. Comparing only those two would wrongly make them a pair.
  for (const name of ['Marie', 'Marilyn Crew', 'Marilyn Marie Crew']) upsertCharacterProfile({ name });
  addIdentitySecret('A birth name', 'Marie and Marilyn Crew and Marilyn Marie Crew are one.');
  const report = derivePersonaCandidates();
  // sameName is 2 because the two Tuckle spellings from the seed are counted again in this new
  // report.
  ok(
    '10j. a spelling that joins two others makes all three one name',
    !pairsIn(report).some((pair) => /Marie|Marilyn/.test(pair)) && report.sameName === 2,
    { sameName: report.sameName, pairs: pairsIn(report) },
  );
}

function checkEvidence({ ok }: Recorder, report: PersonaCandidateReport): void {
  // The defaults let a missing proposal fail the checks below with a message, instead of throwing
  // here and ending the run.
  const { secretEvidence = [], bodyDetailsA = [], bodyDetailsB = [] } = proposalFor(report, PASK, RUSK) ?? {};
  const { content, keeper, keptFrom } = secretEvidence[0] ?? {};
  ok(
    '10k. a proposal brings what its secrets say',
    report.proposals.every((proposal) =>
      same(
        proposal.secretEvidence.map(({ name }) => name),
        proposal.secrets,
      ),
    ) && content === RUSK_SECRET,
    JSON.stringify(content),
  );
  // bodyA and bodyB are counts, so each must equal the length of the list of details that belongs
  // to its side.
  ok(
    '10l. …and the details of both bodies, none of them blank',
    report.proposals.every(
      ({ bodyA, bodyB, bodyDetailsA: ofA, bodyDetailsB: ofB }) =>
        ofA.length === bodyA && ofB.length === bodyB && [...ofA, ...ofB].every(({ value }) => value.trim() !== ''),
    ) && [...bodyDetailsA, ...bodyDetailsB].some(({ value }) => value === 'slight, hunched'),
    { bodyDetailsA, bodyDetailsB },
  );
  ok('10m. …and who keeps the secret from whom', keeper === PASK && same(keptFrom, ['Dave Ostby']), {
    keeper,
    keptFrom,
  });
}

function checkRulings({ ok }: Recorder): void {
  const links = countVariantLinks('persona');
  const reason = 'Ostby was wrong about the limp';
  rulePersonaPair(VARLO, FABRET, 'deferred', '', 'human');
  // This pair was linked before the rulings began. The ruling contradicts the link on purpose, to
  // show which of the two counts.
  rulePersonaPair(PASK, RUSK, 'different', reason, 'human');
  rulePersonaPair('Wil Tuckle', 'Lamotte', 'unsettled', '', 'human');
  const ruled = derivePersonaCandidates();
  // Three rulings but alreadyRuled is 1. Varlo and Fabret are counted there, Pask and Rusk are
  // counted as linked, and no secret suggests the third pair.
  ok(
    '10n. a ruling takes a pair out of the suggestions, and a link counts before it',
    !proposalFor(ruled, VARLO, FABRET) && ruled.alreadyRuled === 1,
    { alreadyRuled: ruled.alreadyRuled, pairs: pairsIn(ruled) },
  );
  const faces = listCharacterPersonas(PASK);
  // Even the answer 'different' leaves the existing link in place, so Rusk is still listed as a
  // face of Pask.
  ok('10o. a ruling neither adds nor removes a link', countVariantLinks('persona') === links && faces.includes(RUSK), {
    before: links,
    after: countVariantLinks('persona'),
    faces,
  });
  const rulings = listPersonaRulings();
  ok(
    "10p. each ruling is kept as the author's, with her reason",
    same(rulings.map(({ ruling }) => ruling).sort(), ['deferred', 'different', 'unsettled']) &&
      rulings.find(({ refA, refB }) => refA === PASK && refB === RUSK)?.reason === reason &&
      rulings.every(({ ruledBy }) => ruledBy === 'human'),
    rulings,
  );

  clearPersonaRuling(VARLO, FABRET);
  const cleared = derivePersonaCandidates();
  ok(
    '10q. clearing the ruling brings the pair back',
    proposalFor(cleared, VARLO, FABRET) !== undefined &&
      !listPersonaRulings().some(({ ruling }) => ruling === 'deferred') &&
      cleared.alreadyRuled === 0,
    listPersonaRulings(),
  );
  // Uses the report made before the ruling was cleared, because that is the one in which a secret
  // is counted as ruled on.
  ok('10r. with rulings too, every secret is counted once', accountsForAll(ruled), ruled);
}

/** The pairs that secrets about hidden identities suggest, and what the author's answers do to them. */
export function checkPersonaCandidates(recorder: Recorder): void {
  const { ok } = recorder;
  seed();
  const counts = () => ({ personas: countVariantLinks('persona'), variants: countVariantLinks('character') });
  const before = counts();
  // Must come before the link below, since the evidence and the grades are read from the proposal
  // for Pask and Rusk, which a later report no longer holds.
  const first = derivePersonaCandidates();
  checkOutcomes(recorder, first);
  ok('10g. deriving links nobody', same(counts(), before), { before, after: counts() });

  linkPersonaPair(PASK, RUSK, 'human');
  // Compares with the first report rather than with fixed totals: one more persona row, and one
  // more secret whose pair is already linked.
  ok(
    "10h. the author's link confirms a pair",
    counts().personas === before.personas + 1 && derivePersonaCandidates().alreadyLinked === first.alreadyLinked + 1,
    counts().personas,
  );
  checkBridgingSpelling(recorder);
  checkEvidence(recorder, first);
  checkRulings(recorder);

  // Pask and Rusk both have a body on record. Varlo has one but Fabret has none, so that pair is
  // weak.
  const grades = [proposalFor(first, PASK, RUSK)?.grade, proposalFor(first, VARLO, FABRET)?.grade];
  ok(
    '10i. a pair is strong only with a body on both sides',
    same(grades, ['strong', 'weak']) && first.secretsExamined === 7,
    grades,
  );
}
