import { RESTART_NEEDED } from '../../../shared/app/restart';
import { createLogger } from './logger';

const log = createLogger('Failure');

const DISK_FULL = 'The disk is full. Make some room, then try again.';
const OUT_OF_REACH = 'That file or folder is protected, or another program has it open. Choose another one.';
const DISK_FAILED = 'The disk could not be read or written. Check that it is connected and has room, then try again.';
const BUSY = 'Another program is busy with this story. Try again in a moment.';
const DAMAGED = 'The file of this story is damaged. Import your last backup, which becomes a story beside it.';
/** SQLite also says so when the disk answers a read with an error. */
const DAMAGED_OR_UNREADABLE =
  'The file of this story could not be read. Check that its disk is connected, then start Taleweft again. If it still can’t be read, the file is damaged: import your last backup, which becomes a story beside it.';
/** Every save of a record also writes to the index. */
const SEARCH_DAMAGED =
  'The search index of this story is damaged, so this could not be done. Your text is whole. Settings → Storage → Tidy search index mends it; then try again.';
const OUR_FAULT =
  'That did not work because of a fault in Taleweft itself. Settings → Support → Report a problem shows what happened.';
const TAKEN = 'That could not be saved because the story already has such an entry. Choose another name or number.';

/** What the system and the database tell in words of their own, for an author who has to do something about it. */
const SENTENCES: Record<string, string> = {
  ENOSPC: DISK_FULL,
  EDQUOT: DISK_FULL,
  EIO: DISK_FAILED,
  EBUSY: OUT_OF_REACH,
  ENOENT: 'That file or folder is no longer there. Choose another one.',
  EISDIR: 'That is a folder. Choose a file.',
  ENAMETOOLONG: 'That name is too long for a file. Choose a shorter one.',
  EACCES: OUT_OF_REACH,
  EPERM: OUT_OF_REACH,
  EROFS: OUT_OF_REACH,
  ERR_MODULE_NOT_FOUND: RESTART_NEEDED,
  MODULE_NOT_FOUND: RESTART_NEEDED,
  SQLITE_FULL: DISK_FULL,
  SQLITE_IOERR: DISK_FAILED,
  // The file beside a database that its connections share found no room.
  SQLITE_IOERR_SHMSIZE: DISK_FULL,
  SQLITE_CORRUPT: DAMAGED_OR_UNREADABLE,
  SQLITE_CORRUPT_VTAB: SEARCH_DAMAGED,
  SQLITE_NOTADB: DAMAGED,
  SQLITE_BUSY: BUSY,
  SQLITE_LOCKED: BUSY,
  SQLITE_CANTOPEN: 'The file of this story could not be opened. Check that its folder is there and may be written to.',
  SQLITE_READONLY: 'The file of this story is protected. Allow writing to it, then try again.',
  SQLITE_CONSTRAINT_UNIQUE: TAKEN,
  SQLITE_CONSTRAINT_PRIMARYKEY: TAKEN,
  SQLITE_CONSTRAINT_NOTNULL:
    'That could not be saved because something it needs is missing. Fill it in, then try again.',
  SQLITE_CONSTRAINT_CHECK: 'That could not be saved because one of its values is not allowed. Choose another one.',
  SQLITE_CONSTRAINT_FOREIGNKEY:
    'That could not be done because it belongs to something that is gone, or something else still belongs to it.',
};

/** What only a mistake in the code raises. The network fails with a TypeError too, but that one has a cause. */
const isOurFault = (failure: unknown): boolean =>
  failure instanceof Error && /^(Type|Range|Reference)Error$/.test(failure.name) && failure.cause === undefined;

/** SQLite names many kinds of one failure, such as SQLITE_IOERR_WRITE; most share the sentence of their family. */
function sentenceFor(failure: unknown): string | undefined {
  const code = String((failure as NodeJS.ErrnoException | undefined)?.code);
  return SENTENCES[code] ?? SENTENCES[code.split('_', 2).join('_')] ?? (isOurFault(failure) ? OUR_FAULT : undefined);
}

export const isDiskFull = (failure: unknown): boolean => sentenceFor(failure) === DISK_FULL;

/** A failure as the author is told of it. Words that a sentence takes the place of go to the log. */
export function failureMessage(failure: unknown): string {
  if (!(failure instanceof Error)) return String(failure);
  // The query builder wraps some of the database's failures in one that only repeats the statement.
  const sentence = sentenceFor(failure.name === 'DrizzleError' ? failure.cause : failure);
  if (sentence) log.warn(sentence, failure);
  return sentence ?? failure.message;
}
