import type { CreateKind } from '../../../shared/records/keyChords';
import type { CharacterRecord } from '../../../shared/types/records/character';
import type {
  KnowledgeLocation,
  KnowledgeStoryArc,
  NoteKind,
  PropProfile,
  SecretProfile,
} from '../../../shared/types/records/records';

/** Which editor is open, and on what. Without a record or a name it makes a new one. */
export type OpenEditor =
  | { kind: 'series_bible' }
  | { kind: 'character'; record?: CharacterRecord; tab?: string }
  | { kind: 'location'; record?: KnowledgeLocation }
  | { kind: 'prop'; record?: PropProfile }
  | { kind: 'story_arc'; record?: KnowledgeStoryArc }
  | { kind: 'secret'; record?: SecretProfile }
  | { kind: 'draft' | NoteKind; name?: string };

export type DeletableKind = Exclude<CreateKind, 'series_bible' | 'secret'>;

/** What the room lets its parts do with a record. */
export interface RoomActions {
  createRecord(kind: CreateKind): void;
  openEditor(editor: OpenEditor): void;
  askToDelete(kind: DeletableKind, name: string): void;
}
