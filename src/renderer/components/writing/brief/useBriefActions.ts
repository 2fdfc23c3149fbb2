import { useEffect, useRef, useState } from 'react';
import type { WritingAttempt } from '../../../../shared/types/writing/writingRun';
import { useAction } from '../../../hooks/useAction';
import { forgetWrittenScene, useSceneWriting, writeScene } from '../../../stores/sceneWriting';
import type { BriefSubject } from './useBriefPreview';

export type BriefActions = ReturnType<typeof useBriefActions>;

/** Exporting a brief and writing from it. What either came to is shown until the brief changes. */
export function useBriefActions(subject: BriefSubject) {
  const { chapterId, arrangementId, options } = subject;
  const [exportLine, setExportLine] = useState<string | null>(null);
  const { isWriting, written } = useSceneWriting();

  const exporting = useAction(async (instruction: string) => {
    if (chapterId === null) return;
    // The line of an earlier export must not stand beside the failure of this one.
    setExportLine(null);
    const answer = await taleweft.brief.export(chapterId, arrangementId, options, undefined, instruction);
    setExportLine('cancelled' in answer ? exportLine : `${answer.destFile} (${answer.bytes.toLocaleString()} bytes)`);
  }, 'Export');

  const write = (instruction: string, retryWith?: WritingAttempt): void => {
    if (chapterId !== null) void writeScene(chapterId, arrangementId, options, instruction, retryWith);
  };

  // Not when the author comes back to the page: a scene may have arrived meanwhile.
  const shownFor = useRef(subject);
  useEffect(() => {
    if (shownFor.current === subject) return;
    shownFor.current = subject;
    setExportLine(null);
    forgetWrittenScene();
  }, [subject]);

  // An answer may come after another chapter was chosen, and a second run would then write, and bill, for that one.
  const outcome =
    written?.answer.ok && written.chapterId !== chapterId ? { ...written.answer, retry: null } : written?.answer;
  return { exporting, exportLine, write, isWriting, outcome };
}
