import type { BookRelevance, TriageType, TriageWorth } from './ingestion';

export type SegmentKind = 'prose' | 'transcript';

/** A passage of a document, as the chunker cuts it. */
export interface DocumentChunk {
  ordinal: number;
  /** Code points of the document's content; the end is exclusive. */
  charStart: number;
  charEnd: number;
  text: string;
  /** SHA-256 of the text. */
  chunkHash: string;
  tokenEstimate: number;
  segmentKind: SegmentKind;
  /** The headings it lies under, outermost first, joined by " > ". */
  headerPath: string;
}

export interface ChunkTriageLabels {
  type: TriageType;
  worth: TriageWorth;
  bookRelevance: BookRelevance | 'unknown';
  stage: 'heuristic' | 'llm';
  /** Always that of the heuristics, also under a classifier's label. */
  confidence: number;
}

/** A chunk with what readings have learnt about it. An empty label or key was never set. */
export interface StoredChunk extends DocumentChunk {
  id: string;
  documentId: string;
  /** The same for all passages that say the same, in any text. */
  wordsHash: string;
  createdAt: string;
  triageType: ChunkTriageLabels['type'] | '';
  triageWorth: ChunkTriageLabels['worth'] | '';
  triageBookRelevance: ChunkTriageLabels['bookRelevance'] | '';
  triageStage: ChunkTriageLabels['stage'] | '';
  triageConfidence: number;
  triagedAt: string | null;
  /** Which book its relevance was graded for. */
  triagedBookKey: string;
  /** The prompt under which its candidates were written, or the mark of a passage that got no answer. */
  extractedPriorKey: string;
  /** A model's answer as JSON. Once its candidates are written, it speaks for the same words in later drafts. */
  extractionAnswer: string | null;
  extractionAnswerKey: string;
  /** The models whose pasted answers told of it, as JSON. One that found nothing in it leaves no other trace. */
  pastedModels: string;
}
