import { groupBy } from '../../../../shared/common/groupBy';
import { asText, isEmptyValue } from '../../../../shared/common/unknownValues';
import { hasWordsOf } from '../../../../shared/facts/quotes/wordSkeleton';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import type { FieldProvenanceEntry } from '../../../../shared/types/ingestion/extraction';
import {
  bareCorrection,
  deleteCandidates,
  getCandidate,
  insertCandidate,
  listCandidatesByDocument,
  listCorrectedWaiting,
  withoutQuotes,
} from '../../../db/queries/ingestion/candidates';
import { identityKey, isSamePayload, isSameValue, mergeItems, mergePayloads, type Named } from './itemMerge';
import { fieldsOf, presentFields } from './recordFields';
import { placeTold } from './storyPlace';

export const isNoted = ({ correctedFrom }: FieldProvenanceEntry): boolean => correctedFrom !== undefined;
export const isCorrected = ({ fieldProvenance }: Pick<IngestionCandidate, 'fieldProvenance'>): boolean =>
  fieldProvenance.some(isNoted);

/** The fields of a card in which an old sentence has the last word. Whoever types another value there, and approves that, means it. */
export function outrunFields({ status, payload, fieldProvenance }: IngestionCandidate): string[] {
  const isHers = ({ field, correctedFrom }: FieldProvenanceEntry): boolean =>
    correctedFrom !== undefined &&
    status !== 'rejected' &&
    !isEmptyValue(payload[field]) &&
    !isSameValue(payload[field], correctedFrom);
  const otherFields = fieldProvenance.filter((entry) => !entry.isOutrun || isHers(entry)).map(({ field }) => field);
  return fieldProvenance.flatMap(({ field }) => (otherFields.includes(field) ? [] : field));
}

/** A card without the corrections that she has taken back: the quotation speaks for what was found again. */
export function withoutUndone(card: IngestionCandidate): IngestionCandidate {
  const fieldProvenance = card.fieldProvenance.flatMap((entry) => {
    const { correctedFrom, ...foundEntry } = entry;
    const isUndone = isNoted(entry) && isSameValue(correctedFrom ?? '', card.payload[entry.field] ?? '');
    if (!isUndone) return entry;
    return foundEntry.quote || foundEntry.reasoning ? foundEntry : [];
  });
  return { ...card, fieldProvenance };
}

type Corrected = Pick<
  IngestionCandidate,
  'candidateType' | 'title' | 'payload' | 'fieldProvenance' | 'qualityGrade' | 'relevanceGrade'
>;

/** A card as it was found, before she changed anything on it. */
export function asFound<One extends Corrected>(card: One): One {
  const { title, qualityGrade, relevanceGrade, ...payloadBefore } = Object.fromEntries(
    card.fieldProvenance.filter(isNoted).map(({ field, correctedFrom }) => [field, correctedFrom]),
  );
  return { ...card, title: asText(title) || card.title, payload: { ...card.payload, ...payloadBefore } };
}

/** Tells what a finding is about: by its names alone (`identityKey`), or also by those that she has changed (`subjectOf`). */
export type IdentityOf = (one: Named) => string;

/** By what a card is known. She may have given it another name, or another end: a text still calls it by those with which it was found. */
export const identitiesOf = (card: Corrected, identityOf: IdentityOf = identityKey): string[] =>
  (isCorrected(card) ? [asFound(card), card] : [card]).map(identityOf);

export const without = (list: readonly unknown[], removedValues: readonly unknown[]): unknown[] => {
  const removedTexts = new Set(removedValues.map((one) => JSON.stringify(one)));
  return list.filter((one) => !removedTexts.has(JSON.stringify(one)));
};

/**
 * Puts all that she has changed on a card into a new finding of the same. Of a list that she has changed, only what was never found before
 * is new: what she took out stays out.
 */
export function withHerWords<Found extends Corrected>(finding: Found, card: Corrected): Found {
  const corrections = groupBy(card.fieldProvenance.filter(isNoted), ({ field }) => field);
  // Before every change was noted, only those of quoted values were. What is found may have corrections of its own.
  const notedFields = new Set(
    [...card.fieldProvenance, ...finding.fieldProvenance.filter(isNoted)].map(({ field }) => field),
  );
  const otherFields = Object.fromEntries(Object.entries(card.payload).filter(([field]) => !notedFields.has(field)));
  const { payload } = mergePayloads([otherFields, finding.payload]);
  // What her values stand in the place of, now that more has been found.
  const foundValues = new Map<string, unknown>();
  // Whom she has called otherwise, the text goes on calling so, though it may have her name for them besides.
  const foundPayload = presentFields(asFound(finding).payload, fieldsOf(finding));
  for (const [field, entries] of corrections) {
    const herValue = card.payload[field];
    const foundValue = finding.payload[field];
    const valuesBefore = entries.map(({ correctedFrom }) => correctedFrom);
    const listBefore = valuesBefore.flatMap((value) => (Array.isArray(value) ? value : []));
    const isList = Array.isArray(foundValue) || (foundValue === undefined && listBefore.length > 0);
    const additions = Array.isArray(foundValue) ? without(foundValue, listBefore) : [];
    payload[field] =
      isList && (Array.isArray(herValue) || herValue === undefined)
        ? [...(herValue ?? []), ...without(additions, herValue ?? [])]
        : herValue;
    foundValues.set(field, isList ? [...listBefore, ...additions] : (foundPayload[field] ?? valuesBefore[0]));
  }
  const fields = finding.fieldProvenance.map((entry) => {
    const { field, replaced, alsoTold = [] } = entry;
    const ownEntries = corrections.get(field);
    if (!foundValues.has(field)) return entry;
    const correctedFrom = foundValues.get(field);
    // Her words stay, and the card notes what a new sentence has told since.
    const told = asText(correctedFrom);
    const isHers = (one: FieldProvenanceEntry): boolean =>
      isSameValue(one.correctedFrom, correctedFrom) && !one.alsoTold?.includes(told);
    const news = replaced === undefined || Array.isArray(correctedFrom) || ownEntries?.every(isHers) ? [] : [told];
    const notes = [...alsoTold, ...news].filter((one) => !hasWordsOf(asText(card.payload[field]), one));
    return { ...entry, correctedFrom, alsoTold: notes.length > 0 ? notes : undefined };
  });
  const quotedFields = new Set(fields.map(({ field }) => field));
  const bareCorrections = [...foundValues].flatMap(([field, correctedFrom]) =>
    quotedFields.has(field) ? [] : bareCorrection(field, correctedFrom),
  );
  const { title, qualityGrade, relevanceGrade } = card;
  return { ...finding, title, qualityGrade, relevanceGrade, payload, fieldProvenance: [...fields, ...bareCorrections] };
}

/** A candidate as a finding that can be merged with others. */
export const asItem = (one: IngestionCandidate) => ({
  ...one,
  fields: one.fieldProvenance,
  chunkId: one.sourceChunkId ?? '',
});

/** One candidate of all that was found about the same. */
function joinFindings(candidates: readonly IngestionCandidate[]): IngestionCandidate | undefined {
  const [joined] = mergeItems(candidates.map(asItem), placeTold, () => '').merged;
  return joined && { ...joined, fieldProvenance: joined.fields };
}

/** A card of which nothing is told any longer, with only what she has typed; null where that is nothing, or a name alone. */
export function onlyHerWords(card: IngestionCandidate): IngestionCandidate | null {
  const remainder = withoutQuotes(card, () => true);
  return isSamePayload(remainder.payload, { name: remainder.payload.name }) ? null : { ...card, ...remainder };
}

/**
 * Keeps what the author has typed into waiting candidates while a new reading withdraws these. The answer, called once the new findings are
 * stored, puts her words into them. Where nothing of the kind was found again, a card with her words alone stays.
 */
export function holdCorrections(documentId: string, identityOf: IdentityOf): (runId?: string) => void {
  const isWaiting = ({ status }: IngestionCandidate): boolean => status === 'pending';
  const correctedCards = listCorrectedWaiting(documentId);
  return (runId) => {
    const withdrawnCards = correctedCards.filter(({ id }) => !getCandidate(id));
    if (withdrawnCards.length === 0) return;
    const newCandidates = new Map(
      listCandidatesByDocument(documentId)
        .filter((one) => isWaiting(one) && one.runId === (runId ?? null))
        .map((one) => [identityOf(one), one]),
    );
    for (const card of withdrawnCards) {
      // Where she has given somebody the name of another, what is found of both is one.
      const identities = [...new Set(identitiesOf(card, identityOf))];
      const ownCandidates = identities.flatMap((identity) => newCandidates.get(identity) ?? []);
      for (const identity of identities) newCandidates.delete(identity);
      deleteCandidates(ownCandidates.map(({ id }) => id));
      const newCandidate = joinFindings(ownCandidates);
      const candidateNow = newCandidate ? withHerWords(newCandidate, card) : onlyHerWords(card);
      if (candidateNow) insertCandidate(candidateNow, card.id);
    }
  };
}
