import { safeName } from '../../../../shared/common/safeName';
import {
  type AssembledBrief,
  BRIEF_FORMAT_EXTENSION,
  BRIEF_FORMAT_LABEL,
  type BriefFormat,
  type BriefOptions,
  type BriefReport,
} from '../../../../shared/types/writing/brief';
import { writeWhole } from '../../../files/writeWhole';
import { createLogger } from '../../app/logger';
import { writingPrompt } from '../runs/writingLane/prompt';
import { assembleBriefFor } from '.';
import { withWritingRequest } from './briefText';

const logger = createLogger('IPC');

/** The brief with the rules and the request that a writing run would send with it. */
export function assembleBriefFile(
  chapterId: string,
  arrangementId: string | null,
  options: BriefOptions,
  instruction: string,
): AssembledBrief {
  const { text, report } = assembleBriefFor(chapterId, arrangementId, options);
  const { system } = writingPrompt({ brief: '', instruction: '', unit: 'scene' });
  const rules = `${system}\n\n(When run inside Taleweft, the word count is adjusted to the model it runs on.)`;
  return { text: withWritingRequest(text, { rules, instruction }, options.format), report };
}

export function briefSaveQuestion({ targetTitle }: BriefReport, format: BriefFormat) {
  const extension = BRIEF_FORMAT_EXTENSION[format];
  return {
    title: `Export the brief for "${targetTitle}"`,
    proposedName: `brief-${safeName(targetTitle, 'chapter')}.${extension}`,
    filter: { name: BRIEF_FORMAT_LABEL[format], extensions: [extension] },
  };
}

export function writeBriefFile(destFile: string, { text, report }: AssembledBrief) {
  writeWhole(destFile, text);
  const bytes = Buffer.byteLength(text);
  const { targetTitle, castCount, factCount, priorChapterCount, estimatedTokens, notices } = report;
  logger.info(
    `brief:export wrote ${bytes} bytes for "${targetTitle}" — ${castCount} cast, ${factCount} facts, ${priorChapterCount} prior chapters, ~${estimatedTokens} tokens → ${destFile}`,
  );
  for (const { kind, refs } of notices.suspectedDuplicates) {
    logger.warn(`brief:export names that may be one ${kind}: ${refs.join(' / ')} — nothing was merged`);
  }
  if (notices.inferredFacts > 0)
    logger.info(`brief:export carried ${notices.inferredFacts} inferred facts, each marked`);
  for (const section of notices.truncated) {
    logger.warn(`brief:export truncated the "${section}" section — the brief says what it dropped`);
  }
  return { destFile, bytes, report };
}
