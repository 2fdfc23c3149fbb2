import { useState } from 'react';
import { unwrapIpcMessage } from '../../../../../shared/ai/runOutcome';
import type { SourceAnswers } from '../../../../../shared/ingestion/sourceAnswers';
import type { AcceptedPacket, PacketPlan } from '../../../../../shared/types/ingestion/packet';
import type { StoredText } from '../../../../../shared/types/ingestion/readHistory';
import { useAction } from '../../../../hooks/useAction';

/** A file, or a text that the series holds, and what the author has said of it. */
export interface PacketText {
  filePath?: string | null;
  storedText?: Pick<StoredText, 'documentId' | 'title'> | null;
  source: SourceAnswers;
}

export interface PacketWork {
  reply: string;
  note: { text: string; failed: boolean } | null;
  result: AcceptedPacket | null;
}

const UNTOUCHED: PacketWork = { reply: '', note: null, result: null };

/** The text as it is cut now, and what has been done with each packet. */
interface Planned {
  plan: PacketPlan;
  /** Null for the suggested size. */
  size: number | null;
  suggestedSize: number;
  work: Record<number, PacketWork>;
}

export type PacketReading = ReturnType<typeof usePacketReading>;

export function usePacketReading({ filePath, storedText, source }: PacketText, model: string) {
  const [planned, setPlanned] = useState<Planned | null>(null);
  const [hasAnswers, setHasAnswers] = useState(false);
  const [beingRead, setBeingRead] = useState<number | null>(null);

  function askForPlan(size: number | null): Promise<PacketPlan> {
    if (planned) return taleweft.packet.view(planned.plan.documentId, model, size);
    if (storedText) return taleweft.packet.prepareStored(storedText.documentId, model, size);
    return taleweft.packet.prepare(filePath ?? '', source.hand, model, size);
  }

  const replan = useAction(async (size: number | null) => {
    const plan = await askForPlan(size);
    const suggestedSize = size !== null && planned ? planned.suggestedSize : plan.budget.textTokens;
    setPlanned({ plan, size, suggestedSize, work: {} });
  });

  /** What comes back about a packet says nothing of the one with its number in a later plan. */
  function change(index: number, changes: Partial<PacketWork>): void {
    setPlanned((latest) => {
      if (!latest || latest.plan.packets !== planned?.plan.packets) return latest;
      return { ...latest, work: { ...latest.work, [index]: { ...(latest.work[index] ?? UNTOUCHED), ...changes } } };
    });
  }

  /** Each request names the size that is shown: one worked out anew would cut other packets than those copied. */
  async function onPacket(index: number, act: (documentId: string, size: number) => Promise<void>, failurePrefix = '') {
    if (!planned) return;
    try {
      await act(planned.plan.documentId, planned.plan.budget.textTokens);
    } catch (problem) {
      change(index, { note: { text: `${failurePrefix}${unwrapIpcMessage(problem)}`, failed: true } });
    }
  }

  const copy = (index: number) =>
    onPacket(
      index,
      async (documentId, size) => {
        await navigator.clipboard.writeText(await taleweft.packet.text(documentId, index, model, size));
        change(index, { note: { text: 'Copied. Paste it into your AI app.', failed: false } });
      },
      'Could not copy: ',
    );

  const save = (index: number) =>
    onPacket(index, async (documentId, size) => {
      const saved = await taleweft.packet.save(documentId, index, model, size);
      if ('destFile' in saved) change(index, { note: { text: `Saved to ${saved.destFile}`, failed: false } });
    });

  const workOn = (index: number): PacketWork => planned?.work[index] ?? UNTOUCHED;

  const accept = useAction(async (index: number, isConfirmed?: boolean) => {
    const { reply, note } = workOn(index);
    setBeingRead(index);
    await onPacket(index, async (documentId, size) => {
      const result = await taleweft.packet.accept(documentId, index, reply, source, model, size, isConfirmed);
      change(index, { result, note: note?.failed ? null : note });
      if (!result.runId) return;
      setHasAnswers(true);
      const { history } = await taleweft.packet.view(documentId, model, size);
      setPlanned((latest) => latest && { ...latest, plan: { ...latest.plan, history } });
    });
    setBeingRead(null);
    // The packet's row says what came of it.
    return false;
  });

  return {
    planned,
    /** An answer has been recorded. */
    hasAnswers,
    busy: replan.busy || accept.busy,
    beingRead,
    hasUnreadReply: Object.values(planned?.work ?? {}).some(({ reply, result }) => reply.trim() !== '' && !result),
    replan,
    workOn,
    copy,
    save,
    paste: (index: number, reply: string) => change(index, { reply, result: null }),
    accept: accept.run,
    dropReplies: () => setPlanned((latest) => latest && { ...latest, work: {} }),
  };
}
