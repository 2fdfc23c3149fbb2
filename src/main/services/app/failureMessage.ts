const DISK_FULL = 'The disk is full. Make some room, then try again.';
const OUT_OF_REACH = 'That file or folder is protected, or another program has it open. Choose another one.';

/** What the system and the database tell in words of their own, for an author who has to do something about it. */
const SENTENCES: Record<string, string> = {
  ENOSPC: DISK_FULL,
  ENOENT: 'That file or folder is no longer there. Choose another one.',
  EACCES: OUT_OF_REACH,
  EPERM: OUT_OF_REACH,
  EROFS: OUT_OF_REACH,
  SQLITE_FULL: DISK_FULL,
  SQLITE_BUSY: 'Another program is busy with this story. Try again in a moment.',
  SQLITE_READONLY: 'The file of this story is protected. Allow writing to it, then try again.',
};

export function failureMessage(failure: unknown): string {
  if (!(failure instanceof Error)) return String(failure);
  return SENTENCES[(failure as NodeJS.ErrnoException).code ?? ''] ?? failure.message;
}
