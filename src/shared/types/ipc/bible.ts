import type { AuthorshipDeclaration, AuthorshipState, NewAuthorshipDeclaration } from '../authorship';
import type { BibleActor } from '../bible';
import type {
  BibleFact,
  BibleFactsView,
  FactHistoryEntry,
  MigrationCanonOffer,
  RatificationFilter,
  RatificationQueue,
  RatificationRow,
} from '../facts';
import type { FactAcceptance } from '../inference';
import type { SubjectQueue, SubjectQueueFilter } from '../subjectQueue';
import type { RetconLedger, RetconLedgerFilter, SupersededForSubject } from '../superseded';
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
  'bible:supersededFor': channel<(subject: { subjectKind: string; subjectRef: string }) => SupersededForSubject>()(),
  'bible:retconLedger': channel<(filter?: RetconLedgerFilter) => RetconLedger>()(),

  'history:factEntries': channel<(subject: { kind: string; ref: string; field?: string }) => FactHistoryEntry[]>()(),
  'history:factEntriesById': channel<(factId: string) => FactHistoryEntry[]>()(),

  'authorship:get': channel<() => AuthorshipState>()(),
  'authorship:declare': channel<(declaration: NewAuthorshipDeclaration) => AuthorshipDeclaration>()(),
  'authorship:reflagOffer': channel<() => { count: number; ids: string[] }>()(),
  'authorship:reflagApply': channel<(facts: { ids: string[]; actor: BibleActor }) => Changed>()(),
  'authorship:reflagUndo': channel<(facts: { ids: string[]; actor: BibleActor }) => Changed>()(),
};
