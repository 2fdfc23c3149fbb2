/*
 * Types the requests that settle which names mean one subject: queues, triage lists and previews
 * are read, then an act carries out the choice. Decisions, renames, merges, absorptions,
 * promotions and disownings come back through `Answer`, which adds `graphRebuilt` to their own
 * result; a rollback answers with its `RollbackResult` alone. Rows that change names share
 * `SERIES_WRITE`, while the reads and both previews go without it.
 */
import type { HistoryKind } from '../facts/history';
import type {
  IdentityDecisionRow,
  IdentityQueue,
  MergeResult,
  MergeSubjectKind,
  PhoneticReach,
  RollbackResult,
} from '../identity/identity';
import type {
  AbsorbOutcome,
  AbsorbPreview,
  AbsorbRequest,
  ActResult,
  DecisionOutcome,
  DisownOutcome,
  DisownPreview,
  DisownRequest,
  IdentityDecision,
  PromoteAliasRequest,
  PromoteOutcome,
} from '../identity/identityActs';
import type { TriageCounts, TriageEntry, TriageKind, UnrowedRef } from '../identity/nameTriage';
import { channel } from './channel';

/**
 * `as const` holds `write` at the literal 'series'. A plain object would widen it to `string`,
 * which fails the test `{ write: 'series' }` by which `SeriesWriteName` in index.ts picks its
 * rows.
 */
const SERIES_WRITE = { write: 'series' } as const;

/** An act answers when the graph holds the new names. */
type Answer<Result> = Result & { graphRebuilt: boolean };
/**
 * One signature for three channels, because the subject's kind is told by the channel name and not
 * by an argument, as `writing:mergeSubject` does it.
 */
type Rename = (from: string, to: string) => Answer<ActResult<'renamed', MergeResult>>;
/**
 * Carries the same `DecisionOutcome` as `identity:decide`, but inside an `ActResult`, so the two
 * answers can't be read alike.
 */
type Merged = Answer<ActResult<'merged', DecisionOutcome>>;

/** Which names mean one subject: the queue of open questions, the acts of the editors, and their undo. */
export const IDENTITY_CHANNELS = {
  'identity:assembleQueue': channel<(reach?: PhoneticReach) => IdentityQueue>()(),
  'identity:decide': channel<(decision: IdentityDecision) => Answer<DecisionOutcome>>()(SERIES_WRITE),
  'identity:listDecisions': channel<(limit?: number) => IdentityDecisionRow[]>()(),
  /** Undoes a whole run, or its decision about one name. */
  'identity:rollbackRun': channel<(run: { runId: string; losingRef?: string }) => RollbackResult>()(SERIES_WRITE),

  /** For an editor that was opened before a rename. */
  'identity:nameNow': channel<(kind: HistoryKind, name: string) => string>()(),

  'writing:listRecordNames': channel<(kind: TriageKind) => string[]>()(),
  'writing:listUnrowedRefs': channel<(kind: TriageKind) => UnrowedRef[]>()(),
  'writing:listTriage': channel<(kind: TriageKind) => TriageEntry[]>()(),
  'writing:countTriage': channel<() => TriageCounts>()(),

  'writing:renameCharacter': channel<Rename>()(SERIES_WRITE),
  'writing:renameLocation': channel<Rename>()(SERIES_WRITE),
  'writing:renameProp': channel<Rename>()(SERIES_WRITE),
  'writing:mergeProp': channel<(from: string, into: string) => Merged>()(SERIES_WRITE),
  'writing:mergeSubject': channel<(kind: MergeSubjectKind, from: string, into: string) => Merged>()(SERIES_WRITE),
  'writing:previewAbsorb': channel<(kind: MergeSubjectKind, request: AbsorbRequest) => AbsorbPreview>()(),
  'writing:absorbSubject':
    channel<(kind: MergeSubjectKind, request: AbsorbRequest) => Answer<ActResult<'absorbed', AbsorbOutcome>>>()(
      SERIES_WRITE,
    ),
  'writing:promoteAlias':
    channel<(kind: MergeSubjectKind, request: PromoteAliasRequest) => Answer<ActResult<'promoted', PromoteOutcome>>>()(
      SERIES_WRITE,
    ),
  'writing:previewDisown': channel<(kind: MergeSubjectKind, request: DisownRequest) => DisownPreview>()(),
  'writing:disownSubject':
    channel<(kind: MergeSubjectKind, request: DisownRequest) => Answer<ActResult<'disowned', DisownOutcome>>>()(
      SERIES_WRITE,
    ),
};
