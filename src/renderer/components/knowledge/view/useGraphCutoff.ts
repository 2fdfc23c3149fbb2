import { useState } from 'react';
import { arrangementLensRequest } from '../../../../shared/disclosure/readingOrder';
import { useRequest } from '../../../hooks/useRequest';
import { readKnownNames } from '../../disclosure/readKnownNames';
import { useReaderLens } from '../../disclosure/useReaderLens';

export type GraphCutoff = ReturnType<typeof useGraphCutoff>;

/** A reader who has come as far as a chapter, in the form in which a request names one. */
export type ReaderAtChapter = NonNullable<GraphCutoff['reader']>;

/**
 * The graph as a reader knows it at the end of a chapter, read again for each new `graph`. The chapter comes with the
 * answer, so that the picker never names one that isn't drawn.
 */
export function useGraphCutoff(graph: object) {
  const lens = useReaderLens();
  const { offering, arrangementId } = lens;
  // A record, so that choosing a chapter that failed asks again.
  const [choice, setChoice] = useState<{ chapterId: string } | null>(null);
  const cutoff = offering?.cutoffs.find(({ chapterId }) => chapterId === choice?.chapterId);
  if (choice && offering && !cutoff) setChoice(null);

  const asOf = useRequest(
    async () => {
      if (!offering || !cutoff) return null;
      const [view, knownNames] = await Promise.all([
        taleweft.disclosure.graphAsOf(cutoff.position, undefined, offering.bookId, arrangementId),
        readKnownNames(cutoff.position, offering.bookId, arrangementId),
      ]);
      const reader = { cutoff: cutoff.position, bookId: offering.bookId, arrangementId };
      return { chapterId: cutoff.chapterId, view, knownNames, reader };
    },
    [offering],
    [choice, graph],
  );

  const request = offering && arrangementLensRequest(arrangementId, offering);
  return {
    lens,
    chapterId: asOf.data?.chapterId ?? null,
    view: asOf.data?.view ?? null,
    knownNames: asOf.data?.knownNames,
    reader: asOf.data?.reader ?? null,
    /** On a long series that takes seconds, in which the picker still names the chapter that is drawn. */
    isReading: asOf.loading && cutoff !== undefined,
    chooseChapter: (chapterId: string | null) => setChoice(chapterId === null ? null : { chapterId }),
    failure: asOf.failure ?? lens.failure,
    /** Why no chapter can be chosen. */
    notice: request?.ask === false ? request.notice : null,
  };
}
