import { listOf } from '../../../shared/common/storedValues';
import { isNothingThere, serializeFieldValue } from '../../../shared/facts/fieldValues';
import type { HistoryKind, RecordSave, RestorePreview, SavedForm } from '../../../shared/types/facts/history';
import type { CharacterTie } from '../../../shared/types/records/character';
import type { CharacterListEdits } from '../../../shared/types/records/characterEdits';
import { getRecordSave } from '../../db/queries/history/recordSaves';
import { savedNameOf } from '../../db/queries/history/savedChanges';
import { savedRowOf } from '../../db/queries/history/savedForms';
import { listEntityImages } from '../../db/queries/pictures/entityImages';
import { snapshotWithNamesNow } from '../history/namesNow';
import { snapshotWithNumbersNow } from '../history/numbersNow';
import { imageFileExists } from '../pictures/pictureFiles';
import type { ImageSave } from '../pictures/recordPictures';
import { DOOR_FIELDS, notRestoredReason, restorableKeys } from './restorableFields';
import { restorablePictures, restorableTies, skillChanges, tieChanges } from './restoredLists';

/** What a restore will do, worked out before anything is written. */
export interface RestorePlan {
  /** The record's fields, as its writer takes them. */
  data: Record<string, unknown>;
  /** The skills and ties of a character that go and come. */
  edits: CharacterListEdits;
  /** Ties to disowned characters, who have kept theirs: they show once such a one is put back. */
  waitingTies?: CharacterTie[];
  /** Only where the folder of the pictures is known. */
  images?: ImageSave;
  preview: RestorePreview;
}

/** An empty value and a missing one say the same. */
function differ(value: unknown, otherValue: unknown): boolean {
  const [text, otherText] = [serializeFieldValue(value), serializeFieldValue(otherValue)];
  return text !== otherText && !(isNothingThere(text) && isNothingThere(otherText));
}

function dataOf(kind: HistoryKind, ref: string, snapshot: SavedForm): Record<string, unknown> {
  const { catalogue = [], lists = [], plain = [] } = DOOR_FIELDS[kind];
  const isSaved = (field: string) => field in snapshot;
  const data = Object.fromEntries([
    ...catalogue
      .filter(({ field }) => isSaved(field))
      .map((spec) => [spec.field, spec.kind === 'array' ? listOf(snapshot[spec.field]) : (snapshot[spec.field] ?? '')]),
    ...lists.filter(isSaved).map((field) => [field, listOf(snapshot[field])]),
    ...plain.filter(isSaved).map((field) => [field, snapshot[field]]),
  ]);
  if (kind !== 'draft') return data;
  const { chapterNumber, ...draft } = data;
  return { ...draft, filename: ref, episodeNumber: Number(chapterNumber) || 0 };
}

export const changeOf = (field: string, then: unknown, now: unknown): RestorePreview['changes'][number] => ({
  field,
  then,
  now,
});

/** Plans how a record gets from its present state to that of an entry. What the entry doesn't hold is left alone. */
export function planFrom(
  kind: HistoryKind,
  ref: string,
  entry: RecordSave,
  formNow: SavedForm,
  mediaRoot?: string,
): RestorePlan {
  const snapshot = snapshotWithNumbersNow(entry, snapshotWithNamesNow(entry), formNow);
  const keys = restorableKeys(kind);
  const target = Object.fromEntries(keys.filter((key) => key in snapshot).map((key) => [key, snapshot[key]]));

  const tiesNow = listOf<CharacterTie>(formNow.relationships);
  const ties = 'relationships' in target ? restorableTies(entry, ref, tiesNow) : null;
  if (ties) target.relationships = ties.restored;

  const imagesNow = listOf(formNow.images).length > 0 ? listEntityImages(kind, ref) : [];
  const isStored = (fileName: string) => mediaRoot !== undefined && imageFileExists(mediaRoot, fileName);
  const pictures = 'images' in target ? restorablePictures(listOf(snapshot.images), imagesNow, isStored) : null;
  if (pictures) target.images = pictures.restored;

  const savedName = savedNameOf(entry);
  return {
    data: dataOf(kind, ref, snapshot),
    edits: {
      ...('skills' in target && skillChanges(listOf(formNow.skills), listOf(snapshot.skills))),
      ...(ties && tieChanges(tiesNow, ties.restored)),
    },
    waitingTies: ties?.waitingTies,
    images: pictures && mediaRoot !== undefined ? { edits: { items: pictures.items }, root: mediaRoot } : undefined,
    preview: {
      changes: keys
        .filter((field) => field in target && differ(target[field], formNow[field]))
        .map((field) => changeOf(field, target[field], formNow[field])),
      notRestored: Object.keys(snapshot)
        .filter((field) => !keys.includes(field) && differ(snapshot[field], formNow[field]))
        .flatMap((field) => {
          const reason = notRestoredReason(field, ref, formNow);
          return reason ? { field, reason } : [];
        }),
      skippedTies: ties?.skipped ?? [],
      skippedPictures: pictures?.skipped ?? [],
      savedAs: kind === 'series_bible' || savedName === ref ? null : savedName,
    },
  };
}

/** Plans putting a record back to one of its saves. */
export function planRestore(kind: HistoryKind, ref: string, saveId: string, mediaRoot?: string): RestorePlan {
  const entry = getRecordSave(saveId);
  if (entry?.subjectKind !== kind || entry.subjectRef !== ref) {
    throw new Error("That entry is not in this record's History.");
  }
  if (entry.act !== null) {
    throw new Error('A note records something you did at once; it is not a save you can go back to.');
  }
  const formNow = savedRowOf(kind, ref);
  if (!formNow) throw new Error('This record no longer exists, so there is nothing to restore it onto.');
  return planFrom(kind, ref, entry, formNow, mediaRoot);
}

export const previewRestore = (kind: HistoryKind, ref: string, saveId: string, mediaRoot?: string): RestorePreview =>
  planRestore(kind, ref, saveId, mediaRoot).preview;
