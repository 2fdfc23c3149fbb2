import { groupBy } from '../../../../shared/common/groupBy';
import type { Steps } from '../../../../shared/common/steps';
import { joinedWords } from '../../../../shared/facts/quotes/wordSkeleton';
import type { Rewriting } from '../../../../shared/types/ingestion/extraction';
import { getDocument, listDocumentHeads } from '../../../db/queries/facts/documents';
import { listChunksByDocument } from '../../../db/queries/ingestion/ingestionChunks';
import { END_OF_WHOLE_SENTENCE } from '../chapters/sharedSentences';
import { findPassages } from '../earlierFindings/samePassages';

const sentencesIn = (text = ''): string[] => text.split(END_OF_WHOLE_SENTENCE).flatMap((one) => one.trim() || []);

/** The sentences of a text, each by its words alone, without typography. */
function* wordsIn(documentId: string): Steps<ReadonlySet<string>> {
  const words = new Set<string>();
  for (const sentence of sentencesIn(getDocument(documentId)?.content)) {
    words.add(joinedWords(sentence));
    yield;
  }
  return words;
}

/** What stands in one text, and not in the other. A passage may begin in the midst of a sentence, which no text has so. */
const listOnlyIn =
  (sentences: ReadonlySet<string>, otherSentences: ReadonlySet<string>) =>
  (passages: readonly { text: string }[]): string[] =>
    passages
      .flatMap(({ text }) => sentencesIn(text))
      .filter((sentence) => sentences.has(joinedWords(sentence)) && !otherSentences.has(joinedWords(sentence)));

/**
 * For each passage of a draft, the sentences that its author has rewritten. A model is asked for what the bible lacks, and would keep to
 * itself that somebody is fifty now instead of forty.
 */
export function* findRewritten(documentId: string, otherDrafts: readonly string[]): Steps<Map<string, Rewriting>> {
  const isBefore = ({ id, replacedBy }: { id: string; replacedBy: string | null }): boolean =>
    otherDrafts.includes(id) && [null, documentId].includes(replacedBy);
  const passages = listChunksByDocument(documentId);
  const sentencesNow = yield* wordsIn(documentId);
  const rewritten = new Map<string, Rewriting>();
  for (const { id: draft } of listDocumentHeads().filter(isBefore)) {
    const sentencesThen = yield* wordsIn(draft);
    const [listOld, listNew] = [listOnlyIn(sentencesThen, sentencesNow), listOnlyIn(sentencesNow, sentencesThen)];
    const draftPassages = listChunksByDocument(draft);
    // In which passage of this text those of the draft stand now.
    const homes = yield* findPassages(documentId, draft);
    const byHome = groupBy(draftPassages, ({ id }) => homes.get(id));
    // A chapter may be cut elsewhere now, and two passages come of one.
    const origins = passages.every(({ id }) => byHome.has(id)) ? null : yield* findPassages(draft, documentId);
    for (const passage of passages) {
      yield;
      const sources = byHome.get(passage.id) ?? draftPassages.filter(({ id }) => id === origins?.get(passage.id));
      const newSentences = sources.length > 0 ? listNew([passage]) : [];
      if (newSentences.length > 0) rewritten.set(passage.id, { before: listOld(sources), now: newSentences });
    }
  }
  return rewritten;
}
