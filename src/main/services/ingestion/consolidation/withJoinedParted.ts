import { asList } from '../../../../shared/common/unknownValues';
import { changingFields } from '../../../../shared/facts/bibleFields';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import { inTransaction } from '../../../db/database';
import { listEarlierDrafts } from '../../../db/queries/facts/documents';
import {
  deleteCandidates,
  getCandidate,
  insertCandidate,
  listMembers,
  listMergedWaiting,
  listWaitingAs,
  setStatusUnstamped,
} from '../../../db/queries/ingestion/candidates';
import { listTextsBeside } from '../../../db/queries/sections/chapterSpans';
import { forEachInSlices } from '../../tasks/inSlices';
import { asFound, isNoted, onlyHerWords, withHerWords } from '../findings/corrections';
import { isSameValue, valuesIn } from '../findings/itemMerge';
import { fieldsOf, presentFields } from '../findings/recordFields';
import { type Member, toMember } from './clusters';
import { mergedCandidate } from './mergedCandidate';

/**
 * What she has typed into a merged candidate. Where a quotation speaks for it, she had typed it into one of the members, and it comes with
 * that.
 */
function typedInto({ payload, fieldProvenance: entries, ...card }: IngestionCandidate): IngestionCandidate {
  const quotedFields = entries.filter((entry) => !isNoted(entry)).map(({ field }) => field);
  const fieldProvenance = entries.filter(({ field }) => !quotedFields.includes(field));
  const fields = fieldProvenance.map(({ field }) => field);
  return { ...card, payload: presentFields(payload, fields), fieldProvenance };
}

/** Merges the members of a card once more. What the model had made of them stands, but for what one of them tells otherwise now. */
function mergeAgain(
  card: IngestionCandidate,
  membersBefore: readonly Member[],
  membersNow: readonly Member[],
): IngestionCandidate {
  const isAsBefore = (field: string): boolean =>
    membersBefore.every(
      ({ title, payload }, at) =>
        membersNow[at]?.title === title && isSameValue(payload[field], membersNow[at].payload[field]),
    );
  const { title, payload } = asFound(card);
  const fields = Object.keys(payload).filter(isAsBefore);
  const changing = changingFields(card.candidateType);
  const isToldBy = (members: readonly Member[], field: string): boolean =>
    members.some((member) => isSameValue(member.payload[field], payload[field]));
  // Without this, what had given way to the value on the card would take its place, though one of them is quoted for another now. Of what
  // changes as a story goes on, the last word counts all the same, unless the card had that of one who tells something else by now.
  const news = membersNow.map((member) => {
    const memberBefore = membersBefore.find(({ id }) => id === member.id);
    const isNews = (field: string): boolean =>
      !isSameValue(memberBefore?.payload[field], member.payload[field]) &&
      (!changing.includes(field) || (isToldBy(membersBefore, field) && !isToldBy(membersNow, field))) &&
      member.fieldProvenance.some((entry) => entry.field === field && entry.quote);
    return presentFields(member.payload, fieldsOf(member).filter(isNews));
  });
  /** A list without what it had of the members, and none of them tells any longer. */
  function leaveOutGone([field, value]: [string, unknown]): [string, unknown][] {
    const toldBy = (members: readonly Member[]) => valuesIn(members.flatMap((member) => asList(member.payload[field])));
    const [wasTold, isTold] = [toldBy(membersBefore), toldBy(membersNow)];
    return Array.isArray(value) ? [[field, value.filter((entry) => !wasTold(entry) || isTold(entry))]] : [];
  }
  const lists = Object.fromEntries(Object.entries(payload).flatMap(leaveOutGone));
  const payloadNow = Object.assign({}, ...news, lists, presentFields(payload, fields));
  const group = { ...card, aliases: [], memberIndexes: [], payload: payloadNow };
  const canonicalTitle = isAsBefore('name') ? title : '';
  const merged = { ...card, ...mergedCandidate(card.candidateType, { ...group, canonicalTitle }, membersNow) };
  return withHerWords(merged, { ...typedInto(card), title: title === card.title ? merged.title : card.title });
}

/** Somebody of whom the model has made nothing yet. */
const withNameAlone = (candidate: IngestionCandidate): Member =>
  toMember({ ...candidate, payload: presentFields(candidate.payload, ['name']) });

/**
 * She has ruled on the card while its members waited by themselves. Her ruling holds for them as they were on it, and only those of whom
 * the text tells something else wait on.
 */
function keepRuling(card: IngestionCandidate, members: readonly Member[]): void {
  inTransaction(() => {
    const joinedFrom = members.map((member) => {
      const candidate = getCandidate(member.id);
      const isRuled = (field: string) => isSameValue(candidate?.payload[field], member.payload[field]);
      if (candidate?.status === 'pending' && fieldsOf(candidate).every(isRuled))
        setStatusUnstamped([member.id], 'superseded');
      // What the text tells itself may have their ids by now.
      return { candidateId: insertCandidate({ ...member, status: 'superseded' }), documentId: member.documentId };
    });
    deleteCandidates([card.id]);
    insertCandidate(
      { ...card, payload: { ...card.payload, consolidated: true, consolidated_from: joinedFrom } },
      card.id,
    );
  });
}

/** Joins those of a card who still wait, with whoever has its name by now. Where nobody is left, only what she has typed stays. */
function joinAgain(card: IngestionCandidate, members: readonly Member[], idsBefore: ReadonlySet<string>): void {
  const candidatesNow = members
    .flatMap((member) => getCandidate(member.id) ?? [])
    .filter(({ status }) => status === 'pending');
  // The text may call them by the name of their card by now, and two cards of one name would write over each other in the bible.
  const namesakes = candidatesNow.length > 0 ? listWaitingAs(card).filter(({ id }) => !idsBefore.has(id)) : [];
  const herCard = typedInto(card);
  const newCard =
    candidatesNow.length > 0
      ? mergeAgain(card, [...namesakes.map(withNameAlone), ...members], [...namesakes, ...candidatesNow].map(toMember))
      : onlyHerWords({ ...herCard, payload: { name: card.payload.name, ...herCard.payload } });
  inTransaction(() => {
    deleteCandidates([card.id]);
    if (newCard) insertCandidate(newCard, card.id);
    setStatusUnstamped(
      [...namesakes, ...candidatesNow].map((member) => member.id),
      'superseded',
    );
  });
}

/**
 * Does a job that stores what a text tells. Meanwhile, those whom she has joined on one card wait by themselves, as the text goes on
 * telling of each of them. Whoever is left is joined again after that.
 */
export async function withJoinedParted<T>(documentId: string, job: () => Promise<T>): Promise<T> {
  const texts: (string | null)[] = [documentId, ...listEarlierDrafts(documentId), ...listTextsBeside(documentId)];
  const membersByCard = new Map<string, Member[]>();
  /** Of those who have the name of such a card already. */
  const idsBefore = new Set<string>();
  await forEachInSlices(listMergedWaiting(), (card) => {
    const members = listMembers(card).map(toMember);
    if (!members.some((member) => texts.includes(member.documentId))) return;
    membersByCard.set(card.id, members);
    const ids = members.map(({ id }) => id);
    // Should the application end before they are joined again, the next reading knows by this that they belong to the card.
    const partedFrom = { consolidated: false, consolidated_from: ids.map((candidateId) => ({ candidateId })) };
    inTransaction(() => {
      deleteCandidates([card.id]);
      insertCandidate({ ...card, payload: { ...card.payload, ...partedFrom } }, card.id);
      setStatusUnstamped(ids, 'pending');
    });
    for (const { id } of listWaitingAs(card)) idsBefore.add(id);
  });
  try {
    return await job();
  } finally {
    await forEachInSlices(membersByCard, ([id, members]) => {
      const card = getCandidate(id);
      if (card?.status === 'pending') joinAgain(card, members, idsBefore);
      else if (card) keepRuling(card, members);
    });
  }
}
