import { useEffect, useRef, useState } from 'react';
import { counted } from '../../../shared/common/counted';
import { groupBy } from '../../../shared/common/groupBy';
import { listWords } from '../../../shared/common/listWords';
import { imageEditsOf, type PictureEntry } from '../../../shared/pictures/pictureEdits';
import type { MergeSubjectKind } from '../../../shared/types/identity/identity';
import type { ImageEdits, RefusedImage } from '../../../shared/types/records/image';
import { useAction } from '../../hooks/useAction';
import { useRequest } from '../../hooks/useRequest';
import { useUnsavedPart } from '../../hooks/useUnsavedParts';
import { say } from '../shared/status/say';

export type StagedImages = ReturnType<typeof useStagedImages>;

async function listPictures(kind: MergeSubjectKind, name: string): Promise<PictureEntry[]> {
  return (await taleweft.images.list(kind, name)).map((picture) => ({ ...picture, key: picture.id }));
}

/** Names all of them, since nothing else tells which are missing. */
function refusalOf(refused: readonly RefusedImage[]): string {
  const groups = [...groupBy(refused, ({ why }) => why)];
  return groups
    .map(([why, files]) => `Not added: ${listWords(files.map(({ name }) => `“${name}”`))}. ${why}`)
    .join('\n');
}

/**
 * The files that were copied into the series for this editing. They are all offered for deletion when the editor goes,
 * and the main process keeps those that a record names. So that waits for a Save under way, whose pictures have no rows
 * yet, and for a file dialog that is still open.
 */
function useStagedFiles() {
  const fileNames = useRef<string[]>([]);
  const underWay = useRef<Promise<unknown>[]>([]);
  useEffect(() => {
    async function discard(): Promise<void> {
      await Promise.allSettled(underWay.current);
      const staged = fileNames.current.splice(0);
      if (staged.length > 0) await taleweft.images.discard(staged);
    }
    // A file that stays behind costs some room and no more.
    return () => void discard().catch(() => undefined);
  }, []);
  return {
    /** Answers a key for its entry. */
    note: (fileName: string): string => `staged-${fileNames.current.push(fileName)}`,
    keepDuring<Answer>(work: Promise<Answer>): Promise<Answer> {
      underWay.current.push(work);
      return work;
    },
  };
}

/**
 * The pictures of a record for one opening of its editor; a new record has no name and no pictures. `name` stays the
 * one it was opened under: pictures keep their ids through a rename.
 */
export function useStagedImages(kind: MergeSubjectKind, name: string | undefined) {
  const request = useRequest(async () => (name === undefined ? null : listPictures(kind, name)), [kind, name]);
  const storedPictures = request.data ?? [];
  const [stagedPictures, setStagedPictures] = useState<{ entries: PictureEntry[]; removed: PictureEntry[] }>();
  const untouched = { entries: storedPictures, removed: [] };
  const { entries, removed } = stagedPictures ?? untouched;
  const changeShown = (change: (last: PictureEntry[]) => PictureEntry[]): void =>
    setStagedPictures((last = untouched) => ({ ...last, entries: change(last.entries) }));

  const files = useStagedFiles();
  async function stage(): Promise<unknown> {
    if (name === undefined) return;
    const answer = await taleweft.images.stage(kind, name);
    if (answer.cancelled) return answer;
    const newEntries = answer.staged.map(({ fileName, thumbUrl }) => ({
      key: files.note(fileName),
      fileName,
      thumbUrl,
      caption: '',
      sourceNote: '',
      addedBy: 'human',
    }));
    changeShown((last) => [...last, ...newEntries]);
    if (newEntries.length > 0) say(`${counted(newEntries.length, 'picture')} added, and not saved yet.`);
    if (answer.refused.length > 0) throw new Error(refusalOf(answer.refused));
  }
  const adding = useAction(() => files.keepDuring(stage()));

  const having = (key: string) => (entry: PictureEntry) => entry.key === key;
  const without = (entries: PictureEntry[], key: string) => entries.filter((entry) => entry.key !== key);
  const edits = imageEditsOf(entries, storedPictures);
  useUnsavedPart(edits !== undefined);

  return {
    entries,
    removed,
    count: entries.length,
    loaded: request.data !== null,
    busy: adding.busy,
    error: request.failure ?? adding.failure,
    add: adding.run,
    remove(key: string): void {
      const goneEntries = entries.filter((entry) => entry.key === key && entry.id !== undefined);
      setStagedPictures({ entries: without(entries, key), removed: [...removed, ...goneEntries] });
    },
    keep(key: string): void {
      setStagedPictures({ entries: [...entries, ...removed.filter(having(key))], removed: without(removed, key) });
    },
    moveTo(key: string, index: number): void {
      if (index < 0 || index >= entries.length) return;
      changeShown((last) => without(last, key).toSpliced(index, 0, ...last.filter(having(key))));
    },
    setText(key: string, text: Partial<Pick<PictureEntry, 'caption' | 'sourceNote'>>): void {
      changeShown((last) => last.map((entry) => (entry.key === key ? { ...entry, ...text } : entry)));
    },
    /** Runs a whole Save with the pictures' part of it. Their files stay until it has ended, whatever closes. */
    saveWith: (save: (edits: ImageEdits | undefined) => Promise<void>): Promise<void> => files.keepDuring(save(edits)),
  };
}
