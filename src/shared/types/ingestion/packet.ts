import type { DocumentSpineResult } from './chapterSpine';
import type { DocumentWho } from './document';
import type { ReadHistory } from './readHistory';

/** A reading packet is a part of a manuscript with its instructions, which the author pastes into an AI of her own. */

export interface PacketBudget {
  /** Tokens of passage text in one packet. */
  textTokens: number;
  /** Worked out from the model's limits. */
  known: boolean;
  note: string;
}

export interface PacketOutline {
  /** From 1, in reading order. */
  index: number;
  labels: string[];
  textTokens: number;
  /** The titles of those that it holds passages of. */
  chapters: string[];
  /** It holds a part of a chapter that fits no packet whole. */
  splitChapter: boolean;
  /** The named model has answered all its passages, at whatever size they were cut. */
  isAnswered: boolean;
}

export interface PacketPlan {
  documentId: string;
  documentTitle: string;
  totalTokens: number;
  passages: number;
  chapters: number;
  budget: PacketBudget;
  packets: PacketOutline[];
  history: ReadHistory;
}

/** What the author has said of the text. */
export interface PacketSourceAnswers {
  hand: string;
  materialKind?: string;
  canonDefaultOff?: boolean;
  who?: DocumentWho;
}

export interface PacketAnswerReport {
  /** A JSON answer was found; else `problem` says why not. */
  readable: boolean;
  passagesRead: number;
  itemsFound: number;
  /** Labels of the packet that have no answer, and answered labels that aren't the packet's. */
  missing: string[];
  strangers: string[];
  unreadItems: number;
  unknownKinds: string[];
  problem?: string;
}

/** Nothing but the report when nothing was written. */
export interface AcceptedPacket {
  report: PacketAnswerReport;
  /** It seems to be of another text, and waits for the author's word. */
  isDoubtful?: boolean;
  /** What the text has changed in its book; null when it has none, or had been taken over before. */
  chapters?: DocumentSpineResult | null;
  runId?: string;
  candidatesCreated?: number;
  /** Pending proposals of the same model on the same passages, which have made way. */
  replaced?: number;
}
