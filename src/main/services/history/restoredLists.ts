import { inNameOrder } from '../../../shared/collator';
import { decodeList } from '../../../shared/storedValues';
import type { CharacterTie } from '../../../shared/types/character';
import type { RecordSave, RestorePreview } from '../../../shared/types/history';
import type { EntityImage, ImageEdits, SavedImage } from '../../../shared/types/image';
import { characterRefExists } from '../../db/queries/characterRefs';
import { RELATIONSHIP_PROP_COLS } from '../../db/queries/characterRelationships';
import { tieKey } from '../../db/queries/savedForms';
import { relationshipTypeExists } from '../../db/queries/vocabularies';
import { savedNameOf } from './recordSave';

/** What of the lists that hang on a record can be put back as they were saved, and what it takes. */

export const listOf = <Entry>(value: unknown): Entry[] => (Array.isArray(value) ? value : decodeList(value)) as Entry[];

/** The entries that `held` lacks, told apart by all that they say. */
function missingFrom<Entry>(held: readonly Entry[], entries: readonly Entry[], textOf: (entry: Entry) => string) {
  const known = new Set(held.map(textOf));
  return entries.filter((entry) => !known.has(textOf(entry)));
}

interface SavedSkill {
  name: string;
  level: string;
}

const skillText = ({ name, level }: SavedSkill): string => JSON.stringify([name, level]);

export const skillChanges = (current: SavedSkill[], saved: SavedSkill[]) => ({
  removeSkills: missingFrom(saved, current, skillText).map(({ name }) => name),
  addSkills: missingFrom(current, saved, skillText),
});

const tieContent = (tie: CharacterTie): string =>
  JSON.stringify([tie.from, tie.to, tie.type, ...RELATIONSHIP_PROP_COLS.map((detail) => tie[detail] ?? '')]);

export const tieChanges = (current: CharacterTie[], restored: CharacterTie[]) => ({
  removeTies: missingFrom(restored, current, tieContent).map(({ from, to, type }) => ({ from, to, type })),
  addTies: missingFrom(current, restored, tieContent),
});

const tieText = ({ from, to, type }: CharacterTie): string =>
  `${from} ${type.toLowerCase().replaceAll('_', ' ')} ${to}`;

function whyNotTied(tie: CharacterTie, ref: string): string | null {
  const other = tie.from === ref ? tie.to : tie.from;
  if (other !== ref && !characterRefExists(other)) return `"${other}" is no longer a character.`;
  return relationshipTypeExists(tie.type) ? null : `"${tie.type}" is no longer a relationship type.`;
}

/** The saved ties of a character, under the name it has now. */
export function restorableTies(entry: RecordSave, ref: string, current: CharacterTie[]) {
  const savedName = savedNameOf(entry);
  const nameNow = (name: string) => (name === savedName ? ref : name);
  const standing = new Set(current.map(tieContent));
  const restored: CharacterTie[] = [];
  const skipped: RestorePreview['skippedTies'] = [];
  for (const saved of listOf<CharacterTie>(entry.snapshot.relationships)) {
    const tie = { ...saved, from: nameNow(saved.from), to: nameNow(saved.to) };
    // One that stands as it was saved stays, even if it could no longer be made.
    const reason = standing.has(tieContent(tie)) ? null : whyNotTied(tie, ref);
    if (reason) skipped.push({ tie: tieText(tie), reason });
    else restored.push(tie);
  }
  return { restored: restored.sort((one, other) => inNameOrder(tieKey(one), tieKey(other))), skipped };
}

/** The saved pictures: those the record still shows, and those whose file is still there. */
export function restorablePictures(
  saved: SavedImage[],
  shown: readonly EntityImage[],
  isStored: (fileName: string) => boolean,
) {
  const unmatched = [...shown];
  const items: ImageEdits['items'] = [];
  const restored: SavedImage[] = [];
  const skipped: RestorePreview['skippedPictures'] = [];
  for (const image of saved) {
    const place = unmatched.findIndex(({ fileName }) => fileName === image.fileName);
    const [kept] = place < 0 ? [] : unmatched.splice(place, 1);
    const { fileName, caption, sourceNote } = image;
    if (!kept && !isStored(fileName)) {
      skipped.push({
        picture: caption || 'A picture with no caption',
        reason: 'Its file is no longer in the store.',
      });
      continue;
    }
    items.push({ ...(kept ? { id: kept.id } : { fileName }), caption, sourceNote });
    restored.push({ fileName, caption, sourceNote });
  }
  return { items, restored, skipped };
}
