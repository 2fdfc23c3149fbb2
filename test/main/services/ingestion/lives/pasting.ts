import { listChunksByDocument } from '../../../../../src/main/db/queries/ingestion/ingestionChunks';
import { intakeAndChunk, type SourceInput } from '../../../../../src/main/services/ingestion/intake/intakeAndChunk';
import {
  acceptPacketAnswer,
  viewPacketPlan,
} from '../../../../../src/main/services/ingestion/packets/readingPacketDoor';
import type { PastedText } from '../../../../../src/main/services/ingestion/packets/recordReading';
import { buildReadingSteer, priorToSend } from '../../../../../src/main/services/ingestion/priors/readingSteer';
import type { Extractor } from '../../../../../src/main/services/ingestion/reading/extraction';
import type { ChunkExtraction } from '../../../../../src/shared/types/ingestion/extraction';

type Pasting = Omit<PastedText, 'documentId'> &
  SourceInput & { extractor: Extractor; sizeTokens: number; only?: readonly number[] };

/** As a chat app writes it down. */
const asWritten = ({ items, confidence }: ChunkExtraction): object => ({
  confidence,
  items: items.map(({ candidateType, qualityGrade, relevanceGrade, ...item }) => ({
    ...item,
    candidate_type: candidateType,
    quality_grade: qualityGrade,
    relevance_grade: relevanceGrade,
  })),
});

/** She carries a text to an AI of her own, and pastes what that says to each packet that is still open. */
export async function pasteAnswers({ extractor, sizeTokens, only, ...text }: Pasting): Promise<void> {
  const { documentId } = await intakeAndChunk(text);
  const request = { ...text, documentId, sizeTokens };
  const { packets } = await viewPacketPlan(request);
  const openPackets = packets.filter(({ index, isAnswered }) => !isAnswered && (only?.includes(index) ?? true));
  for (const { index, labels } of openPackets) {
    const steer = await buildReadingSteer(documentId);
    const passages = listChunksByDocument(documentId).filter(({ ordinal }) => labels.includes(`P${ordinal + 1}`));
    const answers = await extractor.extract(passages, text.book, steer.known, priorToSend(steer));
    const labelled = passages.flatMap(({ id, ordinal }) =>
      answers.filter((answer) => answer.id === id).map((answer) => [`P${ordinal + 1}`, asWritten(answer)]),
    );
    await acceptPacketAnswer({
      ...request,
      index,
      pasted: JSON.stringify(Object.fromEntries(labelled)),
      isConfirmed: true,
    });
  }
}
