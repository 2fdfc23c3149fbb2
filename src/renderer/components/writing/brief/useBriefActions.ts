import { useEffect, useState } from 'react';
import type { WritingAttempt } from '../../../../shared/types/writing/writingRun';
import { useAction } from '../../../hooks/useAction';
import { useLastScene, writeScene } from '../../../stores/sceneWriting';
import type { BriefSubject } from './useBriefPreview';

export type BriefActions = ReturnType<typeof useBriefActions>;

/** Exporting a brief and writing from it. What either came to is shown until the brief changes. */
export function useBriefActions(subject: BriefSubject) {
  const { chapterId, arrangementId, options } = subject;
  const [exportLine, setExportLine] = useState<string | null>(null);
  const scene = useLastScene();

  const exporting = useAction(async (instruction: string) => {
    if (chapterId === null) return;
    // The line of an earlier export must not stand beside the failure of this one.
    setExportLine(null);
    const answer = await taleweft.brief.export(chapterId, arrangementId, options, undefined, instruction);
    setExportLine('cancelled' in answer ? exportLine : `${answer.destFile} (${answer.bytes.toLocaleString()} bytes)`);
    return answer;
  }, 'Export');

  const write = (instruction: string, retryWith?: WritingAttempt): void => {
    if (chapterId !== null) void writeScene(chapterId, arrangementId, options, instruction, retryWith);
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: the line is that of the brief before
  useEffect(() => setExportLine(null), [subject]);

  // An answer may come after another chapter was chosen, and a second run would then write, and bill, for that one.
  const answer = scene?.answer;
  const outcome = answer?.ok && scene?.chapterId !== chapterId ? { ...answer, retry: null } : answer;
  return { exporting, exportLine, write, isWriting: answer === null, isSent: scene?.isSent, outcome };
}
