import { useState } from 'react';
import { placedRelativeIn } from '../../../shared/sections/sectionLineage';
import type { LineageRow, SectionRow, TypedChapter } from '../../../shared/types/sections/section';
import { useRequest } from '../../hooks/useRequest';
import { useProductionStore } from '../../stores/productionStore';
import type { Place } from '../shared/prose/readingPlace';

interface ReadChapter {
  id: string;
  /** That of the book's sections when the reading began. */
  revision: number;
  section: SectionRow | null;
  lineage: LineageRow[];
  /** The version of a variant that stands in the book. */
  standing: SectionRow | null;
  /** What was typed here and neither saved nor given up, because the application ended. */
  typed: TypedChapter | null;
}

async function readChapter(id: string, revision: number): Promise<ReadChapter> {
  const [section, typed] = await Promise.all([taleweft.section.get(id), taleweft.section.getTyped(id)]);
  const lineage = section ? await taleweft.section.lineage(section.bookId) : [];
  const standingId = section?.inBook === false && placedRelativeIn(lineage)(id)?.id;
  return {
    id,
    revision,
    section,
    lineage,
    standing: standingId ? await taleweft.section.get(standingId) : null,
    typed,
  };
}

/**
 * Which text of a chapter its page shows. An author's words hang on it: an editor that opens on an older text brings that
 * back with its next save.
 */
export function useShownChapter(chapterId: string) {
  const { sectionsRevision, bumpSections } = useProductionStore();
  // The list stays until that of the next chapter is read; a text never shows under another's address.
  const { data, failure, reload } = useRequest(
    () => readChapter(chapterId, sectionsRevision),
    [],
    [chapterId, sectionsRevision],
  );
  const chapter = data?.id === chapterId ? data : null;

  // What was saved shows until it is read again.
  const [saved, setSaved] = useState<{ section: SectionRow; revision: number } | null>(null);
  const isNewer = saved?.section.id === chapterId && saved.revision > (data?.revision ?? 0);
  const storedSection = isNewer ? saved.section : (chapter?.section ?? null);

  const [edited, setEdited] = useState<SectionRow | null>(null);
  if (edited && edited.id !== chapterId) setEdited(null);
  // An editor closes when its typing is saved or given up; the page may have been read before that.
  const [settledId, setSettledId] = useState('');
  // Where in the text the author reads or types: she stays there when the one turns into the other.
  const [place, setPlace] = useState<{ id: string; at: Place | null } | null>(null);
  if (place && place.id !== chapterId) setPlace(null);

  return {
    failure,
    reload,
    /** Undefined until a first chapter has been read. */
    lineage: data?.lineage,
    standing: chapter?.standing ?? null,
    /** As the series has it. */
    storedSection,
    /** As it was when its editing began, or after a save that failed half-way; null while it is only read. */
    edited,
    isMissing: chapter !== null && !edited && !storedSection,
    /** What was typed before the application ended, until the author has saved it or given it up. */
    recovered: settledId === chapterId ? null : (chapter?.typed ?? null),
    startAt: place?.at ?? null,

    edit(section: SectionRow, at: Place | null): void {
      setPlace({ id: chapterId, at });
      setEdited(section);
    },
    endEditing(at: Place): void {
      setSettledId(chapterId);
      setPlace({ id: chapterId, at });
      setEdited(null);
    },
    keepSaved(section: SectionRow): void {
      bumpSections();
      setSaved({ section, revision: useProductionStore.getState().sectionsRevision });
      // A save that failed half-way leaves the editor open, on what is stored by now.
      setEdited((now) => now && section);
    },
    /** Closes the editor of a chapter that has been deleted. */
    forget: (id: string): void => setEdited((now) => (now?.id === id ? null : now)),
  };
}
