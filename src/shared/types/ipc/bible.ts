import type { AuthorshipDeclaration, AuthorshipState, NewAuthorshipDeclaration } from '../facts/authorship';
import type { BibleActor } from '../facts/bible';
import type {
  BibleFact,
  BibleFactsView,
  FactHistoryEntry,
  MigrationCanonOffer,
  RatificationFilter,
  RatificationQueue,
  RatificationRow,
} from '../facts/facts';
import type { SubjectQueue, SubjectQueueFilter } from '../facts/subjectQueue';
import type { EarlierValuesView, RetconLedger, RetconLedgerFilter } from '../facts/superseded';
import type { FactAcceptance } from '../ingestion/inference';
import { channel } from './channel';

/** The ids that a ruling on many moved; an undo passes them back. */
type Changed = { changed: string[] };
type CanonRuling = { ids: string[]; inCanon: boolean; actor: BibleActor };

export const BIBLE_CHANNELS = {
  'bible:assembleFacts': channel<(subjectKind: string, subjectRef: string) => BibleFactsView>()(),
  'bible:ratifyFact': channel<(ruling: { id: string; ratified: boolean }) => BibleFact | null>()(),
  'bible:setFactCanonical':
    channel<(ruling: { id: string; inCanon: boolean; actor: BibleActor }) => BibleFact | null>()(),
  'bible:acceptProposedFact': channel<(proposal: { factId: string }) => FactAcceptance>()(),
  'bible:assembleRatificationQueue': channel<(filter: RatificationFilter) => RatificationQueue>()(),
  'bible:ratificationRows': channel<(filter: RatificationFilter) => RatificationRow[]>()(),
  'bible:matchedFactIds': channel<(filter: RatificationFilter) => string[]>()(),
  'bible:ratifyFactsBulk': channel<(ruling: { ids: string[]; ratified: boolean }) => Changed>()(),
  'bible:setFactsCanonicalBulk': channel<(ruling: CanonRuling) => Changed>()(),
  'bible:migrationCanonOffer': channel<() => MigrationCanonOffer>()(),
  'bible:assembleSubjectQueue': channel<(filter: SubjectQueueFilter) => SubjectQueue>()(),
  'bible:setSubjectsCanonicalBulk': channel<(ruling: CanonRuling) => Changed>()({ write: 'series' }),
  'bible:supersededFor': channel<(subject: { subjectKind: string; subjectRef: string }) => EarlierValuesView>()(),
  'bible:retconLedger': channel<(filter?: RetconLedgerFilter) => RetconLedger>()(),

  'history:factEntries': channel<(subject: { kind: string; ref: string; field?: string }) => FactHistoryEntry[]>()(),
  'history:factEntriesById': channel<(factId: string) => FactHistoryEntry[]>()(),

  'authorship:get': channel<() => AuthorshipState>()(),
  'authorship:declare': channel<(declaration: NewAuthorshipDeclaration) => AuthorshipDeclaration>()(),
  'authorship:reflagOffer': channel<(ruledOutSince?: string) => { count: number; ids: string[] }>()(),
  'authorship:reflagApply': channel<(facts: { ids: string[]; actor: BibleActor }) => Changed>()(),
  'authorship:reflagUndo': channel<(facts: { ids: string[]; actor: BibleActor }) => Changed>()(),
};
