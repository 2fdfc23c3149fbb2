/*
 * Opens the logs folder, saves a report as a file and starts a mail to support. The functions that
 * open things are handed in by the caller. Failures are answered differently: openLogsFolder
 * throws, while the other two report in their result that nothing was shown or opened.
 */
import { mkdirSync } from 'node:fs';
import { join, win32 } from 'node:path';
import { APP_VERSION } from '../../../shared/app/appVersion';
import { messageOf } from '../../../shared/common/unknownValues';
import { SUPPORT_CC, SUPPORT_TO } from '../../../shared/support/makerAddresses';
import type { SavedSupportReport, SupportMailOutcome } from '../../../shared/types/app/support';
import { isInside } from '../../files/isInside';
import { writeWhole } from '../../files/writeWhole';
import { logsFolder } from '../app/installation';
import { createLogger } from '../app/logger';

/** How a report, or the logs themselves, reach the author's other programs. */

const log = createLogger('Support');

type Opener = (target: string) => Promise<void>;

export async function openLogsFolder(openFolder: Opener): Promise<{ path: string }> {
  const path = logsFolder();
  try {
    mkdirSync(path, { recursive: true });
    await openFolder(path);
    return { path };
  } catch (failure) {
    throw new Error(`Could not open the logs folder (${path}): ${messageOf(failure)}`);
  }
}

export async function saveSupportReport(
  text: string,
  suggestedFileName: string | undefined,
  { folder, showInFolder }: { folder: string; showInFolder: Opener },
): Promise<SavedSupportReport> {
  // The rule of Windows knows both kinds of slash.
  const suggested = join(folder, win32.basename(suggestedFileName ?? ''));
  // A suggestion of ".." passes through basename unchanged and would join to the parent folder, so
  // the joined path is checked as well.
  const path = isInside(folder, suggested) ? suggested : join(folder, 'taleweft-support.txt');
  mkdirSync(folder, { recursive: true });
  // Stands outside the try: a failed write rejects the call, so any answer means that the file was
  // written.
  writeWhole(path, text);
  log.info(`support:save wrote ${Buffer.byteLength(text)} bytes → ${path}`);
  try {
    await showInFolder(path);
    return { path, shown: true };
  } catch (failure) {
    // The report is saved, with or without a file manager, and the author is told where.
    log.warn(`support:save did not show the file: ${messageOf(failure)}`);
    return { path, shown: false };
  }
}

export async function mailSupport(
  summary: string,
  subjectSuffix: string | undefined,
  openAddress: Opener,
): Promise<SupportMailOutcome> {
  const subject = `Taleweft support — ${APP_VERSION}${subjectSuffix ? ` — ${subjectSuffix}` : ''}`;
  try {
    // Encoding keeps a summary's own "&" or line break from ending the body early: "a & b" becomes
    // "a%20%26%20b". Text that can't be encoded throws here and is answered like a missing mail
    // client.
    const query = Object.entries({ cc: SUPPORT_CC, subject, body: summary }).map(
      ([name, value]) => `${name}=${encodeURIComponent(value)}`,
    );
    await openAddress(`mailto:${SUPPORT_TO}?${query.join('&')}`);
    return { opened: true };
  } catch (failure) {
    const reason = messageOf(failure);
    log.warn(`support:mail could not open a mail client: ${reason}`);
    // Carries the addresses and the subject, so that the mail can still be written by hand; the
    // caller already has the summary.
    return { opened: false, reason, to: SUPPORT_TO, cc: SUPPORT_CC, subject };
  }
}
