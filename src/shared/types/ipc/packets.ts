import type { AcceptedPacket, PacketPlan, PacketSourceAnswers } from '../ingestion/packet';
import { channel } from './channel';
import type { Cancelled } from './series';

/** Without one the packets are sized for the model. */
type WishedSize = number | null;

/**
 * The `budget.textTokens` of the plan that the author sees. A size worked out anew shrinks as the steer grows with every
 * accepted answer, and packet 5 would no longer hold the passages that she has copied.
 */
type ShownSize = number;

export const PACKET_CHANNELS = {
  'packet:prepare': channel<(filePath: string, hand: string, model: string, size?: WishedSize) => PacketPlan>()(),
  'packet:prepareStored': channel<(documentId: string, model: string, size?: WishedSize) => PacketPlan>()(),
  'packet:view': channel<(documentId: string, model: string, size?: WishedSize) => PacketPlan>()(),
  'packet:text': channel<(documentId: string, index: number, model: string, size: ShownSize) => string>()(),
  'packet:save':
    channel<
      (
        documentId: string,
        index: number,
        model: string,
        size: ShownSize,
      ) => { destFile: string; bytes: number } | Cancelled
    >()(),
  'packet:accept':
    channel<
      (
        documentId: string,
        index: number,
        pasted: string,
        answers: PacketSourceAnswers,
        model: string,
        size: ShownSize,
        isConfirmed?: boolean,
      ) => AcceptedPacket
    >()(),
};
