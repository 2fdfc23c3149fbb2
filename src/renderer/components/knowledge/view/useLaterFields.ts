import { isAudienceExposure } from '../../../../shared/disclosure/assembly';
import { SUBJECT_OF_NODE_TYPE } from '../../../../shared/disclosure/graphPlacement';
import type { GraphNodeSummary } from '../../../../shared/knowledge/view/graphElements';
import { useRequest } from '../../../hooks/useRequest';
import { labelInSeries, useSeriesCutoffs } from '../../disclosure/useSeriesCutoffs';
import { useSubjectFacts } from '../../facts/useSubjectFacts';
import type { ReaderAtChapter } from './useGraphCutoff';

interface LaterFields {
  /** Each with where the reader learns it. Null until they are known. */
  fields: ReadonlyMap<string, string> | null;
  /** Where the reader learns the name; null when that is known already. */
  name: string | null;
  failure: string | null;
}

/** What is said of a node that a reader at this chapter doesn't know yet. */
export function useLaterFields({ type, label }: GraphNodeSummary, reader: ReaderAtChapter): LaterFields {
  const subjectKind = SUBJECT_OF_NODE_TYPE[type];
  const view = useRequest(async () => {
    if (!subjectKind) return null;
    const question = { subjectRef: label, ...reader };
    const [asOf, name] = await Promise.all([
      taleweft.disclosure.asOf({ subjectKind, ...question }),
      subjectKind === 'character' ? taleweft.disclosure.laterName(question) : null,
    ]);
    return { ...asOf, name };
  }, [subjectKind, label, reader]);
  const facts = useSubjectFacts(subjectKind ?? '', subjectKind && label);
  const chapters = useSeriesCutoffs();
  if (!subjectKind) return { fields: new Map(), name: null, failure: null };
  const failure = view.failure ?? facts.failure ?? chapters.failure;
  if (!view.data || !facts.data || !chapters.data) return { fields: null, name: null, failure };

  const toldFactIds = new Set(view.data.told.filter(isAudienceExposure).map(({ factId }) => factId));
  const laterEvents = view.data.untold.filter((event) => isAudienceExposure(event) && !toldFactIds.has(event.factId));
  const fieldOf = new Map(facts.data.facts.map(({ id, field }) => [id, field]));
  const labelOf = new Map(chapters.data.map((chapter) => [chapter.chapterId, labelInSeries(chapter)]));
  const fields = laterEvents.map(
    ({ factId, position }) => [fieldOf.get(factId) ?? '', labelOf.get(position.ref) ?? 'a later chapter'] as const,
  );
  return { fields: new Map(fields), name: view.data.name, failure };
}
