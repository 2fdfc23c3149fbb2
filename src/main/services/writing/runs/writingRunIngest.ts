import { snippetOf } from '../../../../shared/audits/gather';
import { wordCount } from '../../../../shared/sections/sectionDivergence';
import type { ChapterFromDocument } from '../../../../shared/types/ingestion/chapterSpine';
import { type GenerationRef, READ_IN_LABEL } from '../../../../shared/types/writing/writingRun';
import { runTime } from '../../../../shared/writing/runTime';
import { hasSeries } from '../../../db/database';
import { getDocumentByHash } from '../../../db/queries/facts/documents';
import { getBook } from '../../../db/queries/sections/books';
import { getChapter } from '../../../db/queries/sections/chapters';
import { currentSeries, getSeries } from '../../../db/queries/series/series';
import { makeChapterFromDocument } from '../../ingestion/chapters/chapterSpine/fromDocument';
import { prepareSourceContent } from '../../ingestion/intake/intake';
import { isSafeRunId, readWritingGeneration, readWritingRun, UNSAFE_RUN_ID } from './writingRuns';

/** A generation enters a series only when the author asks: first read in as a proposal, then made a chapter. */

interface StoredGeneration extends GenerationRef {
  root: string;
}

interface OpenSeries {
  /** Its name; empty when none is open. */
  openSeries: string;
  openSeriesId?: string | undefined;
}

export type GenerationForIngest =
  | { ok: false; why: string }
  | (GenerationRef & {
      ok: true;
      /** The prose alone, without the run's header. */
      text: string;
      title: string;
      series: string;
      book: string;
      sectionTitle: string;
      sectionId: string | null;
      words: number;
      model: string;
      /** When it was written and for which request, which tells the scenes of one chapter apart. */
      occasion: string;
    });

const refused = (why: string) => ({ ok: false as const, why });

const sameSeries = (nameA: string, nameB: string): boolean =>
  nameA.trim().toLocaleLowerCase() === nameB.trim().toLocaleLowerCase();

export function seriesInForce(): OpenSeries {
  const series = currentSeries();
  return { openSeries: series?.name ?? '', openSeriesId: series?.id };
}

export function resolveGenerationForIngest(input: StoredGeneration & OpenSeries): GenerationForIngest {
  const { root, runId, callIndex, openSeries, openSeriesId } = input;
  if (!isSafeRunId(runId)) return refused(UNSAFE_RUN_ID);
  const run = readWritingRun(root, runId);
  if (!run.readable) return refused(run.reason);
  if (!openSeries.trim())
    return refused('no series is open — open the series this run wrote into before reading it in');
  const { series, seriesId, book, sectionTitle, sectionId } = run.site;
  // The id outlives a rename, and tells two series of one name apart. Once the series is gone, the open one may be its copy:
  // an import gives it another id and often another name, and leaves its chapters theirs.
  const isStillHere = seriesId !== null && getSeries(seriesId) !== null;
  const hasItsName = sameSeries(series, openSeries);
  const hasItsChapter = () => hasSeries() && sectionId !== null && getChapter(sectionId) !== null;
  if (isStillHere ? seriesId !== openSeriesId : !hasItsName && !hasItsChapter()) {
    const which = hasItsName ? 'another one of that name' : `"${openSeries}"`;
    return refused(`that run wrote into "${series}"; the open series is ${which}`);
  }
  const { body, missing } = readWritingGeneration(root, runId, callIndex);
  if (missing !== null) return refused(missing);
  const text = body.trim();
  if (!text) return refused('that generation holds no prose beneath its header — there is nothing to read in');

  const { unit, depth, rep } = run.generations[callIndex] ?? {};
  const title = `${sectionTitle.trim() || book} — ${unit} (${depth}, rep ${rep}) · run ${runId}`;
  const words = wordCount(text);
  const [time, request] = [runTime(runId), snippetOf(run.instruction)];
  const occasion = (time && `, ${time}`) + (request && `: ${request}`);
  const contents = { text, title, words, model: run.model, occasion };
  return { ok: true, ...contents, series, book, sectionTitle, runId, callIndex, sectionId };
}

/** The chapter stands beside the one that the prose was written for, as a variant of it. */
export function makeChapterFromGeneration(ref: StoredGeneration): ChapterFromDocument {
  if (!hasSeries()) return refused('No series is open — open one before promoting a generation.');
  const generation = resolveGenerationForIngest({ ...ref, ...seriesInForce() });
  if (!generation.ok) return generation;
  const document = getDocumentByHash(prepareSourceContent(generation.text, 'markdown').contentHash);
  if (!document)
    return refused(`this generation has not been read in yet — press “${READ_IN_LABEL}” first, then promote it`);

  // Since the run, that chapter may have been deleted or its book renamed.
  const parent = getChapter(generation.sectionId ?? '');
  return makeChapterFromDocument({
    documentId: document.id,
    title: generation.sectionTitle.trim() || generation.book,
    bookTitle: (parent && getBook(parent.bookId))?.title ?? generation.book,
    parentChapterId: parent?.id ?? null,
    branchReason: `written by ${generation.model} to your brief${generation.occasion}`,
  });
}
