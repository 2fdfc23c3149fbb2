import { groupBy } from '../../../../shared/common/groupBy';
import type { Steps } from '../../../../shared/common/steps';
import { isOneOf } from '../../../../shared/common/unknownValues';
import { spellingForm } from '../../../../shared/identity/names';
import { survivingNames } from '../../../../shared/identity/survivingNames';
import { MERGE_SUBJECT_KINDS } from '../../../../shared/types/identity/identity';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import type { ExtractedItem, FieldProvenanceEntry } from '../../../../shared/types/ingestion/extraction';
import type { CandidateStatus } from '../../../../shared/types/ingestion/ingestion';
import { listEarlierDrafts } from '../../../db/queries/facts/documents';
import { listCitedCandidates } from '../../../db/queries/facts/factEvidence';
import { listDecided, UNTIL_NAMED } from '../../../db/queries/ingestion/candidates';
import { listMergeCanonicals } from '../../../db/queries/map/containmentEdges';
import { type ChangedNames, underNames } from '../chapters/changedNames';
import { findOtherDrafts } from '../chapters/revisions';
import { resolveIngestDisposition } from '../ingestDisposition';
import { currentName, nameReader, underCurrentNames } from '../promotion/currentNames';
import { type Approved, findNewQuotations, findSettledFields, isSaidIn, type Told } from './approvedBefore';
import { changedInBible, namesBefore, payloadUnder, sayFormerName, withOpenNames } from './earlierNames';
import { openEarlierTexts } from './earlierTexts';
import { isSamePayload } from './itemMerge';

const REFUSALS: readonly CandidateStatus[] = ['rejected', 'likely-unrelated'];

interface Ruling extends Pick<IngestionCandidate, 'status' | 'promotedAt'> {
  /** Those of earlier drafts that wait for their promotion and say the same: they would only be promoted twice. */
  replaces?: string[];
}
type Named = Pick<ExtractedItem, 'candidateType' | 'title' | 'payload'>;

const HELD: Ruling = { status: 'superseded', promotedAt: null };

const isRefused = ({ status }: Ruling): boolean => REFUSALS.includes(status);

function withoutFields<Said extends Pick<Told, 'payload' | 'fields'>>(said: Said, settled: Set<string>): Said {
  const isOpen = (field: string): boolean => !settled.has(field);
  const payload = Object.fromEntries(Object.entries(said.payload).filter(([field]) => isOpen(field)));
  return { ...said, payload, fields: (said.fields ?? []).filter(({ field }) => isOpen(field)) };
}

const withReason = <Found extends ExtractedItem>(found: Found, reason: string): Found => ({
  ...found,
  rationale: [found.rationale, reason].filter(Boolean).join(' '),
});

/** The names that the author has merged into each, or that it has replaced. */
function listFormerNames(): (kind: string, name: string) => string[] {
  const former = new Map(
    MERGE_SUBJECT_KINDS.map((kind) => [
      kind as string,
      groupBy(survivingNames(listMergeCanonicals(kind)), ([, now]) => now),
    ]),
  );
  return (kind, name) => (former.get(kind)?.get(name) ?? []).map(([old]) => old);
}

/**
 * Tells what the author has made of the same finding before, and needn't be asked again; to be opened once for a reading.
 * A refusal stands, also after a rename. What she has approved of a book is no question in its later drafts, whatever words
 * of theirs are quoted for it and whatever they call somebody. Of two values that she has approved, the bible has the later
 * one. Whoever has a new name in the text alone is a question for her, and the only one: what she has approved about them
 * under the old name is held back until she has answered it.
 */
export function* openEarlierRulings(source: Pick<IngestionCandidate, 'runId' | 'documentId'>) {
  const names = yield* namesBefore(source.documentId);
  const inBible = changedInBible(names);
  const withOpen = withOpenNames(names, inBible);
  const nameNow = nameReader(inBible);
  const formerNames = listFormerNames();
  const texts = openEarlierTexts(names);
  const disposition = resolveIngestDisposition(source);

  let drafts: (string | null)[] | undefined;
  /** In another book, somebody of whom the same is said may only share the name. */
  function* ofThisBook<One extends Pick<Told, 'documentId'>>(approved: readonly One[]): Steps<One[]> {
    drafts ??= [source.documentId, ...(yield* findOtherDrafts(source.documentId ?? ''))];
    return approved.filter(({ documentId }) => drafts?.includes(documentId));
  }

  let cited: ReturnType<typeof listCitedCandidates> | undefined;
  const readBefore = source.documentId ? [source.documentId, ...listEarlierDrafts(source.documentId)] : [];
  /**
   * Whether facts that cite this text, or a draft before it, would gain by what it says now. Those that a later book has
   * taken over stay with that, or each reading would take them back. A list has no fact, and nor has what she has deleted.
   */
  function provesAnew({ fields, payload }: Told, unseen: readonly unknown[], approved: readonly IngestionCandidate[]) {
    cited ??= listCitedCandidates();
    const quoted = approved
      .filter(({ id, documentId }) => cited?.has(id) && readBefore.includes(documentId ?? ''))
      .flatMap(({ fieldProvenance }) => fieldProvenance);
    const isHere = (entry: FieldProvenanceEntry): boolean => texts.hold(source.documentId, entry);
    const isProved = ({ field }: FieldProvenanceEntry): boolean =>
      quoted.some((entry) => entry.field === field && isHere(entry));
    const ofFacts = quoted.length > 0 ? fields.filter(({ field }) => !Array.isArray(payload[field])) : [];
    return ofFacts.some((entry) => isHere(entry) && (unseen.includes(entry) || !isProved(entry)));
  }

  const toldNow = (one: Named): Named => underCurrentNames(one, nameNow);
  const titleUnder = (called: ChangedNames, one: Named): string => underNames(called, toldNow(one).title);
  const payloadOf = (called: ChangedNames, one: Named) => payloadUnder(called, toldNow(one).payload);

  /** All that she has ruled on under any name of a subject, the last ruling first for each. */
  function listRulings({ candidateType, title, payload }: Named): IngestionCandidate[] {
    const titleNow = toldNow({ candidateType, title, payload: { name: payload.name } }).title;
    const titles = [title, underNames(names, title), titleNow];
    const all = new Set(titles.flatMap((each) => [each, ...formerNames(candidateType, each)]));
    return [...all].flatMap((each) => listDecided(candidateType, each));
  }

  function findRefusal(found: Named, decided: readonly IngestionCandidate[]): Ruling | undefined {
    if (!decided.some(isRefused)) return undefined;
    const wordsOf = (one: Named) =>
      underCurrentNames(one, (kinds, name) => underNames(names, currentName(kinds, name))).payload;
    const said = wordsOf(found);
    const last = decided.find((one) => isSamePayload(wordsOf(one), said));
    return last && isRefused(last) ? last : undefined;
  }

  /** Everybody is called as in the oldest draft, but for who asks for a name of their own. */
  function namesFor(found: Named): ChangedNames {
    const isNamed = titleUnder(withOpen, found) !== titleUnder(inBible, found);
    return isNamed && isOneOf(MERGE_SUBJECT_KINDS, found.candidateType) ? inBible : withOpen;
  }

  function asApproved(called: ChangedNames, one: IngestionCandidate): Approved {
    const { documentId, fieldProvenance: fields } = one;
    const corrections = fields.flatMap(({ field, correctedFrom }) =>
      correctedFrom === undefined ? [] : [[field, correctedFrom]],
    );
    const before = payloadOf(called, { ...one, payload: { ...one.payload, ...Object.fromEntries(corrections) } });
    const corrected = Object.fromEntries(corrections.map(([field]) => [field, before[field as string]]));
    return { documentId, fields, payload: payloadOf(called, one), corrected };
  }

  /** Answers what is left of the finding without what is settled, and her ruling if that is nothing new. */
  return function* <Found extends ExtractedItem>(found: Found): Steps<{ item: Found; ruling: Ruling | null }> {
    yield;
    const asNew = { item: withReason(found, sayFormerName(found, names)), ruling: null };
    const rulings = listRulings(found);
    if (rulings.length === 0) return asNew;
    const refusal = findRefusal(found, rulings);
    if (refusal) return { item: found, ruling: refusal };

    const called = namesFor(found);
    const title = spellingForm(titleUnder(called, found));
    const approved = rulings
      .filter(({ status }) => status === 'approved')
      .filter(
        (one) => spellingForm(titleUnder(called, one)) === title && resolveIngestDisposition(one) === disposition,
      );
    const [last] = approved;
    if (!last) return asNew;

    yield* texts.read([source.documentId]);
    const isStillSaid = ({ fieldProvenance }: IngestionCandidate): boolean =>
      fieldProvenance.some((entry) => texts.hold(source.documentId, entry));
    yield* texts.read(approved.filter(isStillSaid).map(({ documentId }) => documentId));

    const before = approved.map((one) => asApproved(called, one));
    const told = { documentId: source.documentId, payload: payloadOf(called, found), fields: found.fields ?? [] };
    const settled = findSettledFields(told, before, texts);
    const item = withoutFields(found, settled);
    const left = withoutFields(told, settled);
    const newQuotations = findNewQuotations(left, before, texts);
    const isSaidBy = (some: readonly Approved[]): boolean =>
      isSaidIn(
        some.map(({ payload }) => payload),
        left.payload,
      );
    const isApproved = isSaidBy(before) && (newQuotations.length === 0 || isSaidBy(yield* ofThisBook(before)));
    if (!isApproved) return { item, ruling: null };

    const dependsOnName =
      title !== spellingForm(titleUnder(inBible, found)) ||
      !isSamePayload(payloadOf(called, item), payloadOf(inBible, item));
    if (dependsOnName) return { item: withReason(item, UNTIL_NAMED), ruling: HELD };
    // The bible's own sentences still have the old name, and are written anew with the next promotion.
    const isWritten =
      inBible.size === 0 ||
      isSaidIn(
        approved.map((one) => toldNow(one).payload),
        toldNow(item).payload,
      );
    // With the next promotion, the facts cite what the text says now. What she has deleted since stays deleted.
    const isComplete = isWritten && !provesAnew(left, newQuotations, approved);
    const { status } = last;
    const promotedAt = isComplete ? last.promotedAt : null;
    const waiting = approved.filter(
      ({ promotedAt, documentId, payload }) =>
        promotedAt === null && documentId !== source.documentId && isSamePayload(payload, item.payload),
    );
    const replaces = waiting.length > 0 ? (yield* ofThisBook(waiting)).map(({ id }) => id) : [];
    return { item, ruling: { status, promotedAt, replaces } };
  };
}
