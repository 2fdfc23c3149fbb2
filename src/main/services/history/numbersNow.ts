import { listOf } from '../../../shared/common/storedValues';
import type { RecordSave, SavedForm } from '../../../shared/types/facts/history';
import type { EscalationPoint } from '../../../shared/types/records/records';
import { listRecordSaves } from '../../db/queries/history/recordSaves';

/** An entry names chapters by the numbers that they had then, and they may have moved since. */

/** A point of an arc is told from the others by what it says. */
interface Mention {
  of: unknown;
  chapter: unknown;
}

const mentionsIn = ({ escalationPoints, chapterNumber }: SavedForm): Mention[] => [
  ...listOf<EscalationPoint>(escalationPoints).map(({ description, episodeNumber }) => ({
    of: description,
    chapter: episodeNumber,
  })),
  { of: null, chapter: chapterNumber },
];

const isByChapters = ({ who, changedFields }: RecordSave): boolean =>
  who === 'tool' && changedFields.every((field) => field === 'escalationPoints' || field === 'chapterNumber');

function movedBetween(formBefore: SavedForm, formAfter: SavedForm): Map<unknown, unknown> {
  const mentions = mentionsIn(formAfter);
  return new Map(
    mentionsIn(formBefore).flatMap(({ of, chapter }, place) => {
      const mention = mentions[place];
      return mention && mention.of === of && mention.chapter ? [[chapter, mention.chapter]] : [];
    }),
  );
}

/** `formNow` is the record as it stands: a draft follows its chapter without an entry. */
export function snapshotWithNumbersNow(entry: RecordSave, snapshot: SavedForm, formNow: SavedForm): SavedForm {
  if (!('escalationPoints' in snapshot || 'chapterNumber' in snapshot)) return snapshot;
  const saves = listRecordSaves(entry.subjectKind, entry.subjectRef);
  const since = saves.slice(saves.findIndex(({ id }) => id === entry.id));
  const moves = since.flatMap(({ snapshot: form }, at) => {
    const next = since[at + 1];
    return next && !isByChapters(next) ? [] : movedBetween(form, next?.snapshot ?? formNow);
  });
  const numberNow = (number: unknown): unknown => moves.reduce((at, moved) => moved.get(at) ?? at, number);
  return {
    ...snapshot,
    ...('chapterNumber' in snapshot && { chapterNumber: numberNow(snapshot.chapterNumber) }),
    ...('escalationPoints' in snapshot && {
      escalationPoints: listOf<EscalationPoint>(snapshot.escalationPoints).map((point) => ({
        ...point,
        episodeNumber: numberNow(point.episodeNumber),
      })),
    }),
  };
}
