import { firstInOrder } from '../../../../shared/common/firstInOrder';
import { totalsBy } from '../../../../shared/common/totalsBy';
import { branchesOf, findNames } from '../../../../shared/disclosure/namesInText';
import type { ConnectionPrior } from '../../../../shared/types/ingestion/extraction';
import { getDocument } from '../../../db/queries/facts/documents';
import { finishInSlices, letOthersWork } from '../../tasks/inSlices';

type Ties = ConnectionPrior['tied'];

/** They go with each passage, and a local model has to hold them beside it. */
const MOST_TIES = 500;

const partsOf = (name: string): string[] => name.split(' ');

/**
 * How surely a text names each of these people, from 0 to 1. It may have any part of "Captain Mara Quill", but a "Captain" is
 * one of many.
 */
async function findPeople(names: readonly string[], text: string): Promise<Map<string, number>> {
  await letOthersWork();
  const bearers = totalsBy(names.flatMap(partsOf), (part) => part);
  const partsInText = await finishInSlices(findNames(text, branchesOf(Object.keys(bearers))));
  const sureness = (part: string): number => (partsInText.has(part) ? 1 / (bearers[part] ?? 1) : 0);
  return new Map(names.map((name) => [name, Math.max(...partsOf(name).map(sureness))]));
}

/**
 * Of very many ties, those between the people of a text, which it is likely to tell again. All of its passages get the same: a
 * prompt that changes isn't cached, and costs more than a long one.
 */
export async function tiesToTell(ties: Ties, documentId?: string): Promise<Ties> {
  if (!documentId || ties.length <= MOST_TIES) return ties;
  const names = [...new Set(ties.flatMap(({ from, to }) => [from, to]))];
  const people = await findPeople(names, getDocument(documentId)?.content ?? '');
  const sureness = ({ from, to }: Ties[number]): number => Math.min(people.get(from) ?? 0, people.get(to) ?? 0);
  const likelyTies = new Set(firstInOrder(ties, MOST_TIES, (one, other) => sureness(other) - sureness(one)));
  return ties.filter((tie) => likelyTies.has(tie));
}
