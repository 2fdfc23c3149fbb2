import type { StoredChunk } from '../../../../shared/types/ingestion/chunk';
import type { TriageSummary } from '../../../../shared/types/ingestion/reading';
import { listChunksByDocument } from '../../../db/queries/ingestion/ingestionChunks';
import { runTriage, type TriageOptions } from '../../../services/ingestion/reading/triage';
import { classifyChunkHeuristics } from '../../../services/ingestion/reading/triageHeuristics';
import { coerceTriageVerdict, type TriageVerdict } from '../../../services/lanes/triageClassifier';
import { CLOSINGS } from '../../kit/closings';
import { must, selfCheck } from '../../kit/selfCheck';
import { worthyClassifier } from '../kit/engines';
import { mustBeUnsearchable, SECTIONS, takeIn, withManuscript, ZEPHYRWOOD, zephyrwoodWith } from '../kit/zephyrwood';

const { origins, conversation, moreConversation, musings, notes } = SECTIONS;
const MANUSCRIPT = zephyrwoodWith(origins, `${conversation}\n${moreConversation}`, musings, notes);

const stubClassifier = worthyClassifier((text) => {
  if (/^(Human|Assistant):/m.test(text)) return { type: 'transcript' };
  return /\bI (keep|am|think)/.test(text) ? { type: 'musing' } : {};
});
const rogueClassifier = worthyClassifier(() => ({ bookRelevance: '<UNKNOWN>' as TriageVerdict['bookRelevance'] }));

const triage = (documentId: string, options: Partial<TriageOptions> = {}): Promise<TriageSummary> =>
  runTriage(documentId, { classifier: stubClassifier, book: ZEPHYRWOOD, ...options });

const labelSignature = (documentId: string): string =>
  listChunksByDocument(documentId)
    .map(({ ordinal, triageType, triageWorth, triageBookRelevance, triageStage, triageConfidence }) =>
      [ordinal, triageType, triageWorth, triageBookRelevance, triageStage, triageConfidence].join(':'),
    )
    .join('|');

function checkHeuristics(chunks: readonly StoredChunk[]): void {
  const verdicts = chunks.map(classifyChunkHeuristics);
  for (const { confidence, signals } of verdicts) {
    must(confidence >= 0 && confidence <= 1, 'heuristic confidence out of [0,1]');
    must(Number.isFinite(signals.terminalPunctFrac), 'heuristic signals not populated');
  }
  const produced: string[] = verdicts.map(({ type }) => type);
  for (const type of ['book_prose', 'transcript', 'musing', 'note']) {
    must(produced.includes(type), `Stage-0 heuristics never produced type '${type}'`);
  }
}

function checkFirstTriage({ total, stageLlm, stageHeuristic }: TriageSummary, chunks: readonly StoredChunk[]): void {
  must(total === chunks.length, 'summary total != chunk count');
  must(stageLlm > 0, 'expected at least one escalated (llm) chunk');
  must(stageHeuristic > 0, 'cost valve broken: every chunk escalated');
  for (const { ordinal, triageType, triageWorth, triageStage, triageBookRelevance } of chunks) {
    must([triageType, triageWorth, triageStage].every(Boolean), `chunk ${ordinal} left unlabeled`);
    const isGraded = !['', 'unknown'].includes(triageBookRelevance);
    must(triageStage !== 'llm' || isGraded, `escalated chunk ${ordinal} has no book relevance`);
  }
  must(
    chunks.some(
      (chunk) =>
        chunk.triageStage === 'heuristic' && chunk.triageType === 'note' && chunk.triageBookRelevance === 'unknown',
    ),
    'cost valve: expected a high-confidence note chunk to remain un-escalated',
  );
}

async function checkReuse(documentId: string, first: TriageSummary): Promise<void> {
  const signature = labelSignature(documentId);
  const forced = await triage(documentId, { force: true });
  must(labelSignature(documentId) === signature, 'triage is not idempotent across re-runs');
  must(forced.reused === 0, `force must re-read everything; reused ${forced.reused}`);
  must(forced.escalated === first.escalated, 'a forced re-run must escalate exactly what the first run escalated');

  const { reused, escalated } = await triage(documentId);
  must(reused === first.stageLlm, `expected every llm-labelled chunk to be reused (${first.stageLlm}), got ${reused}`);
  must(escalated === 0, 'a reusing run must send nothing to the classifier');
  must(labelSignature(documentId) === signature, 'reuse must leave stored labels untouched');

  const book = { title: 'A Different Book Entirely', logline: 'Nothing to do with the marsh village.' };
  must((await triage(documentId, { book })).reused === 0, 'a changed book identity must not reuse labels');
}

async function checkRogueLabels(documentId: string, chunkCount: number): Promise<void> {
  const { total, stageLlm } = await triage(documentId, { classifier: rogueClassifier });
  must(total === chunkCount, 'rogue-label run did not label every chunk');
  must(stageLlm === 0, 'a chunk whose verdict was refused kept the label of another book');
  for (const { ordinal, triageBookRelevance: relevance } of listChunksByDocument(documentId)) {
    must(
      ['', 'high', 'medium', 'low', 'unrelated', 'unknown'].includes(relevance),
      `rogue label survived into the store on chunk ${ordinal}: "${relevance}"`,
    );
  }
}

function checkCoercion(): void {
  const coerce = (changes: object) =>
    coerceTriageVerdict('c', { type: 'musing', worth: 'low', book_relevance: 'medium', ...changes });
  const offList = coerce({ book_relevance: '<UNKNOWN>' });
  must(
    offList?.bookRelevance === 'unknown',
    `off-enum book_relevance not coerced to 'unknown' (got ${JSON.stringify(offList)})`,
  );
  must(coerce({ type: 'BOOK-PROSE' }) === null, 'off-enum type was not dropped');
  must(coerce({ worth: 'critical' }) === null, 'off-enum worth was not dropped');
  const valid = coerce({});
  must(
    valid?.type === 'musing' && valid.worth === 'low' && valid.bookRelevance === 'medium',
    `a fully valid verdict was altered (got ${JSON.stringify(valid)})`,
  );
}

export const runTriageSmoke = () =>
  selfCheck({ name: 'TRIAGE_SMOKE', closing: CLOSINGS.summary }, () =>
    withManuscript('kelmo-triage-smoke.md', MANUSCRIPT, async (file) => {
      const { documentId, chunks } = takeIn(file);
      must(chunks.length >= 4, `expected >= 4 chunks, got ${chunks.length}`);
      checkHeuristics(chunks);
      const first = await triage(documentId);
      checkFirstTriage(first, listChunksByDocument(documentId));
      await checkReuse(documentId, first);
      await checkRogueLabels(documentId, chunks.length);
      checkCoercion();
      await triage(documentId);
      mustBeUnsearchable(
        'firewall breach: staging term is searchable',
        'firewall breach: search_index non-empty after triage',
      );
      const { total, byType, escalated, stageHeuristic, stageLlm } = first;
      return `${total} chunks; byType ${JSON.stringify(byType)}; escalated ${escalated} [${stageHeuristic} heuristic / ${stageLlm} llm]; idempotent; firewall intact`;
    }),
  );
