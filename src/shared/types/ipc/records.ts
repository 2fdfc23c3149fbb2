/*
 * Types how the editors read and write the records of the story bible, along with the lexicon and
 * the vocabulary of ties, genders and pronouns. Records are reached by name and drafts by
 * filename; an update brings `RecordChanges` in place of the whole record. The function types at
 * the top keep the signatures of the record kinds alike, and a row that needs other arguments
 * writes out its own, as `writing:updateCharacter` does for its lists and pictures. The `rel:`
 * rows don't carry the series write mark; those that the page may call are moved to `writing` by
 * their page path.
 */
import type { RecordChanges } from '../../records/listChange';
import type { KinshipQueryResult, KinshipQuerySpec } from '../knowledge/kinshipQuery';
import type { CharacterRecord, CharacterRefResolution, CharacterTie, TieDetails } from '../records/character';
import type { CharacterListEdits } from '../records/characterEdits';
import type { CharacterKnowledge } from '../records/characterKnowledge';
import type { ImageEdits } from '../records/image';
import type { LegacyCharacter, LegacyCharacterChanges, NewLegacyCharacter } from '../records/legacyCharacter';
import type {
  ArcRenaming,
  KnowledgeDraft,
  KnowledgeLocation,
  KnowledgeNote,
  KnowledgeSeriesBible,
  KnowledgeStoryArc,
  LexiconTerm,
  LexiconTermView,
  PropProfile,
  SecretProfile,
} from '../records/records';
import type {
  Gender,
  KinshipTerm,
  PronounForms,
  PronounSet,
  RelationshipType,
  VocabularyAddResult,
} from '../records/vocabulary';
import type { StoryEventWithChapter } from '../timeline/timeline';
import { channel } from './channel';

/**
 * The rows share this one object, so a change to it would reach them all; `as const` makes it
 * readonly and keeps 'series' a literal, which `SeriesWriteName` in index.ts looks for.
 * 'lexicon:delete' spreads it next to a page path, because a row takes its options as a single
 * object.
 */
const SERIES_WRITE = { write: 'series' } as const;

/**
 * `Partial` makes the whole record optional and the intersection then demands the name again: for
 * a prop, `{ name: 'Lamp' }` is enough and `{}` is a type error. The name can't be left out
 * because the update and delete rows find the record by it. Nothing comes back, so a caller that
 * wants to show the record as stored, with whatever was filled in, has to read it afterwards, for
 * a prop by `writing:getProps` or `writing:getProp`.
 */
type Create<Stored> = (data: Partial<Stored> & { name: string }) => void;
/**
 * `name` picks the record and `data` holds only what changes. A rename is a request of its own,
 * with both the old and the new name: `writing:renameStoryArc` for arcs, and the rename rows of
 * identity.ts for characters, locations and props. Secrets and arcs use this plain form; locations
 * and props take `UpdatePictured`, whose third argument is optional, so a call with two arguments
 * fits either.
 */
type Update<Stored> = (name: string, data: RecordChanges<Stored>) => void;
/** Without pictures the record keeps its own. */
type UpdatePictured<Stored> = (name: string, data: RecordChanges<Stored>, pictures?: ImageEdits) => void;
/**
 * Serves characters, locations, props and arcs as well as roles and references. It answers
 * nothing, so a caller can't tell from the result whether a record of that name was there;
 * 'lexicon:delete' has its own signature because it answers a boolean. Drafts are left out too,
 * since they go by filename.
 */
type Delete = (name: string) => void;
/**
 * Creating and updating a role or a reference take the same arguments, so only the channel tells
 * which is meant. `content` is required in both: an update hands over the text itself, not a set
 * of changes as the other records do.
 */
type WriteNote = (name: string, content: string) => void;

/** The records of the story bible as their editors read and write them. */
export const RECORD_CHANNELS = {
  /** Null until its first field is written. */
  'writing:getSeriesBible': channel<() => KnowledgeSeriesBible | null>()(),
  'writing:updateSeriesBible': channel<(data: RecordChanges<KnowledgeSeriesBible>) => void>()(SERIES_WRITE),

  'writing:getCharacters': channel<() => CharacterRecord[]>()(),
  'writing:getCharacter': channel<(name: string) => CharacterRecord | null>()(),
  'writing:createCharacter': channel<Create<CharacterRecord>>()(SERIES_WRITE),
  'writing:updateCharacter':
    channel<
      (name: string, data: RecordChanges<CharacterRecord>, lists?: CharacterListEdits, pictures?: ImageEdits) => void
    >()(SERIES_WRITE),
  'writing:deleteCharacter': channel<Delete>()(SERIES_WRITE),
  'writing:getCharacterKnowledge': channel<(name: string, asOfChapter: number) => CharacterKnowledge | null>()({
    page: null,
  }),
  'writing:resolveCharacterRef': channel<(typed: string) => CharacterRefResolution>()(),
  'writing:getCharacterSkills': channel<(name: string) => { name: string; level: string }[]>()(),
  'writing:getCharacterRelationships': channel<(name: string) => CharacterTie[]>()(),
  'writing:addCharacterRelationship':
    channel<(from: string, to: string, type: string, details?: Partial<TieDetails>) => void>()(SERIES_WRITE),
  'writing:removeCharacterRelationship': channel<(from: string, to: string, type: string) => void>()(SERIES_WRITE),

  'writing:getLocations': channel<() => KnowledgeLocation[]>()(),
  'writing:createLocation': channel<Create<KnowledgeLocation>>()(SERIES_WRITE),
  'writing:updateLocation': channel<UpdatePictured<KnowledgeLocation>>()(SERIES_WRITE),
  'writing:deleteLocation': channel<Delete>()(SERIES_WRITE),

  'writing:getProps': channel<() => PropProfile[]>()(),
  'writing:getProp': channel<(name: string) => PropProfile | null>()({ page: null }),
  'writing:createProp': channel<Create<PropProfile>>()(SERIES_WRITE),
  'writing:updateProp': channel<UpdatePictured<PropProfile>>()(SERIES_WRITE),
  'writing:deleteProp': channel<Delete>()(SERIES_WRITE),

  'writing:getSecrets': channel<() => SecretProfile[]>()(),
  'writing:createSecret': channel<Create<SecretProfile>>()(SERIES_WRITE),
  'writing:updateSecret': channel<Update<SecretProfile>>()(SERIES_WRITE),

  'writing:getStoryArcs': channel<() => KnowledgeStoryArc[]>()(),
  'writing:createStoryArc': channel<Create<KnowledgeStoryArc>>()(SERIES_WRITE),
  'writing:updateStoryArc': channel<Update<KnowledgeStoryArc>>()(SERIES_WRITE),
  'writing:renameStoryArc': channel<(from: string, to: string) => ArcRenaming>()(SERIES_WRITE),
  'writing:deleteStoryArc': channel<Delete>()(SERIES_WRITE),

  'writing:getEvents': channel<() => StoryEventWithChapter[]>()(),

  /** Those of one chapter, or all. */
  'writing:getDrafts': channel<(chapter?: number) => KnowledgeDraft[]>()(),
  'writing:getDraft': channel<(filename: string) => KnowledgeDraft | null>()(),
  'writing:saveDraft': channel<(draft: Partial<KnowledgeDraft> & { filename: string }) => void>()(SERIES_WRITE),
  'writing:deleteDraft': channel<(filename: string) => void>()(SERIES_WRITE),

  'writing:getRoles': channel<() => KnowledgeNote[]>()(),
  'writing:getRole': channel<(name: string) => KnowledgeNote | null>()(),
  'writing:createRole': channel<WriteNote>()(SERIES_WRITE),
  'writing:updateRole': channel<WriteNote>()(SERIES_WRITE),
  'writing:deleteRole': channel<Delete>()(SERIES_WRITE),
  'writing:getReferences': channel<() => KnowledgeNote[]>()(),
  'writing:getReference': channel<(name: string) => KnowledgeNote | null>()(),
  'writing:createReference': channel<WriteNote>()(SERIES_WRITE),
  'writing:updateReference': channel<WriteNote>()(SERIES_WRITE),
  'writing:deleteReference': channel<Delete>()(SERIES_WRITE),

  'lexicon:list': channel<() => LexiconTermView[]>()(),
  /** False when no series is open. */
  'lexicon:save': channel<(name: string, data: RecordChanges<LexiconTerm>) => boolean>()(SERIES_WRITE),
  'lexicon:delete': channel<(name: string) => boolean>()({ page: 'lexicon.remove', ...SERIES_WRITE }),

  'character:list': channel<(bookId: string) => LegacyCharacter[]>()({ page: null }),
  'character:get': channel<(id: string) => LegacyCharacter | null>()({ page: null }),
  'character:create': channel<(character: NewLegacyCharacter) => LegacyCharacter>()({ page: null }),
  'character:update': channel<(id: string, changes: LegacyCharacterChanges) => LegacyCharacter | null>()({
    page: null,
  }),

  'rel:listTypes': channel<() => RelationshipType[]>()({ page: 'writing.listRelationshipTypes' }),
  'rel:addType': channel<(label: string) => VocabularyAddResult<RelationshipType>>()({
    page: 'writing.addRelationshipType',
  }),
  'rel:updateType': channel<(type: string, changes: Partial<Omit<RelationshipType, 'type' | 'builtin'>>) => void>()({
    page: null,
  }),
  'rel:removeType': channel<(type: string) => void>()({ page: 'writing.removeRelationshipType' }),
  'rel:listGenders': channel<() => Gender[]>()({ page: 'writing.listGenders' }),
  'rel:addGender': channel<(label: string) => VocabularyAddResult<Gender>>()({ page: 'writing.addGender' }),
  'rel:removeGender': channel<(gender: string) => void>()({ page: 'writing.removeGender' }),
  'rel:listPronounSets': channel<() => PronounSet[]>()({ page: 'writing.listPronounSets' }),
  'rel:addPronounSet': channel<(label: string, forms?: Partial<PronounForms>) => VocabularyAddResult<PronounSet>>()({
    page: 'writing.addPronounSet',
  }),
  'rel:removePronounSet': channel<(set: string) => void>()({ page: 'writing.removePronounSet' }),
  'rel:listKinshipTerms': channel<() => KinshipTerm[]>()({ page: 'writing.listKinshipTerms' }),
  'rel:setKinshipTerm': channel<(type: string, gender: string, term: string) => void>()({
    page: 'writing.setKinshipTerm',
  }),
  'kinship:query': channel<(spec: KinshipQuerySpec) => KinshipQueryResult>()({ page: 'writing.kinshipQuery' }),
};
