import { asList, asRecord, isOneOf, parseJson } from '../../../../../shared/common/unknownValues';
import { piecesOf } from '../../../../../shared/facts/quotes/quoteRecovery';
import { skeletonText } from '../../../../../shared/facts/quotes/wordSkeleton';
import { CANDIDATE_TYPES, type ChunkExtraction } from '../../../../../shared/types/ingestion/extraction';
import type { PacketAnswerReport } from '../../../../../shared/types/ingestion/packet';
import { openingValue } from '../../../ai/structuredOutput';
import { withoutRunaways } from '../../../ai/withoutRunaways';
import { buildExtraction } from '../../../lanes/extraction/answer';
import type { Passage, ReadingPacket } from './plan';
import { PACKET_CLOSING } from './text';

/** Reads the reply that the author has pasted. */

/**
 * The label of a passage, and where its answer begins: `"P3": {`, a code block beneath a line "P3", or
 * `"passage": "P3", "items": [` in a list of answers.
 */
const LABEL = /(?<![\p{L}\p{N}])(P\d+)[^\p{L}\p{N}{[]*(?:(?:json|items)[^\p{L}\p{N}{[]*)?[{[]/gu;
const STRING = /"[^"\\]*(?:\\.[^"\\]*)*"/.source;
const STRING_OR_SLIP = new RegExp(`${STRING}|,(?=[\\s\\\\]*[}\\]])|[\\s\\\\]+`, 'gs');
/** What JSON knows, or a backslash that means nothing there: `candidate\_type`, `L\'été`. */
const ESCAPE = /\\(["\\/bfnrt]|u[\da-fA-F]{4})|\\/g;

const readableString = (token: string): string =>
  token
    .replace(ESCAPE, (found, known) => (known ? found : ''))
    .replace(/\p{Cc}/gu, (mark) => JSON.stringify(mark).slice(1, -1));

/**
 * Reads the JSON of a reply. Forgives a comma before a bracket, a line break in a quotation, and the blanks and backslashes of a chat
 * window; never a word.
 */
const parseReply = (json: string): unknown =>
  parseJson(
    json.replace(STRING_OR_SLIP, (token) => {
      if (token === ',') return '';
      return token.startsWith('"') ? readableString(token) : ' ';
    }),
  );

/** What a passage was answered with. Some models leave out the object around the list of findings. */
function asAnswer(value: unknown): Record<string, unknown> | null {
  const answer = Array.isArray(value) ? { items: value } : asRecord(value);
  return Array.isArray(answer.items) ? answer : null;
}

/**
 * The answers by their labels, out of one object or many, bare or in code blocks, among a chat's pleasantries. Each is read
 * by itself, so a reply that breaks off, or has a slip in one passage, keeps the others. The later of two answers counts.
 * Null where there is not even a label.
 */
export function findAnswerObject(pasted: string): Record<string, unknown> | null {
  const answers: Record<string, unknown> = {};
  const labels = new RegExp(LABEL);
  for (let match = labels.exec(pasted); match; match = labels.exec(pasted)) {
    const value = openingValue(pasted.slice(labels.lastIndex - 1));
    const answer = value !== null && asAnswer(parseReply(value));
    // Else it may be the object around the answers, after "Here are P1 to P3:".
    if (!answer) continue;
    answers[match[1] ?? ''] = answer;
    labels.lastIndex += value.length - 1;
  }
  return Object.keys(answers).length > 0 || /"P\d+"\s*:/.test(pasted) ? answers : null;
}

/** Of a single passage, an answer needs no label. */
function findOnlyAnswer(pasted: string, [label, another]: readonly string[]): Record<string, unknown> | null {
  const answer = asAnswer(parseReply(openingValue(pasted.slice(pasted.indexOf('{'))) ?? ''));
  return answer && label && !another ? { [label]: answer } : null;
}

/** A word processor or a notes app has changed every quotation mark. Nobody can tell any longer where a value ends. */
const CURLED = /[“”„«»]P\d+[“”„«»]\s*:/;

function whyUnreadable(pasted: string): string {
  if (pasted.trim() === '') return 'Nothing was pasted.';
  return CURLED.test(pasted)
    ? 'This answer has curly quotation marks where JSON needs straight ones. Nothing was changed. Copy the reply again in your AI app and paste it here at once, without another program in between.'
    : 'No JSON answer was found in what you pasted. Nothing was changed. Paste the whole reply, or ask your AI again for the JSON object only.';
}

function unreadable(pasted: string): PacketAnswerReport {
  return {
    readable: false,
    problem: whyUnreadable(pasted),
    passagesRead: 0,
    itemsFound: 0,
    missing: [],
    strangers: [],
    unreadItems: 0,
    unknownKinds: [],
  };
}

const isUnknownKind = (kind: unknown): kind is string => typeof kind === 'string' && !isOneOf(CANDIDATE_TYPES, kind);

/** Who copies a whole conversation has the packet in it, with an example of an answer. */
const withoutPacket = (pasted: string): string => pasted.split(PACKET_CLOSING).at(-1) ?? '';

/** Reads the reply to one packet: what was found in each passage, and a report of what is missing or makes no sense. */
export function readAnswer(
  pasted: string,
  { labels, passageIds }: Pick<ReadingPacket, 'labels' | 'passageIds'>,
): { extractions: ChunkExtraction[]; report: PacketAnswerReport } {
  const reply = withoutRunaways(withoutPacket(pasted));
  const answers = findAnswerObject(reply) ?? findOnlyAnswer(reply, labels);
  if (!answers) return { extractions: [], report: unreadable(pasted) };
  const answered = Object.entries(answers).flatMap(([label, answer]) => {
    const chunkId = passageIds[labels.indexOf(label)];
    return chunkId === undefined ? [] : { label, chunkId, answer: asRecord(answer) };
  });

  // One whose findings make no sense must not take the place of an earlier one.
  const readings = answered
    .map(({ label, chunkId, answer }) => ({ label, extraction: buildExtraction(chunkId, answer, false) }))
    .filter(({ extraction }) => !extraction.unreadable);
  const extractions = readings.map(({ extraction }) => extraction);
  const itemsGiven = answered.flatMap(({ answer }) => asList(answer.items));
  const itemsFound = extractions.flatMap(({ items }) => items).length;
  const report = {
    readable: true,
    passagesRead: extractions.length,
    itemsFound,
    missing: labels.filter((label) => !readings.some((one) => one.label === label)),
    strangers: Object.keys(answers).filter((label) => !labels.includes(label)),
    unreadItems: itemsGiven.length - itemsFound,
    unknownKinds: [...new Set(itemsGiven.map((item) => asRecord(item).candidate_type).filter(isUnknownKind))],
  };
  return { extractions, report };
}

/** Of the quotations in an answer, the share that its own text must hold: a short one is found in any. */
const LEAST_QUOTED = 0.2;

/** Whether an answer seems to be about another text. Labels begin at P1 in each, so the quotations alone tell. Some end within a word. */
export function isOfAnotherText(extractions: readonly ChunkExtraction[], passages: readonly Passage[]): boolean {
  const quotes = extractions.flatMap(({ items }) =>
    items.flatMap(({ fields = [] }) => fields.flatMap(({ quote }) => quote ?? [])),
  );
  const words = skeletonText(passages.map(({ text }) => text).join('\n'));
  const quotesInText = quotes.filter((quote) =>
    piecesOf(quote).every((piece) => words.includes(skeletonText(piece).trimEnd())),
  );
  return quotesInText.length < quotes.length * LEAST_QUOTED;
}
