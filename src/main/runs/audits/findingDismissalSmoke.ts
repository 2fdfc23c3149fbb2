/*
 * Checks that an author's ruling on a finding is stored once, stays within its kind of audit,
 * shows its reason and can be taken back. All the checks share one series and none clears up fully
 * after itself, so their order matters: the total in `checkRulings` needs an empty table, and
 * `checkShiftedSpine` needs the temporal list that `checkRulings` leaves empty. The later checks
 * use kinds that the earlier ones haven't touched, or compare only those. `checkRenames` stands
 * apart, as it only rewrites strings.
 */
import { messageOf } from '../../../shared/common/unknownValues';
import { rewriteFindingIdSegments } from '../../../shared/identity/findingIds';
import {
  AUDIT_FINDING_KINDS,
  type AuditFindingKind,
  type DismissalRequest,
  INTENDED_REASON,
  MOVEMENT_FINDING_KIND_BY_MAP,
} from '../../../shared/types/audits/findingDismissal';
import {
  countAllDismissedFindings,
  countDismissedFindings,
  dismissedFindingSet,
  dismissFinding,
  listDismissedFindings,
  restoreFinding,
} from '../../db/queries/audits/findingDismissal';
import { valuesOf } from '../../db/queries/identity/tableRows';
import { assembleTemporalAudit } from '../../services/audits/temporalAudit';
import { type Closing, type Outcome, withList } from '../kit/closings';
import { type Expectations, expectationsOf } from '../kit/expectations';
import { selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';
import { at, plantScene, who } from '../map/movementFixtures';

/**
 * Has to be the very id that the temporal auditor forms for the scenes of `findOverlapAt`, since
 * C2 compares the two. It names the kind, the subject and an event, with no place in the order.
 */
const OVERLAP = 'presence-overlap|Alice|derived:sceneprofile:a';
const TRAVEL = 'impossible-travel|character:Bob|e1|e2';
/**
 * A subject with a space and an accent, so the movement checks also show that such an id is stored
 * and found again unchanged.
 */
const LEG = 'impossible-travel|character:Arsène Tarrow|derived:sceneprofile:13|derived:sceneprofile:15';

/**
 * `more` is spread last, so a caller can add a reason or a subject, or replace a default.
 */
const dismiss = (findingKind: AuditFindingKind, findingId: string, more: Partial<DismissalRequest> = {}): void =>
  dismissFinding({ findingKind, findingId, dismissedBy: 'human', ...more });
/**
 * Turned into a list so that it can be compared with an expected list.
 */
const idsOf = (kind: AuditFindingKind): string[] => [...dismissedFindingSet(kind)];
const reasonsOf = (kind: AuditFindingKind): string[] => listDismissedFindings(kind).map(({ reason }) => reason);

function checkSchema({ ok }: Expectations): void {
  // SQLite keeps the text of each definition in `sqlite_master`. Filtering by `tbl_name` finds the
  // table's triggers as well as the table, which A4 needs.
  const definitionsOf = (type: string) => valuesOf('sqlite_master', 'sql', { type, tbl_name: 'finding_dismissals' });
  const tables = definitionsOf('table');
  ok('A1 finding_dismissals created by CREATE TABLE IF NOT EXISTS', tables.length === 1);
  ok(
    'A2 NO CHECK on finding_kind — traversal_edges’ precedent, so a new audit costs no migration',
    !/CHECK\s*\(\s*"?finding_kind/i.test(tables.join()),
  );
  ok('A3 UNIQUE (finding_kind, finding_id) — the pair IS the identity', /UNIQUE\s*\(/i.test(tables.join()));
  ok('A4 NO FTS trigger — a ruling is not a searchable entity (19-04)', definitionsOf('trigger').length === 0);
  ok('A5 the vocabulary names all eleven kinds (69-01: + movement)', AUDIT_FINDING_KINDS.length === 11);
}

function checkRulings({ equal }: Expectations): void {
  const reason = 'one scene recorded twice — not a real bilocation';
  dismiss('temporal', OVERLAP, { subjectKind: 'character', subjectRef: 'Alice', reason });
  equal('B1 an author can rule one finding not relevant', countDismissedFindings('temporal'), 1);
  equal('B2 … and the panel’s filter set contains it', idsOf('temporal'), [OVERLAP]);
  equal('B3 … and the drawer lists it WITH the reason — a dismissal nothing lists is a delete', reasonsOf('temporal'), [
    reason,
  ]);
  // Same kind and same id as before, with only the reason changed, so this has to land on the row
  // that is already there.
  dismiss('temporal', OVERLAP, { reason: 'revised' });
  equal('B4 dismissing twice is ONE ruling, not a duplicate row', countDismissedFindings('temporal'), 1);
  equal('B5 … and the second pass refreshes the reason rather than stacking', reasonsOf('temporal'), ['revised']);
  // From here on two kinds have one row each. The spatial one is never put back, so later checks
  // don't count across all kinds.
  dismiss('spatial', TRAVEL);
  equal(
    'B6 the audits do not see each other’s rulings (by COUNT)',
    [countDismissedFindings('temporal'), countDismissedFindings('spatial')],
    [1, 1],
  );
  // Equal counts of 1 and 1 could hide rulings that had changed places, so the ids are compared
  // too.
  equal(
    'B6b 🔴 … and the SET each panel filters through is scoped too — not just the count',
    [idsOf('temporal'), idsOf('spatial')],
    [[OVERLAP], [TRAVEL]],
  );
  equal('B7 … and the board total spans them', countAllDismissedFindings(), 2);
  // Leaves the temporal list empty again, which C1 relies on.
  equal('B8 Put back removes exactly one row', restoreFinding('temporal', OVERLAP).removed, 1);
  equal('B9 … and the finding returns to the active set', idsOf('temporal'), []);
}

/** Puts Alice in two places at that moment, and answers the ids of what the audit then finds. */
function findOverlapAt(seqIndex: number): string[] {
  // The event ids are fixed, so a second call with another index stands for the same two scenes
  // after a shift in the order.
  plantScene(seqIndex, [who('Alice'), at('The Keep')], { id: 'derived:sceneprofile:a' });
  plantScene(seqIndex, [who('Alice'), at('The Harbor')], { id: 'derived:sceneprofile:b' });
  return assembleTemporalAudit().findings.map(({ id }) => id);
}

function checkShiftedSpine({ equal }: Expectations): void {
  // Dismisses what the audit itself reports at 10, not a prepared id, so the check covers the id
  // as it is really formed.
  for (const id of findOverlapAt(10)) dismiss('temporal', id);
  // `findOverlapAt(20)` moves the scenes and audits again. Its ids have to equal those stored at
  // 10, or a dismissed finding would come back after the shift.
  equal(
    'C1 🔴 the id survives a spine shift — it names the EVENT, not the seqIndex',
    findOverlapAt(20),
    idsOf('temporal'),
  );
  // Also rules out an empty success: if the audit found nothing at either index, C1 would compare
  // two empty lists and pass.
  equal(
    'C2 🔴 … and the old seqIndex-keyed spelling is NOT what is stored — the defect is really gone',
    idsOf('temporal'),
    [OVERLAP],
  );
}

/**
 * A row without the fourth value expects its id back unchanged.
 */
const RENAMES: [label: string, findingId: string, losing: string, rewritten?: string][] = [
  ['D1 a bare ref segment rewrites', 'presence-overlap|Alice|ev1', 'Alice', 'presence-overlap|Tarrow|ev1'],
  [
    'D2 a kind-prefixed segment rewrites, prefix preserved as written',
    'impossible-travel|character:Alice|e1|e2',
    'Alice',
    'impossible-travel|character:Tarrow|e1|e2',
  ],
  [
    'D3 🔴 a SUBSTRING is never rewritten — `Anne` must not corrupt `Anne-Marie`',
    'orphan|Character:Anne-Marie',
    'Anne',
  ],
  ['D4 a finding naming no subject is untouched — a real state, not a hole', 'ordering-conflict|ev1|ev2', 'Alice'],
];

function checkRenames({ equal }: Expectations): void {
  // The default supplies the id itself as the expected result. In D3 the segment's name is
  // `Anne-Marie`, which isn't equal to `Anne` as a whole, so nothing is replaced.
  for (const [label, findingId, losing, rewritten = findingId] of RENAMES) {
    equal(label, rewriteFindingIdSegments(findingId, losing, 'Tarrow'), rewritten);
  }
}

function checkBoard({ equal }: Expectations): void {
  const board = ['f1', 'f2', 'f3'];
  for (const id of board) dismiss('graph', id);
  // Hides findings by taking the dismissed set away from the full list, so E1 can reach zero while
  // E2 still counts 3 rows.
  const active = board.filter((id) => !dismissedFindingSet('graph').has(id));
  equal('E1 clearing the board leaves zero ACTIVE findings', active, []);
  equal('E2 🔴 … and the dismissed count is still reported, not folded away', countDismissedFindings('graph'), 3);
}

function checkMovement({ equal }: Expectations): void {
  const { globe, 'local-map': localMap } = MOVEMENT_FINDING_KIND_BY_MAP;
  // The rest of this check depends on it: rulings are written under one map's key and read or
  // removed under the other's.
  equal('F1 🔴 the Globe and the Local Map store movement rulings under ONE key', globe, localMap);
  dismiss(globe, LEG, { reason: INTENDED_REASON });
  equal('F2 🔴 marked intended on the Globe ⇒ gone from the Local Map’s active list', idsOf(localMap), [LEG]);
  equal('F3 … and the Local Map’s drawer lists it, saying "intended"', reasonsOf(localMap), ['intended']);
  // Put back through the other map than the one that dismissed it, which works only if both reach
  // the same row.
  restoreFinding(localMap, LEG);
  equal('F4 Put back on the Local Map ⇒ back on the Globe', idsOf(globe), []);
  // The same id under another kind. F4 has just emptied the movement list, so anything F5 finds
  // there would have come from this row.
  dismiss('spatial', LEG);
  equal('F5 a legacy `spatial` row does not leak into the movement list', [...idsOf(globe), ...idsOf(localMap)], []);
}

const counts = ({ passed, failed }: Outcome): string =>
  `\nFINDING DISMISSAL smoke — ${passed} passed, ${failed} failed`;

/**
 * Both endings begin with the same count; only a failed run adds the labels of what failed.
 */
const closing: Closing = {
  passed: (outcome) => `${counts(outcome)}\n${outcome.name}_OK ${outcome.passed}`,
  failed: (outcome) => withList(`${counts(outcome)}\n${outcome.name}_FAIL ${outcome.failed}`, outcome.labels),
  escaped: { line: (failure, { name }) => `${name}_FAIL ${messageOf(failure)}` },
};

const banner = 'FINDING DISMISSAL smoke — clearing the board (56-02 / Olwyn’s "every box" ruling)\n';

export const runFindingDismissalSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'FINDING_DISMISSAL_SMOKE', banner, closing }, (recorder) =>
    withEmptySeries(() => {
      // The checks run one after another in this order on the same series. Each gets its own
      // expectations over the one recorder, so the results add up to a single total.
      for (const check of [checkSchema, checkRulings, checkShiftedSpine, checkRenames, checkBoard, checkMovement])
        check(expectationsOf(recorder));
    }),
  );
