import type {
  ChapterCounts,
  ChapterSpineSummary,
  DocumentSpineResult,
} from '../../../../shared/types/ingestion/chapterSpine';
import type { StoredDocument } from '../../../../shared/types/ingestion/document';
import { listDocuments } from '../../../db/queries/facts/documents';
import { forEachInSlices } from '../../tasks/inSlices';
import { detectChapters } from './chapterDetection';
import { persistChapterSpine } from './chapterSpine';

function detectAndPersist({ id, title, content }: StoredDocument): DocumentSpineResult {
  const spine = detectChapters(content);
  const { chapters, confidence, rejected, reason } = spine;
  return {
    ...{ documentId: id, documentTitle: title, confidence, chaptersDetected: chapters.length, rejected },
    persisted: chapters.length > 0 ? persistChapterSpine(id, spine) : null,
    ...(reason && { reason }),
  };
}

/** A manuscript that was revised and read in again is stored twice, and its chapters are those of the later text. */
function withoutEarlierRevisions(documents: StoredDocument[]): StoredDocument[] {
  const latest = new Map(documents.map(({ id, sourcePath }) => [sourcePath, id]));
  return documents.filter(({ id, sourcePath }) => !sourcePath || latest.get(sourcePath) === id);
}

/**
 * Finds the chapters of every text in the series; what it found before is updated in place. It waits between books, so
 * the caller pins it to its series.
 */
export async function runChapterSpineDetection(): Promise<ChapterSpineSummary> {
  const results: DocumentSpineResult[] = [];
  await forEachInSlices(
    withoutEarlierRevisions(listDocuments()),
    (document) => void results.push(detectAndPersist(document)),
  );
  const spines = results.flatMap(({ persisted }) => persisted ?? []);
  const total = (count: keyof ChapterCounts): number => spines.reduce((sum, spine) => sum + spine[count], 0);
  return {
    documentsScanned: results.length,
    documentsWithSpine: spines.length,
    documentsWithoutSpine: results.length - spines.length,
    chaptersCreated: total('chaptersCreated'),
    chaptersUpdated: total('chaptersUpdated'),
    chaptersSkippedAuthored: total('chaptersSkippedAuthored'),
    results,
  };
}

/** For the log. */
export const detectionCounts = (summary: ChapterSpineSummary): string =>
  `scanned=${summary.documentsScanned} withSpine=${summary.documentsWithSpine} withoutSpine=${summary.documentsWithoutSpine} created=${summary.chaptersCreated} updated=${summary.chaptersUpdated} skippedAuthored=${summary.chaptersSkippedAuthored}`;
