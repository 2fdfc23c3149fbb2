import type { BookContext } from '../../../../shared/types/ai/ai';
import type { AssembledBrief, BriefOptions } from '../../../../shared/types/writing/brief';
import type { GenerationRefused, WritingRunSite } from '../../../../shared/types/writing/writingRun';
import { hasSeries } from '../../../db/database';
import { getSection } from '../../../db/queries/sections/sections';
import { currentSeries } from '../../../db/queries/series/series';
import { resolveBookContext } from '../../ingestion/bookIdentity';
import { assembleBriefFor } from '../brief';

/** All that a scene needs of its series. It is read before the first wait, so a later switch changes nothing of it. */
export interface SceneRequest {
  ok: true;
  brief: AssembledBrief;
  instruction: string;
  site: WritingRunSite;
  book: BookContext;
}

export const refusal = (why: string): GenerationRefused => ({ ok: false, why, remedies: [], exhausted: false });

export function prepareScene(
  chapterId: string,
  arrangementId: string | null,
  options: BriefOptions,
  instruction?: string,
): SceneRequest | GenerationRefused {
  if (!hasSeries()) return refusal('No series is open — open one before writing.');
  if (!getSection(chapterId)) return refusal('That chapter is no longer here.');
  const brief = assembleBriefFor(chapterId, arrangementId, options);
  const { bookTitle, targetTitle, priorChapterCount, orderSource } = brief.report;
  const series = currentSeries();
  const site = {
    series: series?.name ?? '',
    book: bookTitle,
    sectionTitle: targetTitle,
    sectionId: chapterId,
    sections: priorChapterCount + 1,
    order: orderSource,
    ...(series && { seriesId: series.id }),
  };
  return { ok: true, brief, instruction: instruction?.trim() ?? '', site, book: resolveBookContext() };
}
