import { useEffect, useRef, useState } from 'react';
import type { KinshipQueryResult, KinshipQuerySpec } from '../../shared/types/knowledge/kinshipQuery';
import { KinshipAnswer } from '../components/knowledge/kinship/KinshipAnswer';
import { KinshipForm, type Vocabulary } from '../components/knowledge/kinship/KinshipForm';
import { Page } from '../components/shared/layout/Page';
import { Failure } from '../components/shared/status/Failure';
import { useAction } from '../hooks/useAction';
import { useRequest } from '../hooks/useRequest';

const readVocabulary = async (): Promise<Vocabulary> => ({
  types: await taleweft.writing.listRelationshipTypes(),
  genders: await taleweft.writing.listGenders(),
});

/** Answers a question that crosses several ties between characters. */
export function KinshipQueryPage() {
  const request = useRequest(readVocabulary, []);
  const vocabulary = request.data ?? { types: [], genders: [] };
  // An answer keeps its query: the form may have moved on, and the lines about the chain would then be of another one.
  const [answer, setAnswer] = useState<{ run: number; query: KinshipQuerySpec; result: KinshipQueryResult }>();
  const ask = useAction(async (query: KinshipQuerySpec) => {
    const result = await taleweft.writing.kinshipQuery(query);
    setAnswer((last) => ({ run: (last?.run ?? 0) + 1, query, result }));
  });

  // Under a form of several steps the outcome would arrive out of sight.
  const outcome = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (answer || ask.failure) outcome.current?.scrollIntoView({ block: 'nearest' });
  }, [answer, ask.failure]);

  return (
    <Page
      title="Kinship Query"
      purpose={
        <>
          Ask a question that crosses several relationships —{' '}
          <em>the wives who have daughters who have children who have daughters married to doctors</em>. Each step
          follows one tie. Kinship is stored ungendered, so “Wife” and “Husband” are one tie read through each person’s
          own gender.
        </>
      }
    >
      <Failure sentence={request.failure} onRetry={request.reload} />
      <KinshipForm vocabulary={vocabulary} busy={ask.busy} onRun={(query) => void ask.run(query)} />
      <div ref={outcome} className="scroll-my-6 space-y-4 empty:hidden">
        <Failure sentence={ask.failure} />
        {answer && (
          <KinshipAnswer key={answer.run} query={answer.query} result={answer.result} types={vocabulary.types} />
        )}
      </div>
    </Page>
  );
}
