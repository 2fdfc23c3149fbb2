import { useState } from 'react';
import { unwrapIpcMessage } from '../../../../shared/ai/runOutcome';
import type { GenerationAnswer, WritingAttempt } from '../../../../shared/types/writing/writingRun';
import { useAction } from '../../../hooks/useAction';
import type { BriefSubject } from './useBriefPreview';

export type BriefActions = ReturnType<typeof useBriefActions>;

/** Exporting a brief and writing from it. What either came to is shown until the brief changes. */
export function useBriefActions(subject: BriefSubject) {
  const { chapterId, arrangementId, options } = subject;
  const [exportLine, setExportLine] = useState<string | null>(null);
  const [written, setWritten] = useState<{ chapterId: string; answer: GenerationAnswer } | null>(null);

  const exporting = useAction(async (instruction: string) => {
    if (chapterId === null) return;
    // The line of an earlier export must not stand beside the failure of this one.
    setExportLine(null);
    const answer = await taleweft.brief.export(chapterId, arrangementId, options, undefined, instruction);
    setExportLine('cancelled' in answer ? exportLine : `${answer.destFile} (${answer.bytes.toLocaleString()} bytes)`);
  }, 'Export');

  const writing = useAction(async (instruction: string, retryWith?: WritingAttempt) => {
    if (chapterId === null) return;
    setWritten(null);
    const answer = await taleweft.writing
      .generate(chapterId, arrangementId, options, instruction, retryWith)
      .catch(
        (failure): GenerationAnswer => ({ ok: false, why: unwrapIpcMessage(failure), remedies: [], exhausted: false }),
      );
    setWritten({ chapterId, answer });
  });

  const [shownFor, setShownFor] = useState(subject);
  if (shownFor !== subject) {
    setShownFor(subject);
    setExportLine(null);
    setWritten(null);
  }

  // An answer may come after another chapter was chosen, and a second run would then write, and bill, for that one.
  const outcome =
    written?.answer.ok && written.chapterId !== chapterId ? { ...written.answer, retry: null } : written?.answer;
  return { exporting, exportLine, writing, outcome };
}
