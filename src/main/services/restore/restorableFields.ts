import { BIBLE_FIELDS, type FieldSpec } from '../../../shared/facts/bibleFields';
import { type HistoryKind, isPictured, type SavedForm } from '../../../shared/types/facts/history';

/** Which fields of a record a restore puts back, and why it leaves the others. */

interface DoorFields {
  catalogue?: readonly FieldSpec[];
  lists?: readonly string[];
  plain?: readonly string[];
}

/** What the writer of each kind takes. */
export const DOOR_FIELDS: Record<HistoryKind, DoorFields> = {
  character: { catalogue: BIBLE_FIELDS.character },
  location: { catalogue: BIBLE_FIELDS.location, lists: ['subLocations'] },
  prop: { catalogue: BIBLE_FIELDS.prop },
  story_arc: { catalogue: BIBLE_FIELDS.story_arc, lists: ['escalationPoints'] },
  secret: { catalogue: BIBLE_FIELDS.secret },
  series_bible: { catalogue: BIBLE_FIELDS.series_bible },
  role: { plain: ['content'] },
  reference: { plain: ['content'] },
  draft: { plain: ['chapterNumber', 'version', 'stage', 'content'] },
  lexicon: { catalogue: BIBLE_FIELDS.lexicon },
};

export function restorableKeys(kind: HistoryKind): string[] {
  const { catalogue = [], lists = [], plain = [] } = DOOR_FIELDS[kind];
  return [
    ...catalogue.map(({ field }) => field),
    ...lists,
    ...plain,
    ...(kind === 'character' ? ['skills', 'relationships'] : []),
    ...(isPictured(kind) ? ['images'] : []),
  ];
}

export const CANON_FIELDS = ['inCanon', 'canonSetAt', 'canonSetBy'];

/** Why a restore leaves a field as it is; null for one that is nobody's concern. */
export function notRestoredReason(field: string, ref: string, formNow: SavedForm): string | null {
  if (field === 'name' || field === 'filename') return `The name stays "${ref}": a rename is its own step.`;
  if (CANON_FIELDS.includes(field)) {
    const standing = formNow.inCanon ? 'in canon' : 'out of canon';
    return `Canon is not restored; it is marked on the Ratification page. This record is ${standing} now.`;
  }
  const reasons: Record<string, string> = {
    storyYear: 'The story year is set by the story clock, not by a Save.',
    realities: 'These links are not restored. The Variants tab shows those that stand.',
    faces: 'Personas are not restored; link or unlink them on the Personas tab.',
    faceRulings: 'Your persona answers are not restored; change them on the Personas tab.',
  };
  return reasons[field] ?? null;
}
