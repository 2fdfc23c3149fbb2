/*
 * Builds a draft audit over a small planted series and checks what it says about readiness, scope
 * and totals. The series has to be planted first, because the temporal and spatial auditors take
 * no arguments and read what is stored. `gatherSources` then keeps the auditors' own results in
 * one object, which goes both into the audit and into the check that nothing was lost on the way.
 * Three characters carry the scopes: one cited by the draft, one by an older document and one by
 * nothing.
 */
import type { DraftAuditSources } from '../../../shared/audits/draftAudit';
import { scopeForEvent } from '../../../shared/audits/draftAudit/scope';
import { messageOf } from '../../../shared/common/unknownValues';
import type { DraftAudit, ReadinessVerdict } from '../../../shared/types/audits/audit';
import { upsertFact } from '../../db/queries/facts/bibleFacts';
import { openRun, setRunDocument } from '../../db/queries/ingestion/ingestionRuns';
import { upsertSceneProfile } from '../../db/queries/timeline/sceneProfiles';
import { createLogger } from '../../services/app/logger';
import { buildDraftAudit } from '../../services/audits/draftAudit';
import { auditAssembledGraph } from '../../services/audits/graphAudit';
import { assembleSpatialAudit } from '../../services/audits/movementAudits';
import { assembleTemporalAudit } from '../../services/audits/temporalAudit';
import { type CitedText, storeText } from '../kit/citedText';
import type { Outcome } from '../kit/closings';
import { type Recorder, selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';
import { at, plantScene, who } from '../map/movementFixtures';

/** A check that found nothing is told from one that couldn't run, and no finding is lost or given to the wrong text. */

const RUN = 'run-27-06-smoke';
/**
 * 30 characters long, which the first scene's span in `plantSeries` relies on. A change of wording
 * has to move the spans too.
 */
const ARRIVAL = 'Newcomer walked into the hall.';
const OLD_NEWS = 'Oldtimer has been here since the beginning.';

/**
 * The two facts differ in little but their passage, and the passage's document is what separates
 * the draft's subject from the older one.
 */
function plantOccupation(subjectRef: string, assertedValue: string, passage: ReturnType<CitedText['cite']>): void {
  upsertFact({
    subjectKind: 'character',
    subjectRef,
    field: 'occupation',
    assertedValue,
    origin: 'revealed',
    confidence: 'high',
    evidence: [passage],
  });
}

function plantSeries(): void {
  // `ARRIVAL` takes characters 0 to 30, and the space with the second sentence takes 30 to 61.
  // These are the two spans used below.
  const draft = storeText('Chapter 6 (returned)', `${ARRIVAL} Newcomer left by the far door.`, 'hash-draft-27-06');
  const prior = storeText('The corpus so far', OLD_NEWS, 'hash-prior-27-06');
  openRun({ id: RUN, kind: 'ingest', hand: 'ai', materialKind: 'chapter_draft' });
  // The audit is later given only the run's id, so the run has to lead to the draft.
  setRunDocument(RUN, draft.id);
  plantOccupation('Newcomer', 'courier', draft.cite(ARRIVAL));
  plantOccupation('Oldtimer', 'innkeeper', prior.cite(OLD_NEWS));
  // Each row makes one scene: the ids and titles are for the event, the names and settings for the
  // profile, and the spans place it in the draft.
  for (const [id, title, name, setting, charStart, charEnd] of [
    ['ev-hall', 'In the hall', 'The hall', 'the hall', 0, 30],
    ['ev-door', 'At the far door', 'The far door', 'the far door', 30, 61],
  ] as const) {
    const placement = { chapterId: null, documentId: draft.id, charStart, charEnd };
    // The profile holds the link to the draft's text. The event planted next points back to it
    // through `occurredRef`, so the two must carry the same name for check 7 to trace the event.
    upsertSceneProfile({ name, setting, participants: ['Newcomer'] }, placement);
    // Both events stand at 10 with Newcomer at two different settings, which is the overlap that
    // check 5 expects.
    plantScene(10, [who('Newcomer'), at(setting)], { id, title, occurredKind: 'scene', occurredRef: name });
  }
}

/**
 * The graph is written by hand: with no edges each of the three nodes is an orphan, and so gives a
 * finding for each scope. Ghost has no fact behind it. The one setup has a payoff, so that check
 * can run and find nothing.
 */
const gatherSources = (): DraftAuditSources => ({
  structural: auditAssembledGraph({
    nodes: ['Newcomer', 'Oldtimer', 'Ghost'].map((label) => ({ id: `Character:${label}`, label, type: 'Character' })),
    edges: [],
    danglingEdges: [],
    setups: [{ setup: 'The locked chest', payoff: 'Opened in chapter 9', introduced: 'chapter 2', payoffEpisode: '9' }],
  }),
  temporal: assembleTemporalAudit(),
  spatial: assembleSpatialAudit(),
  frames: [],
});

function checkReadiness({ ok }: Recorder, { readiness, summary }: DraftAudit): void {
  // Throws on a missing check instead of answering undefined, so a name that is gone or misspelled
  // stops the run and can't slip through a comparison.
  function verdict(name: string): ReadinessVerdict {
    const found = readiness.find(({ check }) => check === name);
    if (!found) throw new Error(`readiness list is missing "${name}" — every check must always appear`);
    return found;
  }
  ok(`1. all ten checks report a verdict (got ${readiness.length})`, readiness.length === 10);
  ok(
    '1b. every check is either ran or blocked — no third state, none omitted',
    summary.ranChecks + summary.blockedChecks === readiness.length,
  );
  // These two are chosen because both report 0 findings for opposite reasons: the setup is paid
  // off, while neither of the two events has a date to compare.
  const [setups, dates] = [verdict('structural:unpaid-setup'), verdict('temporal:ordering-conflict')];
  ok('2. a check that RAN and found nothing reports ran + 0', setups.readiness === 'ran' && setups.findings === 0);
  ok('2b. a check that could not run reports blocked + 0', dates.readiness === 'blocked' && dates.findings === 0);
  ok(
    '2c. ★ the two zeros are DISTINGUISHABLE — the defect this plan exists to prevent',
    setups.readiness !== dates.readiness,
  );
  // The length only rules out an empty or one-word reason; the wording itself isn't compared.
  ok('3. a blocked check states why, in a sentence written for the author', (dates.blockedReason ?? '').length > 20);
  ok(
    `3b. …and counts it (0 dated of 2 events, got ${JSON.stringify(dates.measured)})`,
    dates.measured?.have === 0 && dates.measured.of === 2,
  );
  ok(
    '3c. a check that RAN carries no blocked reason (the fields cannot both be set)',
    verdict('structural:orphan').blockedReason === undefined,
  );
  // Each is looked up by name, so a check left out of the list throws here and isn't mistaken for
  // a blocked one.
  for (const check of [
    'temporal:ordering-conflict',
    'temporal:reveal-before-setup',
    'spatial:impossible-travel',
    'spatial:instantaneous-bilocation',
    'frame:impossible-travel',
    'frame:instantaneous-bilocation',
  ]) {
    ok(`4. "${check}" is blocked on a corpus that lacks its signal`, verdict(check).readiness === 'blocked');
  }
  ok(
    '4b. the frame block names the ABSENCE OF A SUBJECT, not a data gap',
    (verdict('frame:impossible-travel').blockedReason ?? '').includes('no local maps'),
  );
  // The counterpart of the blocked checks: sharing one place in the order is enough for this check
  // to run, although the events have no dates.
  const overlaps = verdict('temporal:presence-overlap');
  ok(
    `5. presence-overlap RAN and fired when two scenes really do share a moment (${overlaps.findings})`,
    overlaps.readiness === 'ran' && overlaps.findings >= 1,
  );
}

/**
 * The order doesn't matter to the callers, which take the smallest count and the sum.
 */
const scopeCounts = ({ summary }: DraftAudit): number[] => [
  summary.findingsFromThisDraft,
  summary.findingsPreExisting,
  summary.findingsUnknownScope,
];

function checkScopes({ ok }: Recorder, audit: DraftAudit): void {
  // Answers the first finding about a subject. If there is none, the `?.` at each use turns that
  // into a failed assertion and not an error.
  const about = (name: string) => audit.findings.find(({ subjectRef }) => subjectRef === name);
  ok("6. the draft's own subject scopes 'from-this-draft'", about('Newcomer')?.scope === 'from-this-draft');
  ok("6b. a subject cited only by other documents scopes 'pre-existing'", about('Oldtimer')?.scope === 'pre-existing');
  ok("6c. ★ an untraceable subject scopes 'unknown', NOT 'pre-existing'", about('Ghost')?.scope === 'unknown');
  ok('6d. …and says why it could not be traced', (about('Ghost')?.scopeReason ?? '').length > 20);
  // If the smallest of the three counts is at least 1, none of the scopes is empty.
  ok('6e. the summary counts all three scopes separately', Math.min(...scopeCounts(audit)) >= 1);
  ok(
    "7. a scene derived from the draft's own passage scopes 'from-this-draft' (occurred_kind/occurred_ref)",
    audit.findings.find(({ check }) => check === 'temporal:presence-overlap')?.scope === 'from-this-draft',
  );
  // The planted scenes both come from the draft, so an event with no source is judged by calling
  // `scopeForEvent` directly, with nothing traced at all.
  const none = new Set<string>();
  const untraced = {
    documentId: '',
    subjectFromDraft: none,
    subjectTraced: none,
    eventFromDraft: none,
    eventTraced: none,
  };
  ok("7b. …and one that traces to no document is 'unknown'", scopeForEvent(untraced, 'by hand').scope === 'unknown');
}

/**
 * Takes the same sources object that the audit was built from, so the figures are compared with
 * the auditors' own and not with a second count.
 */
function checkNothingLost({ ok }: Recorder, audit: DraftAudit, { structural, temporal, spatial }: DraftAuditSources) {
  const { findings, sourceCounts } = audit;
  ok(
    '8. the structural auditor’s per-kind counts are reproduced unchanged',
    sourceCounts.structural.orphan === structural.counts.orphan,
  );
  ok(
    '8b. …and the temporal auditor’s',
    sourceCounts.temporal['presence-overlap'] === temporal.counts['presence-overlap'],
  );
  // `frames` is missing from the sum because `gatherSources` passes an empty list for it.
  const given = structural.findings.length + temporal.findings.length + spatial.findings.length;
  ok(
    `8c. ★ every finding survives — none dropped by scope (${findings.length} of ${given})`,
    findings.length === given,
  );
  // A finding counted in two scopes or in none would make this sum differ from the number of
  // findings.
  ok(
    '8d. the three scope buckets partition the findings exactly',
    scopeCounts(audit).reduce((sum, count) => sum + count) === findings.length,
  );
  const detail = findings.find(({ check }) => check === 'structural:orphan')?.detail;
  // The test for undefined is needed because two missing findings would otherwise compare as
  // equal.
  ok(
    '9. the auditor’s own detail text is carried through verbatim, never re-worded',
    detail !== undefined && detail === structural.findings.find(({ kind }) => kind === 'orphan')?.detail,
  );
}

/**
 * Uses the sources of the real run, so the findings are there but no draft is known to which they
 * could belong.
 */
function checkUnknownRun({ ok }: Recorder, sources: DraftAuditSources): void {
  const { run, warnings, findings } = buildDraftAudit('no-such-run', sources);
  ok(
    '10. an unknown run id produces a warning rather than a silent unscoped audit',
    run === null && warnings.some((warning) => warning.includes('no-such-run')),
  );
  ok(
    '10b. …and nothing is attributed to a run that does not exist',
    findings.every(({ scope }) => scope !== 'from-this-draft'),
  );
}

export async function runDraftAuditSmoke(): Promise<0 | 1> {
  // The last line goes through the logger, after the count.
  let lastLine = '';
  // Serves a good and a bad ending alike: it stores the line for the logger and returns the count
  // for printing. With 3 passes and 1 failure it returns `3 passed, 1 failed` and stores
  // `DRAFT_AUDIT_FAIL 1:` with the failed label.
  function tally({ name, passed, failed, labels }: Outcome): string {
    lastLine = failed === 0 ? `${name}_OK ${passed}` : `${name}_FAIL ${failed}: ${labels.join(' | ')}`;
    return `\n${passed} passed, ${failed} failed`;
  }
  function escaped(failure: unknown, { name }: Outcome): string {
    lastLine = `${name}_FAIL ${messageOf(failure)}`;
    return '';
  }
  const banner = '\n27-06 DRAFT AUDIT — readiness + scope\n';
  const closing = { passed: tally, failed: tally, escaped: { line: escaped } };
  const code = await selfCheck({ name: 'DRAFT_AUDIT', banner, closing }, (recorder) =>
    withEmptySeries(() => {
      plantSeries();
      // Must follow the planting and come before the audit, which doesn't call the auditors on its
      // own account here but is handed their results.
      const sources = gatherSources();
      const audit = buildDraftAudit(RUN, sources);
      checkReadiness(recorder, audit);
      checkScopes(recorder, audit);
      checkNothingLost(recorder, audit, sources);
      checkUnknownRun(recorder, sources);
    }),
  );
  // `selfCheck` has to be awaited first, because `lastLine` is filled by the closing functions
  // that it calls. The exit code picks the level, so a failed run is logged as an error.
  createLogger('DraftAuditSmoke')[code === 0 ? 'info' : 'error'](lastLine);
  return code;
}
