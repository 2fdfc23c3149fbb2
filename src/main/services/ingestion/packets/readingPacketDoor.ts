import type { BookContext } from '../../../../shared/types/ai/ai';
import type { StoredDocument } from '../../../../shared/types/ingestion/document';
import type { AcceptedPacket, PacketPlan } from '../../../../shared/types/ingestion/packet';
import type { ReadHistory } from '../../../../shared/types/ingestion/readHistory';
import { getDocument, isOutdated } from '../../../db/queries/facts/documents';
import { hasPastedAnswer, listChunksByDocument } from '../../../db/queries/ingestion/ingestionChunks';
import { listChaptersForDocument } from '../../../db/queries/sections/chapterSpans';
import { probeModelContext } from '../../ai/ollama/ollamaContext';
import { detectChapters } from '../../sections/detection/chapterDetection';
import { nonCanonicalForHand } from '../ingestDisposition';
import { intakeAndChunk } from '../intake/intakeAndChunk';
import { buildReadingSteer } from '../priors/readingSteer';
import { readHistoryForApp } from '../readHistory';
import { storedTextSource } from '../storedTexts';
import { listAnswered } from './pastedPlan';
import {
  fixedTokensOf,
  isOfAnotherText,
  isSizeSet,
  type ModelLimits,
  type PacketChapter,
  packetBlocks,
  packetBudget,
  planPackets,
  readAnswer,
  renderPacket,
  tokensOfPassages,
} from './readingPacket';
import { type PastedText, recordReading } from './recordReading';

/** A reading by an AI of the author's own. No model is called here, and nothing is spent. */

interface Sizing {
  book: BookContext;
  /** As the author names it. */
  model: string;
  /** With one, neither the model nor the steer has a say in how the text is cut. */
  sizeTokens?: number | null;
}

type PlanRequest = Sizing & { documentId: string };
type PacketRequest = PlanRequest & { index: number };
type PastedAnswer = PacketRequest &
  PastedText & {
    pasted: string;
    /** The author has been asked whether it belongs to this text. */
    isConfirmed?: boolean;
  };

const LOCAL_MODEL_TAG = /^[\w.-]+(?::[\w.-]+)?$/;
const NO_LIMITS: ModelLimits = { input: null, output: null };

/** Only the local server can be asked; of a chat app's model nothing is known. */
async function knownLimits(model: string): Promise<ModelLimits> {
  if (!LOCAL_MODEL_TAG.test(model)) return NO_LIMITS;
  const probe = await probeModelContext(model).catch(() => null);
  return probe?.trainedContext ? { input: probe.modelfileNumCtx ?? probe.trainedContext, output: null } : NO_LIMITS;
}

/**
 * The chapters that packets are cut by. Where the headings are plain, the plan goes by them: it must not change as the book takes the
 * text over.
 */
function chaptersOf({ id, content }: StoredDocument): readonly PacketChapter[] {
  const spine = detectChapters(content);
  if (spine.confidence === 'high') return spine.chapters;
  return listChaptersForDocument(id).flatMap(({ title, charStart, charEnd }) =>
    charStart === null || charEnd === null ? [] : { title, charStart, charEnd },
  );
}

/** Cuts a text into packets for this model, and hands over all that the plan was made from. */
export async function planFor(documentId: string, book: BookContext, model: string, sizeTokens?: number | null) {
  const document = getDocument(documentId);
  if (!document) throw new Error('That text is no longer in this series.');
  const passages = listChunksByDocument(documentId);
  const chapters = chaptersOf(document);
  const steer = await buildReadingSteer(documentId);
  const [first = ''] = passages.map(({ id }) => id);
  const fixedTokens = fixedTokensOf(packetBlocks(book, steer, [first]));
  const limits = isSizeSet(sizeTokens) ? NO_LIMITS : await knownLimits(model.trim());
  const budget = packetBudget(limits, fixedTokens, sizeTokens);
  return { document, passages, steer, budget, chapters, packets: planPackets(passages, chapters, budget.textTokens) };
}

/** Which models have read the text before. A reading of the author's own that is still under way goes on, and repeats nothing. */
function historyFor(contentHash: string, model: string, isUnderWay: boolean): ReadHistory {
  const history = readHistoryForApp(contentHash, [model]);
  if (!isUnderWay) return history;
  return { ...history, repeats: history.repeats.filter(({ thisSeries, route }) => !thisSeries || route !== 'pasted') };
}

/** The packets of a text as the dialog lists them. Those that this model has answered are marked, and those in which a draft has nothing new. */
export async function viewPacketPlan({ documentId, book, model, sizeTokens }: PlanRequest): Promise<PacketPlan> {
  const { document, passages, chapters, budget, packets } = await planFor(documentId, book, model, sizeTokens);
  const answered = listAnswered(passages, model);
  const isUnderWay = answered.size > 0 && answered.size < passages.length;
  // The book follows a draft with the first answer about it, so one packet stays open even if nothing has changed.
  const isBegun = passages.some((passage) => hasPastedAnswer(passage, model)) && !isOutdated(documentId);
  const staysOpen = answered.size === passages.length && !isBegun ? packets[0] : undefined;
  return {
    documentId,
    documentTitle: document.title,
    totalTokens: tokensOfPassages(passages),
    passages: passages.length,
    chapters: chapters.length,
    budget,
    packets: packets.map((packet) => {
      const { passageIds, ...outline } = packet;
      return { ...outline, isAnswered: packet !== staysOpen && passageIds.every((id) => answered.has(id)) };
    }),
    history: historyFor(document.contentHash, model, isUnderWay),
  };
}

/** Stores the text of a file, and plans its packets. */
export async function preparePacketRead(request: Sizing & { filePath: string; hand: string }): Promise<PacketPlan> {
  // Without a path the intake would store an empty text.
  if (!request.filePath) throw new Error('Choose the file to read first.');
  const { documentId } = await intakeAndChunk({
    filePath: request.filePath,
    nonCanonical: nonCanonicalForHand(request.hand),
  });
  return viewPacketPlan({ ...request, documentId });
}

/** Plans the packets of a text that the series holds. */
export async function prepareStoredPacketRead(request: PlanRequest): Promise<PacketPlan> {
  const source = storedTextSource(request.documentId);
  if (!source.ok) throw new Error(source.why);
  // A text that came without its passages would make a plan without a packet.
  await intakeAndChunk({ text: source.text, textFormat: 'markdown', title: source.label });
  return viewPacketPlan(request);
}

async function planWithPacket({ documentId, book, model, sizeTokens, index }: PacketRequest) {
  const plan = await planFor(documentId, book, model, sizeTokens);
  const packet = plan.packets.find((planned) => planned.index === index);
  if (!packet) throw new Error(`There is no packet ${index} at this size.`);
  return { ...plan, packet };
}

export async function packetText(request: PacketRequest): Promise<string> {
  const { packet, packets, document, passages, steer } = await planWithPacket(request);
  const blocks = packetBlocks(request.book, steer, packet.passageIds);
  return renderPacket({ packet, packetCount: packets.length, documentTitle: document.title, passages, blocks });
}

/**
 * Reads a pasted answer, and stores what it tells. If it seems to be about another text, nothing is stored until the author has confirmed
 * it.
 */
export async function acceptPacketAnswer(answer: PastedAnswer): Promise<AcceptedPacket> {
  const model = answer.model.trim();
  if (!model) throw new Error('Name the model you used, so this read can be told apart from others.');
  const plan = await planWithPacket(answer);
  const { packet, passages } = plan;
  const { extractions, report } = readAnswer(answer.pasted, packet);
  if (extractions.length === 0) return { report };
  const packetPassages = passages.filter(({ id }) => packet.passageIds.includes(id));
  if (!answer.isConfirmed && isOfAnotherText(extractions, packetPassages)) return { report, isDoubtful: true };
  // To paste what was missing of a packet is no reason to ask for the rest once more.
  const answeredBefore = listAnswered(packetPassages, model);
  const isMissing = (label: string) => !answeredBefore.has(packet.passageIds[packet.labels.indexOf(label)] ?? '');
  const recorded = await recordReading({ ...answer, model }, passages, extractions, packetPassages.length);
  return { report: { ...report, missing: report.missing.filter(isMissing) }, ...recorded };
}
