import { inNameOrder } from '../../../shared/common/collator';
import { groupBy } from '../../../shared/common/groupBy';
import { listOf } from '../../../shared/common/storedValues';
import { columnOfField } from '../../../shared/identity/nameSites';
import { typeInWords } from '../../../shared/records/kinship';
import { RETIRED_RELATIONSHIP_TYPES } from '../../../shared/records/vocabularySeeds';
import type { RecordSave, RestorePreview } from '../../../shared/types/facts/history';
import type { CharacterTie, TieDetails } from '../../../shared/types/records/character';
import type { EntityImage, ImageEdits, SavedImage } from '../../../shared/types/records/image';
import { listNotesOfReturned } from '../../db/queries/history/recordSaves';
import { savedNameOf } from '../../db/queries/history/savedChanges';
import { tieKey } from '../../db/queries/history/savedForms';
import { disownedRunOf } from '../../db/queries/identity/disownedNames';
import { TIES } from '../../db/queries/identity/pairRows';
import { hasRow } from '../../db/queries/identity/tableRows';
import { characterRefExists } from '../../db/queries/records/characters/characterRefs';
import { RELATIONSHIP_PROP_COLS } from '../../db/queries/records/characters/characterRelationships';
import { relationshipTypeExists } from '../../db/queries/records/vocabularies';
import { keptName, type NamesInEntry, tellMergesOfRows } from '../history/mergesSince';
import { namesSince, tellMergesOfFields } from '../history/namesNow';

/** What of the lists that hang on a record can be put back as they were saved, and what it takes. */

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

const byKey = (ties: CharacterTie[]) => new Map(ties.map((tie) => [tieKey(tie), tie]));

/** What a tie that stands, if one does, has to be told to be as it was saved. */
const detailsBack = (saved: CharacterTie, now?: CharacterTie): Partial<TieDetails> =>
  Object.fromEntries(
    RELATIONSHIP_PROP_COLS.filter((detail) => (saved[detail] ?? '') !== (now?.[detail] ?? '')).map((detail) => [
      detail,
      saved[detail] ?? '',
    ]),
  );

const standsAsSaved = (saved: CharacterTie, now?: CharacterTie): boolean =>
  now !== undefined && Object.keys(detailsBack(saved, now)).length === 0;

/** A tie that stands is told only what changed: the facts of its other details keep their quotations. */
export function tieChanges(current: CharacterTie[], restored: CharacterTie[]) {
  const standing = byKey(current);
  return {
    removeTies: missingFrom(restored, current, tieKey).map(({ from, to, type }) => ({ from, to, type })),
    addTies: restored
      .map((tie) => ({ tie, now: standing.get(tieKey(tie)) }))
      .filter(({ tie, now }) => !standsAsSaved(tie, now))
      .map(({ tie, now }) => ({ from: tie.from, to: tie.to, type: tie.type, ...detailsBack(tie, now) })),
  };
}

const tieText = ({ from, to, type }: CharacterTie): string => `${from} ${typeInWords(type)} ${to}`;

function whyNotTied(tie: CharacterTie, ref: string): string | null {
  const other = tie.from === ref ? tie.to : tie.from;
  if (other !== ref && !characterRefExists(other)) return `"${other}" is no longer a character.`;
  return relationshipTypeExists(tie.type) ? null : `"${tie.type}" is no longer a relationship type.`;
}

interface SavedTie {
  /** With the other end as it was called then. */
  then: CharacterTie;
  now: CharacterTie;
}

const otherEnd = (tie: CharacterTie, ref: string): string => (tie.from === ref ? tie.to : tie.from);

const otherNames = (entry: RecordSave, ties: readonly SavedTie[], ref: string): NamesInEntry => ({
  entry,
  kind: 'character',
  names: ties.map(({ then, now }) => [otherEnd(then, ref), otherEnd(now, ref)]),
  record: ref,
});

/**
 * The saved ties of a character, under the name it has now. Where the name of the other end has passed to somebody else
 * since, the tie is with whoever bore it then, as its facts are.
 */
function savedTies(entry: RecordSave, ref: string, standing: Map<string, CharacterTie>): SavedTie[] {
  const savedName = savedNameOf(entry);
  const otherNow = namesSince(entry, 'character');
  const ownEndNow = (name: string) => (name === savedName ? ref : name);
  const eitherEndNow = (name: string) => (name === savedName ? ref : otherNow(name));
  // An upgrade gave the standing ties the type that took its place.
  const typeNow = (type: string) => RETIRED_RELATIONSHIP_TYPES.find(({ from }) => from === type)?.to ?? type;
  return listOf<CharacterTie>(entry.snapshot.relationships).map((stored) => {
    const saved = { ...stored, type: typeNow(stored.type) };
    const then = { ...saved, from: ownEndNow(saved.from), to: ownEndNow(saved.to) };
    if (standing.has(tieKey(then))) return { then, now: then };
    return { then, now: { ...saved, from: eitherEndNow(saved.from), to: eitherEndNow(saved.to) } };
  });
}

/**
 * A deleted character's note with its ties to those who had been deleted before it. Theirs was the last to hold them, and
 * they came back without: nobody was there to be tied to.
 */
export function withTiesOfReturned(note: RecordSave): RecordSave {
  if (note.subjectKind !== 'character') return note;
  const missed = listNotesOfReturned(note).flatMap((other) => {
    const [own, nameNow] = [savedNameOf(other), namesSince(other, 'character')];
    return listOf<CharacterTie>(other.snapshot.relationships).flatMap((tie) => {
      const isHere = nameNow(otherEnd(tie, own)) === note.subjectRef;
      const [from, to] = tie.from === own ? [own, savedNameOf(note)] : [savedNameOf(note), own];
      return isHere ? [{ ...tie, from, to }] : [];
    });
  });
  const relationships = [...listOf<CharacterTie>(note.snapshot.relationships), ...missed];
  return { ...note, snapshot: { ...note.snapshot, relationships } };
}

/** Of ties with characters who have been merged since, the one that the merges would have kept. */
const savedTiesNow = (entry: RecordSave, ties: readonly SavedTie[], ref: string): CharacterTie[] =>
  [...groupBy(ties, ({ now }) => tieKey(now)).values()].flatMap((same) => {
    const kept = same.length > 1 ? keptName(otherNames(entry, same, ref)) : undefined;
    const tie = same.find(({ then }) => otherEnd(then, ref) === kept) ?? same.at(-1);
    return tie ? [tie.now] : [];
  });

export function restorableTies(entry: RecordSave, ref: string, current: CharacterTie[]) {
  const standing = byKey(current);
  const restored: CharacterTie[] = [];
  const skipped: RestorePreview['skippedTies'] = [];
  const waiting: CharacterTie[] = [];
  for (const tie of savedTiesNow(entry, savedTies(entry, ref, standing), ref)) {
    const now = standing.get(tieKey(tie));
    const reason = standsAsSaved(tie, now) ? null : whyNotTied(tie, ref);
    if (reason) skipped.push({ tie: tieText(tie), reason });
    if (reason && !now && disownedRunOf('character', otherEnd(tie, ref))) waiting.push(tie);
    // One that stands stays, even if it could no longer be made.
    const kept = reason ? now : tie;
    if (kept) restored.push(kept);
  }
  return { restored: restored.sort((one, other) => inNameOrder(tieKey(one), tieKey(other))), skipped, waiting };
}

const tieRowKey = ({ from, to, type }: CharacterTie) => ({ from_ref: from, to_ref: to, rel_type: type });

/** Tells the merges since an entry of the ties of its character, which is back under `name`. */
function tellMergesOfTies(entry: RecordSave, name: string): void {
  const back = savedTies(entry, name, new Map()).filter(({ now }) => hasRow(TIES.table, tieRowKey(now)));
  const rows = back.map(({ then }) => ({
    ...(then.from === name
      ? { column: 'to_ref', recordColumn: 'from_ref' }
      : { column: 'from_ref', recordColumn: 'to_ref' }),
    key: tieRowKey(then),
    cells: Object.fromEntries(RELATIONSHIP_PROP_COLS.map((detail) => [columnOfField(detail), then[detail] ?? ''])),
  }));
  tellMergesOfRows(otherNames(entry, back, name), TIES.table, rows);
}

/** Tells the merges since an entry of all whom its record, which is back under `name`, names again. */
export function tellMerges(entry: RecordSave, name: string): void {
  tellMergesOfFields(entry, name);
  if (entry.subjectKind === 'character') tellMergesOfTies(entry, name);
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
