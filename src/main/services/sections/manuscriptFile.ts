import { safeName } from '../../../shared/common/safeName';
import {
  type AssembledManuscript,
  MANUSCRIPT_FORMAT_EXTENSION,
  MANUSCRIPT_FORMAT_LABEL,
  type ManuscriptFormat,
  type ManuscriptReport,
} from '../../../shared/types/sections/manuscript';
import { writeWhole } from '../../files/writeWhole';
import { createLogger } from '../app/logger';

const logger = createLogger('IPC');

/** What the author is asked before a manuscript is written. */
export function saveQuestionFor({ bookTitle, arrangementName }: ManuscriptReport, format: ManuscriptFormat) {
  const extension = MANUSCRIPT_FORMAT_EXTENSION[format];
  const name = `${safeName(bookTitle, 'manuscript')}-${safeName(arrangementName, 'arrangement')}`;
  return {
    title: `Export "${arrangementName}" as a manuscript`,
    proposedName: `${name}.${extension}`,
    filter: { name: MANUSCRIPT_FORMAT_LABEL[format], extensions: [extension] },
  };
}

export function writeManuscript(destFile: string, { text, report }: AssembledManuscript) {
  writeWhole(destFile, text);
  const bytes = Buffer.byteLength(text);
  logger.info(`manuscript:export wrote ${bytes} bytes (${report.chapterCount} chapters) → ${destFile}`);
  for (const { position, title, printedHeading } of report.notices.headingEcho) {
    logger.info(
      `manuscript:export honored the chapter's own heading — position ${position} "${title}" prints: ${printedHeading}`,
    );
  }
  for (const { position, title, printed } of report.notices.numeralMismatch) {
    logger.warn(`manuscript:export numbering disagrees — position ${position} "${title}" prints ${printed}`);
  }
  return { destFile, bytes, report };
}
