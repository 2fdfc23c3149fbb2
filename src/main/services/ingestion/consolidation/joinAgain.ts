import { groupBy } from '../../../../shared/common/groupBy';
import { lookedUp } from '../../../../shared/common/lookedUp';
import type { Steps } from '../../../../shared/common/steps';
import type { CandidateInput, IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import { latestDraftOf } from '../../../db/queries/facts/documents';
import {
  deleteCandidates,
  insertCandidate,
  listCandidatesByDocument,
  listWaitingOnJoined,
  updateCandidateStatusBulk,
} from '../../../db/queries/ingestion/candidates';
import { listTextsBeside } from '../../../db/queries/sections/chapterSpans';
import { planThenWrite } from '../../tasks/readInSlices';
import { identitiesOf, underHers } from '../findings/corrections';
import { identityKey, isSameValue } from '../findings/itemMerge';
import { presentFields } from '../findings/recordFields';
import { toMember } from './clusters';
import { DISAGREEMENT, mergedCandidate } from './mergedCandidate';

type Findings = readonly IngestionCandidate[];

/**
 * The card as Consolidate would make it of what is told now. Where that is the same as before, it keeps the words that the model has
 * found for all of them, and everywhere what she has typed.
 */
function joinedAnew(card: IngestionCandidate, before: Findings, now: Findings): CandidateInput {
  const tell = (findings: Findings, field: string) => findings.flatMap(({ payload }) => payload[field] ?? []);
  const unchanged = Object.keys(card.payload).filter((field) => isSameValue(tell(before, field), tell(now, field)));
  const group = {
    ...card,
    canonicalTitle: card.title,
    aliases: [],
    payload: presentFields(card.payload, unchanged),
    rationale: card.rationale.split(DISAGREEMENT)[0] ?? '',
  };
  const quoted = card.fieldProvenance.map(({ field }) => field);
  const hers = { ...card, payload: presentFields(card.payload, quoted) };
  return underHers(mergedCandidate(card.candidateType, group, now.map(toMember)), hers);
}

function* findJoined(): Steps<{ id: string; card: CandidateInput; found: string[] }[]> {
  const waitingIn = lookedUp((text: string) => {
    const waiting = listCandidatesByDocument(text).filter(({ status }) => status === 'pending');
    return groupBy(waiting, identityKey);
  });
  const joined = [];
  for (const [card, parts] of groupBy(listWaitingOnJoined(), (one) => one.card)) {
    yield;
    const before = parts.map(({ finding }) => finding);
    const now = before.flatMap((one) => {
      const text = latestDraftOf(one.documentId ?? '');
      const again = [text, ...listTextsBeside(text)].flatMap((each) =>
        identitiesOf(one).flatMap((identity) => waitingIn(each).get(identity) ?? []),
      );
      if (again.length > 0) return again;
      // Of what only an earlier draft told, the name is left: the text may come back to it.
      return text === one.documentId ? one : { ...one, payload: {}, fieldProvenance: [] };
    });
    const found = now.flatMap(({ id, status }) => (status === 'pending' ? id : []));
    if (found.length > 0) joined.push({ id: card.id, card: joinedAnew(card, before, [...new Set(now)]), found });
  }
  return joined;
}

/**
 * What a text goes on telling of those whom Consolidate has made one comes onto their card, as long as that waits. No model is asked
 * about them a second time.
 */
export const joinAgain = (): Promise<void> =>
  planThenWrite(findJoined, (joined) => {
    for (const { id, card, found } of joined) {
      updateCandidateStatusBulk(found, 'superseded');
      deleteCandidates([id]);
      insertCandidate(card, id);
    }
  });
