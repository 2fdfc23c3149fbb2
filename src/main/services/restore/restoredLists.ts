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

/** The entries that `list` lacks, told apart by all that they say. */
function missingFrom<Entry>(list: readonly Entry[], entries: readonly Entry[], textOf: (entry: Entry) => string) {
  const listTexts = new Set(list.map(textOf));
  return entries.filter((entry) => !listTexts.has(textOf(entry)));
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
const detailsBack = (saved: CharacterTie, tieNow?: CharacterTie): Partial<TieDetails> =>
  Object.fromEntries(
    RELATIONSHIP_PROP_COLS.filter((detail) => (saved[detail] ?? '') !== (tieNow?.[detail] ?? '')).map((detail) => [
      detail,
      saved[detail] ?? '',
    ]),
  );

const standsAsSaved = (saved: CharacterTie, tieNow?: CharacterTie): boolean =>
  tieNow !== undefined && Object.keys(detailsBack(saved, tieNow)).length === 0;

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
  const otherName = tie.from === ref ? tie.to : tie.from;
  if (otherName !== ref && !characterRefExists(otherName)) return `"${otherName}" is no longer a character.`;
  return relationshipTypeExists(tie.type) ? null : `"${tie.type}" is no longer a relationship type.`;
}

interface SavedTie {
  /** With the other end as it was called then. */
  tieThen: CharacterTie;
  tieNow: CharacterTie;
}

const otherEnd = (tie: CharacterTie, ref: string): string => (tie.from === ref ? tie.to : tie.from);

const otherNames = (entry: RecordSave, ties: readonly SavedTie[], ref: string): NamesInEntry => ({
  entry,
  kind: 'character',
  names: ties.map(({ tieThen, tieNow }) => [otherEnd(tieThen, ref), otherEnd(tieNow, ref)]),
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
  return listOf<CharacterTie>(entry.snapshot.relationships).map((storedTie) => {
    const saved = { ...storedTie, type: typeNow(storedTie.type) };
    const tieThen = { ...saved, from: ownEndNow(saved.from), to: ownEndNow(saved.to) };
    if (standing.has(tieKey(tieThen))) return { tieThen, tieNow: tieThen };
    return { tieThen, tieNow: { ...saved, from: eitherEndNow(saved.from), to: eitherEndNow(saved.to) } };
  });
}

/**
 * A deleted character's note with its ties to those who had been deleted before it. Theirs was the last to hold them, and
 * they came back without: nobody was there to be tied to.
 */
export function withTiesOfReturned(note: RecordSave): RecordSave {
  if (note.subjectKind !== 'character') return note;
  const missedTies = listNotesOfReturned(note).flatMap((otherNote) => {
    const [ownName, nameNow] = [savedNameOf(otherNote), namesSince(otherNote, 'character')];
    return listOf<CharacterTie>(otherNote.snapshot.relationships).flatMap((tie) => {
      const isHere = nameNow(otherEnd(tie, ownName)) === note.subjectRef;
      const [from, to] = tie.from === ownName ? [ownName, savedNameOf(note)] : [savedNameOf(note), ownName];
      return isHere ? [{ ...tie, from, to }] : [];
    });
  });
  const relationships = [...listOf<CharacterTie>(note.snapshot.relationships), ...missedTies];
  return { ...note, snapshot: { ...note.snapshot, relationships } };
}

/** Of ties with characters who have been merged since, the one that the merges would have kept. */
const savedTiesNow = (entry: RecordSave, ties: readonly SavedTie[], ref: string): CharacterTie[] =>
  [...groupBy(ties, ({ tieNow }) => tieKey(tieNow)).values()].flatMap((group) => {
    const keptEnd = group.length > 1 ? keptName(otherNames(entry, group, ref)) : undefined;
    const tie = group.find(({ tieThen }) => otherEnd(tieThen, ref) === keptEnd) ?? group.at(-1);
    return tie ? [tie.tieNow] : [];
  });

export function restorableTies(entry: RecordSave, ref: string, current: CharacterTie[]) {
  const standing = byKey(current);
  const restored: CharacterTie[] = [];
  const skipped: RestorePreview['skippedTies'] = [];
  const waitingTies: CharacterTie[] = [];
  for (const tie of savedTiesNow(entry, savedTies(entry, ref, standing), ref)) {
    const tieNow = standing.get(tieKey(tie));
    const reason = standsAsSaved(tie, tieNow) ? null : whyNotTied(tie, ref);
    if (reason) skipped.push({ tie: tieText(tie), reason });
    if (reason && !tieNow && disownedRunOf('character', otherEnd(tie, ref))) waitingTies.push(tie);
    // One that stands stays, even if it could no longer be made.
    const keptTie = reason ? tieNow : tie;
    if (keptTie) restored.push(keptTie);
  }
  return { restored: restored.sort((one, other) => inNameOrder(tieKey(one), tieKey(other))), skipped, waitingTies };
}

const tieRowKey = ({ from, to, type }: CharacterTie) => ({ from_ref: from, to_ref: to, rel_type: type });

/** Tells the merges since an entry of the ties of its character, which is back under `name`. */
function tellMergesOfTies(entry: RecordSave, name: string): void {
  const returnedTies = savedTies(entry, name, new Map()).filter(({ tieNow }) => hasRow(TIES.table, tieRowKey(tieNow)));
  const rows = returnedTies.map(({ tieThen: tie }) => ({
    ...(tie.from === name
      ? { column: 'to_ref', recordColumn: 'from_ref' }
      : { column: 'from_ref', recordColumn: 'to_ref' }),
    key: tieRowKey(tie),
    cells: Object.fromEntries(RELATIONSHIP_PROP_COLS.map((detail) => [columnOfField(detail), tie[detail] ?? ''])),
  }));
  tellMergesOfRows(otherNames(entry, returnedTies, name), TIES.table, rows);
}

/** Tells the merges since an entry of all whom its record, which is back under `name`, names again. */
export function tellMerges(entry: RecordSave, name: string): void {
  tellMergesOfFields(entry, name);
  if (entry.subjectKind === 'character') tellMergesOfTies(entry, name);
}

/** The saved pictures: those the record still shows, and those whose file is still there. */
export function restorablePictures(
  saved: SavedImage[],
  currentImages: readonly EntityImage[],
  isStored: (fileName: string) => boolean,
) {
  const unmatched = [...currentImages];
  const items: ImageEdits['items'] = [];
  const restored: SavedImage[] = [];
  const skipped: RestorePreview['skippedPictures'] = [];
  for (const image of saved) {
    const place = unmatched.findIndex(({ fileName }) => fileName === image.fileName);
    const [keptImage] = place < 0 ? [] : unmatched.splice(place, 1);
    const { fileName, caption, sourceNote } = image;
    if (!keptImage && !isStored(fileName)) {
      skipped.push({
        picture: caption || 'A picture with no caption',
        reason: 'Its file is no longer in the store.',
      });
      continue;
    }
    items.push({ ...(keptImage ? { id: keptImage.id } : { fileName }), caption, sourceNote });
    restored.push({ fileName, caption, sourceNote });
  }
  return { items, restored, skipped };
}
