import { groupBy } from '../../../../shared/common/groupBy';
import type { Steps } from '../../../../shared/common/steps';
import { survivingNames } from '../../../../shared/identity/survivingNames';
import { MERGE_SUBJECT_KINDS } from '../../../../shared/types/identity/identity';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import type { ExtractedItem } from '../../../../shared/types/ingestion/extraction';
import type { CandidateStatus } from '../../../../shared/types/ingestion/ingestion';
import { listDecided } from '../../../db/queries/ingestion/candidates';
import { listMergeCanonicals } from '../../../db/queries/map/containmentEdges';
import { underNames } from '../chapters/changedNames';
import { resolveIngestDisposition } from '../ingestDisposition';
import { currentName, nameReader, underCurrentNames } from '../promotion/currentNames';
import { type Approved, findSettledFields, isApproved, isSaidIn, type Told } from './approvedBefore';
import { changedInBible, namesBefore, payloadUnder, sayFormerName } from './earlierNames';
import { openEarlierTexts } from './earlierTexts';
import { isSamePayload } from './itemMerge';

const REFUSALS: readonly CandidateStatus[] = ['rejected', 'likely-unrelated'];

type Ruling = Pick<IngestionCandidate, 'status' | 'promotedAt'>;
type Named = Pick<ExtractedItem, 'candidateType' | 'title' | 'payload'>;

const isRefused = ({ status }: Ruling): boolean => REFUSALS.includes(status);

function withoutFields<Said extends Pick<Told, 'payload' | 'fields'>>(said: Said, settled: Set<string>): Said {
  const isOpen = (field: string): boolean => !settled.has(field);
  const payload = Object.fromEntries(Object.entries(said.payload).filter(([field]) => isOpen(field)));
  return { ...said, payload, fields: (said.fields ?? []).filter(({ field }) => isOpen(field)) };
}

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
 * A refusal stands, also after a rename. What the bible has already, in these words and on these quotations, brings nothing
 * new, even if a draft has lost some of them with a chapter or calls somebody otherwise. But whoever has a new name in the
 * text alone is a question for her. Of two values that she has approved, the bible has the later one.
 */
export function* openEarlierRulings(source: Pick<IngestionCandidate, 'runId' | 'documentId'>) {
  const names = yield* namesBefore(source.documentId);
  const inBible = changedInBible(names);
  const nameNow = nameReader(inBible);
  const formerNames = listFormerNames();
  const texts = openEarlierTexts(names);
  const disposition = resolveIngestDisposition(source);

  const toldNow = (one: Named): Named => underCurrentNames(one, nameNow);
  /** As the oldest draft would have it, but for whoever has a new name in the text alone. */
  const titleOf = (one: Named): string => underNames(inBible, toldNow(one).title);
  const payloadOf = (one: Named) => payloadUnder(inBible, toldNow(one).payload);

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

  function asApproved(one: IngestionCandidate): Approved {
    const { documentId, fieldProvenance: fields } = one;
    const corrections = fields.flatMap(({ field, correctedFrom }) =>
      correctedFrom === undefined ? [] : [[field, correctedFrom]],
    );
    const before = payloadOf({ ...one, payload: { ...one.payload, ...Object.fromEntries(corrections) } });
    const corrected = Object.fromEntries(corrections.map(([field]) => [field, before[field as string]]));
    return { documentId, fields, payload: payloadOf(one), corrected };
  }

  /** Answers what is left of the finding without what is settled, and her ruling if that is nothing new. */
  return function* <Found extends ExtractedItem>(found: Found): Steps<{ item: Found; ruling: Ruling | null }> {
    yield;
    const rulings = listRulings(found);
    const refusal = findRefusal(found, rulings);
    if (refusal) return { item: found, ruling: refusal };

    const approved = rulings.filter(
      (one) =>
        one.promotedAt !== null && titleOf(one) === titleOf(found) && resolveIngestDisposition(one) === disposition,
    );
    const [last] = approved;
    if (!last) {
      const rationale = [found.rationale, sayFormerName(found, names)].filter(Boolean).join(' ');
      return { item: { ...found, rationale }, ruling: null };
    }

    yield* texts.read([source.documentId]);
    const isStillSaid = ({ fieldProvenance }: IngestionCandidate): boolean =>
      fieldProvenance.some((entry) => texts.hold(source.documentId, entry));
    yield* texts.read(approved.filter(isStillSaid).map(({ documentId }) => documentId));

    const before = approved.map(asApproved);
    const told = { documentId: source.documentId, payload: payloadOf(found), fields: found.fields ?? [] };
    const settled = findSettledFields(told, before, texts);
    const item = withoutFields(found, settled);
    if (!isApproved(withoutFields(told, settled), before, texts)) return { item, ruling: null };
    // The bible's own sentences still have the old name, and are written anew with the next promotion.
    const isWritten =
      inBible.size === 0 ||
      isSaidIn(
        approved.map((one) => toldNow(one).payload),
        toldNow(item).payload,
      );
    return { item, ruling: isWritten ? last : { ...last, promotedAt: null } };
  };
}
