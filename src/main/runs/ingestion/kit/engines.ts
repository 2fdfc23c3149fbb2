import type {
  ChunkExtraction,
  ExtractedItem,
  ExtractionChunkInput,
} from '../../../../shared/types/ingestion/extraction';
import type { Extractor } from '../../../services/ingestion/reading/extraction';
import type { ChunkClassifier, TriageVerdict } from '../../../services/lanes/triageClassifier';

/** Stand-ins for the two models of a reading. They answer at once and remember what they were asked. */

interface Asked {
  calls: number;
  /** The ids of the chunks taken up, in order, over all calls. */
  seen: string[];
}

/** Calls every chunk prose worth reading, but for what `labelsFor` says of its text. */
export function worthyClassifier(labelsFor?: (text: string) => Partial<TriageVerdict>): ChunkClassifier & Asked {
  const classifier: ChunkClassifier & Asked = {
    calls: 0,
    seen: [],
    async classify(chunks) {
      classifier.calls += 1;
      return chunks.map(({ id, text }) => {
        classifier.seen.push(id);
        return { id, type: 'book_prose', worth: 'high', bookRelevance: 'high', ...labelsFor?.(text) };
      });
    },
  };
  return classifier;
}

export interface ScriptedExtractor extends Extractor, Asked {
  /** The arguments of each call: chunks, book, known names, prior, progress. */
  inputs: Parameters<Extractor['extract']>[];
}

/**
 * Answers each chunk with `itemsFor` and reports the answer at once; for null it gives none. Having taken up
 * `throwAfter` chunks it fails.
 */
export function scriptedExtractor(
  itemsFor: (chunk: ExtractionChunkInput) => ExtractedItem[] | null,
  { throwAfter = Number.POSITIVE_INFINITY } = {},
): ScriptedExtractor {
  const extractor: ScriptedExtractor = {
    calls: 0,
    seen: [],
    inputs: [],
    async extract(...input) {
      const [chunks, , , , progress] = input;
      extractor.calls += 1;
      extractor.inputs.push(input);
      return chunks.flatMap((chunk) => {
        if (extractor.seen.length >= throwAfter) throw new Error('the model went away mid-run');
        extractor.seen.push(chunk.id);
        const items = itemsFor(chunk);
        if (items === null) return [];
        const answer: ChunkExtraction = { id: chunk.id, items, confidence: 'high' };
        progress?.onChunkExtracted?.(answer);
        return [answer];
      });
    },
  };
  return extractor;
}

/** Finds in a chunk the items of every phrase that it holds. */
export const phraseExtractor = (itemsByPhrase: Record<string, ExtractedItem[]>): ScriptedExtractor =>
  scriptedExtractor(({ text }) =>
    Object.entries(itemsByPhrase).flatMap(([phrase, items]) => (text.includes(phrase) ? items : [])),
  );
