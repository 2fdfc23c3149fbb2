/*
 * Plants a small story with persona links and secrets, audits it, and checks that each pair and
 * each triple lands in the expected bucket. The first audit is taken before any link has a
 * disclosure and is passed on to the checks of pairs and recognitions, which rely on that state.
 * The link checks write to the database and take fresh audits of their own, so they leave that
 * first result as it was. Positions compare within the told order of chapters, and a pair on
 * different rungs is counted as unordered instead of being guessed.
 */
import { AUDIENCE } from '../../../../shared/disclosure/assembly';
import type {
  DisclosurePosition,
  ExposureAudit,
  ExposureFindingKind,
} from '../../../../shared/types/disclosure/disclosure';
import type { BibleActor } from '../../../../shared/types/facts/bible';
import { getDatabase, getRawDatabase, schema } from '../../../db/database';
import { listDisclosuresForVariantLink } from '../../../db/queries/disclosure/factDisclosures';
import {
  clearVariantLinkDisclosure,
  loadToldOrder,
  setVariantLinkDisclosure,
} from '../../../services/disclosure/disclosures';
import { assembleExposureAudit, resolveFaceBeforeLink } from '../../../services/disclosure/exposureAudit';
import { digestAll } from '../../kit/realSeries';
import { type Recorder, sameIn } from '../../kit/selfCheck';
import { allHold, is, matches } from '../../kit/verdicts';
import { at, disclose, inWords, plantBook, plantDocument, plantFacts } from './plant';
import { says } from './storyAsOf';

/**
 * Listed in the order in which the audit reports them, since its keys and checks are compared as
 * sequences.
 */
const KINDS = ['link-unpositioned', 'face-before-link', 'recognized-unexposed', 'recognized-before-exposed'];
const CUP = 'The Coffee Cup';

/** Keyser wears three masks. The link on the other axis names two of the same people, and is no persona link. */
function plantMasks(): void {
  plantDocument('doc-1', 'The Interview', 1000);
  plantDocument('doc-41-01', 'Notes', 400);
  plantBook('book-1', 1, 'The Interview', [
    ['ch-1', 'One', 'doc-1', 0, 500],
    ['ch-2', 'Two', 'doc-1', 500, 1000],
  ]);
  // Keyser and Verbal show their faces in chapter One and Kobayashi in chapter Two. Redfoot has
  // one citation in a document outside the book and one in chapter One, so his faces can't be
  // fully ordered.
  plantFacts('character', [
    ['pf1', 'Keyser', 'occupation', 'doc-1', 60],
    ['pf2', 'Verbal', 'occupation', 'doc-1', 200],
    ['pf3', 'Kobayashi', 'occupation', 'doc-1', 700],
    ['pf4', 'Redfoot', 'occupation', 'doc-41-01', 10],
    ['pf5', 'Redfoot', 'build', 'doc-1', 300],
  ]);
  const link = (kind: string, refB: string) => ({ kind, refA: 'Keyser', refB, linkedBy: 'human' as const });
  // Keyser is one end of each persona link, and no mask is linked to another mask. Three pairs are
  // expected from four rows, because the link of kind 'character' doesn't count.
  const masks = ['Verbal', 'Kobayashi', 'Redfoot'].map((mask) => link('persona', mask));
  getDatabase()
    .insert(schema.entityVariants)
    .values([...masks, link('character', 'Verbal')])
    .run();

  // Three facts of one secret, one for each outcome: recognized and not exposed, recognized before
  // exposed, and not comparable.
  plantFacts('secret', [
    ['xs1', CUP, 'content'],
    ['xs2', CUP, 'keeper'],
    ['xs3', CUP, 'leverage'],
  ]);
  const knower = { kind: 'character', ref: 'Kujan' } as const;
  disclose('human', 'xs1', 'recognized', at('ch-2', 640));
  disclose('human', 'xs2', 'recognized', at('ch-1', 120));
  disclose('human', 'xs2', 'exposed', at('ch-2', 640));
  // Recognition is placed in words and exposure in a chapter, so no order between them can be
  // told.
  disclose('human', 'xs3', 'recognized', inWords('the coffee cup'), { knower });
  disclose('human', 'xs3', 'exposed', at('ch-1', 120), { knower });
}

/**
 * Adds up the buckets of one tally, to be compared with the number of things examined.
 */
const sumOf = (counts: Record<string, number>): number => Object.values(counts).reduce((sum, count) => sum + count, 0);
const findingsOf = ({ findings }: ExposureAudit, wanted: ExposureFindingKind) =>
  findings.filter(({ kind }) => kind === wanted);
const findingOn = ({ findings }: ExposureAudit, mask: string) => findings.find(({ relatedRef }) => relatedRef === mask);
/**
 * Fills the buckets that aren't named with 0, so an expectation also says that nothing landed
 * anywhere else.
 */
const pairsAre = ({ pairOutcomes }: ExposureAudit, some: Partial<ExposureAudit['pairOutcomes']>) =>
  is(pairOutcomes, { linkUnpositioned: 0, faceBeforeLink: 0, linkTold: 0, unordered: 0, ...some });

function checkTallies({ ok }: Recorder): ExposureAudit {
  // Nothing but the audit runs between the two digests, so a table whose digest changed would have
  // been written by the audit.
  const before = digestAll(getRawDatabase());
  const audit = assembleExposureAudit();
  const after = digestAll(getRawDatabase());
  // The reconciling sums catch a pair or triple that was examined and then dropped without a
  // bucket. Checks with an empty reason are left out before the kinds are compared.
  ok(
    'A61. ★★★ 41-01 / AC-1 — THE FOUR KINDS ARE EXHAUSTIVE BY VALUE, AND EVERY TALLY RECONCILES',
    ...allHold(
      is(Object.keys(audit.counts), KINDS),
      is(
        audit.checks.filter(({ reason }) => reason !== '').map(({ kind }) => kind),
        KINDS,
      ),
      is([audit.counts, audit.pairOutcomes, audit.tripleOutcomes].map(sumOf), [
        audit.findings.length,
        audit.pairsExamined,
        audit.triplesExamined,
      ]),
      is(audit.pairsExamined, 3),
      is(
        Object.keys(after).filter((table) => after[table] !== before[table]),
        [],
      ),
    ),
  );
  return audit;
}

function checkPairs(audit: ExposureAudit, { ok }: Recorder): void {
  // The pairs are expected in order of name, though the masks were planted as Verbal, Kobayashi,
  // Redfoot.
  const unpositioned = findingsOf(audit, 'link-unpositioned');
  ok(
    'A62. ★★★ 41-01 / AC-3+AC-4 — THE STAR YIELDS ONE FINDING PER LINK, A REFUSAL IS A BUCKET, AND NO MASK IS JOINED TO ANOTHER',
    ...allHold(
      is(
        unpositioned.map(({ subjectRef, relatedRef }) => `${subjectRef}<->${relatedRef}`),
        ['Keyser<->Kobayashi', 'Keyser<->Redfoot', 'Keyser<->Verbal'],
      ),
      pairsAre(audit, { linkUnpositioned: 3 }),
      says(audit.unorderedReasons[0], 'cross-rung: document vs chapter'),
      says(findingOn(audit, 'Redfoot')?.detail, 'PARTIAL order'),
      ...unpositioned.map(({ detail }) => says(detail, 'Set it on')),
    ),
  );
  // Builds a face in chapter One directly, so the outcomes can be tried without writing a link.
  const face = (ref: string, offset: number) => ({ ref, position: at('ch-1', offset), examined: 1, refusals: [] });
  // The faces stand at 60 and 200. A link at 640 in chapter Two comes after both and gives
  // 'before'; one at 10 gives 'told', and so does one at 100, because the second face hasn't been
  // shown yet. No position gives 'unpositioned', and words alone give 'unordered'.
  const outcomes = [null, at('ch-2', 640), at('ch-1', 10), at('ch-1', 100), inWords('later')].map(
    (link) => resolveFaceBeforeLink(face('Keyser', 60), face('Verbal', 200), link, loadToldOrder()).outcome,
  );
  // The check is live and has examined 3 pairs, yet counts 0, because none of the links has a
  // position so far.
  ok(
    'A63. ★★★ 41-01 / AC-2 — face-before-link DISCRIMINATES ALL FOUR OUTCOMES, AND IS LIVE NOW THAT THE DOOR EXISTS',
    ...allHold(
      is(outcomes, ['unpositioned', 'before', 'told', 'told', 'unordered']),
      matches(audit.checks[1], { kind: 'face-before-link', state: 'live', examined: 3 }),
      is(audit.counts['face-before-link'], 0),
    ),
  );
}

function checkLinkWrites({ ok }: Recorder): void {
  const link = (refA: string, refB: string) => ({
    kind: 'persona',
    refA,
    refB,
    knower: AUDIENCE,
    eventKind: 'exposed' as const,
  });
  // The actor decides the source of the row: a human's is authored and a tool's is derived.
  const tell = (actor: BibleActor, refA: string, refB: string, position: DisclosurePosition) =>
    setVariantLinkDisclosure({ ...link(refA, refB), position }, actor);
  // Writes to the same link on each call and so moves its position; each audit sees the latest one
  // alone.
  function auditWithVerbalAt(position: DisclosurePosition): ExposureAudit {
    tell('human', 'Keyser', 'Verbal', position);
    return assembleExposureAudit();
  }

  // Audited before the tool's row is written, so the other two links are still unpositioned in
  // this result.
  const fired = auditWithVerbalAt(at('ch-2', 640));
  const byTool = tell('tool', 'Keyser', 'Kobayashi', inWords('somewhere later'));
  // Names the two ends in reverse. The lookup by Keyser and Verbal must return this one row, which
  // shows that the order of the ends doesn't make a second link.
  const backwards = tell('human', 'Verbal', 'Keyser', at('ch-2', 640));
  // The first call removes the tool's row and returns true; the second finds nothing to remove and
  // returns false. The audit below then counts two unpositioned links again.
  const cleared = [1, 2].map(() => clearVariantLinkDisclosure(link('Keyser', 'Kobayashi')));
  ok(
    'A66. ★★★ 41-01 / AC-2 — THE LINK DOOR WRITES, THE AUDIT READS IT, AND face-before-link FIRES ON LIVE DATA',
    ...allHold(
      is(
        findingsOf(fired, 'face-before-link').map(({ subjectRef, relatedRef }) => [subjectRef, relatedRef]),
        [['Keyser', 'Verbal']],
      ),
      pairsAre(fired, { faceBeforeLink: 1, linkUnpositioned: 2 }),
      is([backwards.source, byTool.source], ['authored', 'derived']),
      is(listDisclosuresForVariantLink('persona', 'Keyser', 'Verbal'), [backwards]),
      is(cleared, [true, false]),
      pairsAre(assembleExposureAudit(), { faceBeforeLink: 1, linkUnpositioned: 2 }),
    ),
  );
  // Evaluated from left to right, so the early audit is finished before the second write replaces
  // its position. Offset 10 lies before both faces, at 60 and 200.
  const [early, refused] = [auditWithVerbalAt(at('ch-1', 10)), auditWithVerbalAt(inWords('on the gangway'))];
  ok(
    'A67. ★★★ 41-01 / AC-5 — A LINK TOLD AT OR BEFORE ITS FACES IS NOT A FINDING, AND A CROSS-RUNG ONE IS A BUCKET',
    ...allHold(
      is(
        [early, refused].map(({ counts }) => counts['face-before-link']),
        [0, 0],
      ),
      pairsAre(early, { linkTold: 1, linkUnpositioned: 2 }),
      pairsAre(refused, { unordered: 1, linkUnpositioned: 2 }),
      says(refused.unorderedReasons.join(' · '), 'cross-rung: chapter vs authored'),
    ),
  );
}

/**
 * Works on the audit made before the links were written, so Verbal's finding is still the one for
 * a link without a position.
 */
function checkRecognitions(audit: ExposureAudit, recorder: Recorder): void {
  const [unexposed, early] = [
    findingsOf(audit, 'recognized-unexposed'),
    findingsOf(audit, 'recognized-before-exposed'),
  ];
  // Both findings name the same secret, so the kind is what tells them apart. The third triple is
  // the one placed partly in words.
  recorder.ok(
    'A64. ★★★ 41-01 / AC-1 — recognized-unexposed AND recognized-before-exposed ARE DIFFERENT FACTS',
    ...allHold(
      is(
        [unexposed, early].map((some) => some.map(({ subjectRef }) => subjectRef)),
        [[CUP], [CUP]],
      ),
      matches(audit.tripleOutcomes, { recognizedUnexposed: 1, recognizedBeforeExposed: 1, unordered: 1 }),
    ),
  );
  // Fixes the order of the rows expected below: three masks, then the two recognitions.
  // Kobayashi's finding sits in chapter Two, where the later of the two faces is shown, and a
  // recognition's finding sits where the recognition does.
  const found = [...['Kobayashi', 'Verbal', 'Redfoot'].map((mask) => findingOn(audit, mask)), ...unexposed, ...early];
  // A missing finding stays undefined, while one without a place gives a pair of undefined values,
  // so a lost finding can't pass for an unplaceable one.
  sameIn(recorder)(
    'A68. ★★★ 41-01 / UAT — A FINDING CARRIES THE CHAPTER IT BITES IN, AND AN UNPLACEABLE ONE CARRIES NONE',
    found.map((finding) => finding && [finding.chapterNumber, finding.position?.ref]),
    [
      [2, 'ch-2'],
      [1, 'ch-1'],
      [undefined, undefined],
      [2, 'ch-2'],
      [1, 'ch-1'],
    ],
  );
}

/**
 * The order matters: the tallies need links that nobody has positioned, and checkLinkWrites leaves
 * one positioned.
 */
export function checkExposureAudit(recorder: Recorder): void {
  plantMasks();
  const audit = checkTallies(recorder);
  checkPairs(audit, recorder);
  checkLinkWrites(recorder);
  checkRecognitions(audit, recorder);
  // Prints the figures of the first audit, so they don't reflect the links written since.
  const { pairsExamined, pairOutcomes, triplesExamined, tripleOutcomes, checks } = audit;
  console.log(
    `      EXPOSURE fixture: pairs=${pairsExamined} ${JSON.stringify(pairOutcomes)} · triples=${triplesExamined} ${JSON.stringify(tripleOutcomes)}\n` +
      `      checks: ${checks.map(({ kind, state, examined }) => `${kind}=${state}(${examined})`).join(' ')}`,
  );
}
