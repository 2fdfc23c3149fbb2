import { everyOf, type Steps, someOf } from '../../../../shared/common/steps';
import { isEmptyValue } from '../../../../shared/common/unknownValues';
import { skeletonText } from '../../../../shared/facts/quotes/wordSkeleton';
import { survivingNames } from '../../../../shared/identity/survivingNames';
import { MERGE_SUBJECT_KINDS } from '../../../../shared/types/identity/identity';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import type { ExtractedItem, FieldProvenanceEntry } from '../../../../shared/types/ingestion/extraction';
import type { CandidateStatus } from '../../../../shared/types/ingestion/ingestion';
import { getDocument } from '../../../db/queries/facts/documents';
import { listDecided } from '../../../db/queries/ingestion/candidates';
import { listMergeCanonicals } from '../../../db/queries/map/containmentEdges';
import { underNames } from '../chapters/changedNames';
import { resolveIngestDisposition } from '../ingestDisposition';
import { currentName, nameReader, underCurrentNames } from '../promotion/currentNames';
import { changedInBible, namesBefore, payloadUnder, sayFormerName } from './earlierNames';
import { hasLost, isSamePayload, mergePayloads } from './itemMerge';

const REFUSALS: readonly CandidateStatus[] = ['rejected', 'likely-unrelated'];

type Ruling = Pick<IngestionCandidate, 'status' | 'promotedAt'>;
type Told = Pick<ExtractedItem, 'candidateType' | 'title' | 'payload'>;

const isRefused = ({ status }: Ruling): boolean => REFUSALS.includes(status);

/** Whether the later payload adds nothing to what the earlier ones say together, and contradicts none of it. */
function isSaidIn(payloads: readonly Told['payload'][], later: Told['payload']): boolean {
  const said = mergePayloads(payloads).payload;
  const { payload, conflicts } = mergePayloads([said, later]);
  return conflicts.length === 0 && isSamePayload(payload, said);
}

/** The names that the author has merged into each, or that it has replaced. */
function listFormerNames(): (kind: string, name: string) => string[] {
  const former = new Map(
    MERGE_SUBJECT_KINDS.map((kind) => [kind as string, [...survivingNames(listMergeCanonicals(kind))]]),
  );
  return (kind, name) => (former.get(kind) ?? []).flatMap(([old, now]) => (now === name && old !== name ? old : []));
}

/** The words of a whole text, line by line: a book takes half a second. */
function* readWords(text = '', wordsOf: (line: string) => string): Steps<string> {
  const lines: string[] = [];
  for (const line of text.split('\n')) {
    lines.push(wordsOf(line).trim());
    yield;
  }
  return ` ${lines.filter(Boolean).join(' ')} `;
}

/**
 * Tells what the author has made of the same finding before, and needn't be asked again; to be opened once for a reading.
 * A refusal stands, also after a rename. What the bible has already, in these words and on these quotations, brings nothing
 * new, even if a draft has lost some of them with a chapter or calls somebody otherwise. But whoever has a new name in the
 * text alone is a question for her. Of two values that she has approved, the bible has the later one.
 */
export function* openEarlierRulings(source: Pick<IngestionCandidate, 'runId' | 'documentId'>) {
  const names = yield* namesBefore(source.documentId);
  const inBible = changedInBible(names);
  const nameNow = nameReader(inBible);
  const formerNames = listFormerNames();
  const toldNow = (one: Told): Told => underCurrentNames(one, nameNow);
  const disposition = resolveIngestDisposition(source);

  const wordsOf = (text = ''): string => skeletonText(underNames(names, text));
  const wordsFor = ({ field, quote }: FieldProvenanceEntry): string => `${field}${wordsOf(quote)}`;
  const texts = new Map<string | null, string>();
  function* stoodIn(documentId: string | null, { quote }: FieldProvenanceEntry): Steps<boolean> {
    const text = texts.get(documentId) ?? (yield* readWords(getDocument(documentId ?? '')?.content, wordsOf));
    texts.set(documentId, text);
    return !!quote && text.includes(wordsOf(quote));
  }

  function refusalOf(item: Told, decided: readonly IngestionCandidate[]): Ruling | undefined {
    if (!decided.some(isRefused)) return undefined;
    const payloadOf = (one: Told) =>
      underCurrentNames(one, (kinds, name) => underNames(names, currentName(kinds, name))).payload;
    const found = payloadOf(item);
    const same = decided.find((one) => isSamePayload(payloadOf(one), found));
    return same && isRefused(same) ? same : undefined;
  }

  /** What a draft still says as she approved it gains nothing from other words that the text had then, too. */
  function wasThereToo(entry: FieldProvenanceEntry, approved: readonly IngestionCandidate[]): Steps<boolean> {
    const isQuoted = ({ fieldProvenance }: IngestionCandidate): Steps<boolean> =>
      someOf(
        fieldProvenance.filter(({ field }) => field === entry.field),
        (other) => stoodIn(source.documentId, other),
      );
    return someOf(
      approved.filter(({ documentId }) => documentId !== source.documentId),
      function* (one) {
        return (yield* isQuoted(one)) && (yield* stoodIn(one.documentId, entry));
      },
    );
  }

  /**
   * Where two passages differ, the first one decides, and a draft may tell them the other way round. If both stood in the
   * text that she has ruled on, and both still do, there is nothing to decide anew.
   */
  function* isOldDispute(
    field: string,
    { payload, fields = [] }: ExtractedItem,
    approved: IngestionCandidate[],
  ): Steps<boolean> {
    const [last] = approved.filter((one) => !isEmptyValue(one.payload[field]));
    if (!last || !hasLost(payload[field], last.payload[field])) return false;
    const holders = approved.filter((one) => !hasLost(last.payload[field], one.payload[field]));
    const held = holders.flatMap(({ fieldProvenance }) => fieldProvenance).filter((entry) => entry.field === field);
    const found = fields.filter((entry) => entry.field === field);
    const quoted = new Set(held.map(wordsFor));
    return (
      found.length > 0 &&
      !found.some((entry) => quoted.has(wordsFor(entry))) &&
      (yield* someOf(held, (entry) => stoodIn(source.documentId, entry))) &&
      (yield* everyOf(holders, ({ documentId }) => everyOf(found, (entry) => stoodIn(documentId, entry))))
    );
  }

  /** Answers what is left of the finding without such disputes, and her ruling if that is nothing new. */
  return function* <Found extends ExtractedItem>(found: Found): Steps<{ item: Found; ruling: Ruling | null }> {
    yield;
    const { candidateType, title, fields: entries = [] } = found;
    const titles = [title, underNames(names, title), toldNow(found).title];
    const allTitles = new Set(titles.flatMap((each) => [each, ...formerNames(candidateType, each)]));
    const decided = [...allTitles].flatMap((each) => listDecided(candidateType, each));
    const refusal = refusalOf(found, decided);
    if (refusal) return { item: found, ruling: refusal };

    const payloadOf = (one: Told) => payloadUnder(inBible, toldNow(one).payload);
    const titleOf = (one: Told) => underNames(inBible, toldNow(one).title);
    const known = decided
      .filter(({ promotedAt }) => promotedAt !== null)
      .filter((one) => titleOf(one) === titleOf(found))
      .filter((one) => resolveIngestDisposition(one) === disposition);
    const approved = known.map((one) => ({ ...one, payload: payloadOf(one) }));
    const [last] = approved;
    if (!last) {
      const rationale = [found.rationale, sayFormerName(found, names)].filter(Boolean).join(' ');
      return { item: { ...found, rationale }, ruling: null };
    }

    const told = { ...found, payload: payloadOf(found) };
    const isCorrected = (field: string): boolean =>
      known.some((one) => {
        const { correctedFrom } = one.fieldProvenance.find((entry) => entry.field === field) ?? {};
        const asFound = payloadOf({ ...one, payload: { ...one.payload, [field]: correctedFrom } });
        return (
          correctedFrom !== undefined && isSamePayload({ [field]: asFound[field] }, { [field]: told.payload[field] })
        );
      });
    const settled = new Set<string>();
    for (const field of new Set([...Object.keys(found.payload), ...entries.map((entry) => entry.field)])) {
      if (isCorrected(field) || (yield* isOldDispute(field, told, approved))) settled.add(field);
    }
    const isNew = (field: string): boolean => !settled.has(field);
    const newIn = (payload: Told['payload']) =>
      Object.fromEntries(Object.entries(payload).filter(([field]) => isNew(field)));
    const fields = entries.filter(({ field }) => isNew(field));
    const item = { ...found, payload: newIn(found.payload), fields };

    const held = approved.map(({ payload }) => payload);
    const quoted = new Set(approved.flatMap(({ fieldProvenance }) => fieldProvenance).map(wordsFor));
    const unquoted = fields.filter((entry) => !quoted.has(wordsFor(entry)));
    const isKnown =
      isSaidIn(held, newIn(told.payload)) && (yield* everyOf(unquoted, (entry) => wasThereToo(entry, approved)));
    if (!isKnown) return { item, ruling: null };
    // The bible's own sentences still have the old name, and are written anew with the next promotion.
    const [heldNow, saidNow] = [known.map(toldNow).map(({ payload }) => payload), toldNow(item).payload];
    const isWritten = inBible.size === 0 || isSaidIn(heldNow, saidNow);
    return { item, ruling: isWritten ? last : { ...last, promotedAt: null } };
  };
}
