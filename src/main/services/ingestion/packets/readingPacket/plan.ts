import type { StoredChunk } from '../../../../../shared/types/ingestion/chunk';
import type { PacketBudget, PacketOutline } from '../../../../../shared/types/ingestion/packet';

/** How much text goes into a packet, and which. */

/** Tokens of answer to expect for each token of text. */
const ANSWER_RATIO = 2;
export const DEFAULT_PACKET_TEXT_TOKENS = 8000;
const LEAST_TEXT_TOKENS = 500;
const WORDS_PER_TOKEN = 0.75;

export type Passage = Pick<StoredChunk, 'id' | 'ordinal' | 'charStart' | 'text' | 'tokenEstimate' | 'headerPath'>;

export interface PacketChapter {
  title: string;
  charStart: number;
  charEnd: number;
}

/** In tokens; null where nobody knows. */
export interface ModelLimits {
  input: number | null;
  output: number | null;
}

export interface ReadingPacket extends Omit<PacketOutline, 'isAnswered'> {
  /** In the order of the labels. */
  passageIds: string[];
}

/** By its place in the document, so that a passage has one label at every packet size. */
export const labelOf = ({ ordinal }: Pick<Passage, 'ordinal'>): string => `P${ordinal + 1}`;

export const tokensOfPassages = (passages: readonly Passage[]): number =>
  passages.reduce((sum, { tokenEstimate }) => sum + tokenEstimate, 0);

export const isSizeSet = (size?: number | null): size is number => typeof size === 'number' && size > 0;

/** How much text a packet may have: what the author has set, or what the model's limits leave, or a default where they are unknown. */
export function packetBudget(
  { input, output }: ModelLimits,
  fixedTokens: number,
  override?: number | null,
): PacketBudget {
  if (isSizeSet(override)) return { textTokens: Math.round(override), known: false, note: 'the size you set' };
  if (input === null && output === null) {
    const textTokens = DEFAULT_PACKET_TEXT_TOKENS;
    const words = Math.round(textTokens * WORDS_PER_TOKEN);
    const note = `Taleweft does not know this model's limits, so it starts at about ${textTokens.toLocaleString()} tokens of text per packet (roughly ${words.toLocaleString()} words). If your AI can take more, make the packets bigger, up to the whole book; if an answer comes back cut off, make them smaller.`;
    return { textTokens, known: false, note };
  }
  const byOutput = (output ?? Infinity) / ANSWER_RATIO;
  // The context has to hold the instructions, the text and the answer.
  const byInput = ((input ?? Infinity) - fixedTokens) / (1 + ANSWER_RATIO);
  const textTokens = Math.max(LEAST_TEXT_TOKENS, Math.floor(Math.min(byOutput, byInput)));
  return { textTokens, known: true, note: "sized to this model's known limits" };
}

/** The passages of one chapter, or a single one that lies in none. */
interface PassageGroup {
  chapter?: PacketChapter;
  passages: Passage[];
}

/** Puts the passages of each chapter together, in the order of the text. */
function groupByChapter(passages: readonly Passage[], chapters: readonly PacketChapter[]): PassageGroup[] {
  const byStart = [...chapters].sort((a, b) => a.charStart - b.charStart);
  const groups: PassageGroup[] = [];
  for (const passage of [...passages].sort((a, b) => a.ordinal - b.ordinal)) {
    const chapter = byStart.find(
      ({ charStart, charEnd }) => charStart <= passage.charStart && passage.charStart < charEnd,
    );
    const last = groups.at(-1);
    if (chapter && last?.chapter === chapter) last.passages.push(passage);
    else groups.push({ chapter, passages: [passage] });
  }
  return groups;
}

/**
 * Fills packets with passages, up to the budget. Keeps every chapter whole that fits a packet. A passage larger than the budget gets a
 * packet to itself.
 */
export function planPackets(
  passages: readonly Passage[],
  chapters: readonly PacketChapter[],
  budgetTokens: number,
): ReadingPacket[] {
  const packets: ReadingPacket[] = [];
  function packetWithRoomFor(tokens: number): ReadingPacket {
    const last = packets.at(-1);
    if (last && last.textTokens + tokens <= budgetTokens) return last;
    const index = packets.length + 1;
    const next = { index, passageIds: [], labels: [], textTokens: 0, chapters: [], splitChapter: false };
    packets.push(next);
    return next;
  }

  for (const { chapter, passages: grouped } of groupByChapter(passages, chapters)) {
    const fitsWhole = tokensOfPassages(grouped) <= budgetTokens;
    for (const together of fitsWhole ? [grouped] : grouped.map((passage) => [passage])) {
      const tokens = tokensOfPassages(together);
      const packet = packetWithRoomFor(tokens);
      packet.passageIds.push(...together.map(({ id }) => id));
      packet.labels.push(...together.map(labelOf));
      packet.textTokens += tokens;
      if (chapter && !packet.chapters.includes(chapter.title)) packet.chapters.push(chapter.title);
      if (chapter && !fitsWhole) packet.splitChapter = true;
    }
  }
  return packets;
}
