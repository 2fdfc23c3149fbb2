import { BIBLE_SUBJECT_KINDS, type BibleSubjectKind } from '../../../../shared/types/facts/bible';
import { currentDatabasePath, switchDatabase } from '../../../db/database';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { storedRowOf } from '../../../services/ingestion/findings/recordFields';
import { runPromotion } from '../../../services/ingestion/promotion';
import { CLOSINGS } from '../../kit/closings';
import { acceptsKind, keptEveryRow, shapeSql, withUpgradedSeries } from '../../kit/olderBibleTables';
import { type Recorder, selfCheck } from '../../kit/selfCheck';
import { allHold, countOf, matches, type Verdict } from '../../kit/verdicts';
import { seedCandidate, withSeriesAndGraph } from '../kit';
import { failsAndStaysRetryable } from './subjectChecks';

/** The steps that the self-checks of the bible's later kinds have in common. */

interface Domain {
  name: string;
  banner: string;
  kind: BibleSubjectKind;
  /** The last kind that a series knew before this one came. */
  kindBefore: BibleSubjectKind;
  /** The last kind of a still older series, which has to catch up in one step. */
  olderKind?: BibleSubjectKind;
}

function isCurrentTable(): Verdict {
  const says = (text: string) => countOf(`sqlite_master WHERE name = 'bible_facts' AND instr(sql, '${text}')`);
  const missing = BIBLE_SUBJECT_KINDS.filter((kind) => !says(`''${kind}''`) || !acceptsKind(kind));
  const unique = says('UNIQUE (subject_kind, subject_ref, field)');
  const index = countOf("sqlite_master WHERE type = 'index' AND name = 'idx_bible_facts_subject'");
  return matches({ missing, unique, index }, { missing: [], unique: 1, index: 1 });
}

async function checkUpgrades({ ok }: Recorder, { kind, kindBefore, olderKind }: Domain): Promise<void> {
  await withUpgradedSeries(shapeSql(kindBefore), (before) => {
    ok(
      '1. ★★ MIGRATION: an OLD-shape DB with 2 facts / 5 citations migrates — and EVERY CITATION SURVIVES',
      ...keptEveryRow(before),
    );
    ok(
      `1b. the migration DID something: subject_kind accepts '${kind}'; UNIQUE + subject index survive the rebuild`,
      ...isCurrentTable(),
    );
    switchDatabase(currentDatabasePath());
    ok(
      '1c. IDEMPOTENT: re-opening the migrated DB is a no-op — the guard does not fire twice',
      ...allHold(keptEveryRow(before), isCurrentTable()),
    );
  });
  if (!olderKind) return;
  await withUpgradedSeries(shapeSql(olderKind), (before) => {
    ok(`1d. ★ ONE HOP from a shape that lacks '${kindBefore}' too`, ...allHold(keptEveryRow(before), isCurrentTable()));
  });
}

/** First an older series learns the kind; then `checkReading` gets an empty one, and answers the run's last line. */
export const domainSelfCheck = (
  domain: Domain,
  checkReading: (recorder: Recorder, graph: GraphClient) => Promise<string>,
): Promise<0 | 1> =>
  selfCheck({ name: domain.name, banner: domain.banner, closing: CLOSINGS.ownLine }, async (recorder) => {
    await checkUpgrades(recorder, domain);
    return withSeriesAndGraph((graph) => checkReading(recorder, graph));
  });

interface PoorCandidates {
  kind: 'prop' | 'scene' | 'secret';
  /** Of the first of the two assertions. */
  number: number;
  /** A payload of which the catalogue knows no key: it is worth a row all the same, and no fact. */
  offCatalogue: Record<string, string>;
  nameless: Record<string, string>;
}

export async function checkPoorCandidates(
  { ok }: Recorder,
  graph: GraphClient,
  { kind, number, offCatalogue, nameless }: PoorCandidates,
): Promise<void> {
  const name = `A junk ${kind}`;
  const before = countOf(`${kind}_profiles`);
  seedCandidate(kind, name, offCatalogue);
  const promotion = await runPromotion(graph);
  ok(
    `${number}. ★ NO SILENT NO-OP: an all-off-catalog ${kind} still LANDS A ROW (identity survives) — it cannot be "promoted" writing nothing`,
    ...matches(
      { ...promotion, rows: countOf(`${kind}_profiles`), name: storedRowOf(kind, name)?.name },
      { promoted: 1, factsWritten: 0, rows: before + 1, name },
    ),
  );
  ok(
    `${number}b. a NAMELESS ${kind} ERRORS and stays retryable (promotedAt null) — never stamped, never silently dropped`,
    ...(await failsAndStaysRetryable(graph, kind, '', nameless)),
  );
}
