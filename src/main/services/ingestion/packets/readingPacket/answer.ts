import { asList, asRecord, isOneOf, isRecord, parseJson } from '../../../../../shared/common/unknownValues';
import { CANDIDATE_TYPES, type ChunkExtraction } from '../../../../../shared/types/ingestion/extraction';
import type { PacketAnswerReport } from '../../../../../shared/types/ingestion/packet';
import { buildExtraction } from '../../../lanes/extraction/answer';
import type { ReadingPacket } from './plan';

/** Reads the reply that the author has pasted. */

const FENCED = /```[a-z]*(.*?)```/gis;

/** Finds it bare, fenced, or in the midst of a chat's pleasantries. */
export function findAnswerObject(pasted: string): Record<string, unknown> | null {
  const fenced = Array.from(pasted.matchAll(FENCED), ([, content = '']) => content.trim());
  const braced = pasted.slice(pasted.indexOf('{'), pasted.lastIndexOf('}') + 1);
  return [...fenced, braced].map(parseJson).find(isRecord) ?? null;
}

function unreadable(pasted: string): PacketAnswerReport {
  const problem =
    pasted.trim() === ''
      ? 'Nothing was pasted.'
      : 'No JSON answer was found in what you pasted. Nothing was changed. Paste the whole reply, or ask your AI again for the JSON object only.';
  return {
    ...{ readable: false, problem, passagesRead: 0, itemsFound: 0 },
    ...{ missing: [], strangers: [], unreadItems: 0, unknownKinds: [] },
  };
}

const isUnknownKind = (kind: unknown): kind is string => typeof kind === 'string' && !isOneOf(CANDIDATE_TYPES, kind);

export function readAnswer(
  pasted: string,
  { labels, passageIds }: Pick<ReadingPacket, 'labels' | 'passageIds'>,
): { extractions: ChunkExtraction[]; report: PacketAnswerReport } {
  const found = findAnswerObject(pasted);
  if (!found) return { extractions: [], report: unreadable(pasted) };
  const answers = new Map(Object.entries(found).map(([key, answer]) => [key.trim(), asRecord(answer)]));
  const answered = [...answers].flatMap(([label, answer]) => {
    const chunkId = passageIds[labels.indexOf(label)];
    // Without a list of findings it is no answer, and must not take the place of an earlier one.
    return chunkId !== undefined && Array.isArray(answer.items) ? { label, chunkId, answer } : [];
  });

  const extractions = answered.map(({ chunkId, answer }) => buildExtraction(chunkId, answer, false));
  const itemsGiven = answered.flatMap(({ answer }) => asList(answer.items));
  const itemsFound = extractions.flatMap(({ items }) => items).length;
  const report = {
    readable: true,
    passagesRead: extractions.length,
    itemsFound,
    missing: labels.filter((label) => !answered.some((one) => one.label === label)),
    strangers: [...answers.keys()].filter((label) => !labels.includes(label)),
    unreadItems: itemsGiven.length - itemsFound,
    unknownKinds: [...new Set(itemsGiven.map((item) => asRecord(item).candidate_type).filter(isUnknownKind))],
  };
  return { extractions, report };
}
