const DISK_FULL = 'The disk is full. Make some room, then try again.';
const NOT_WRITABLE = 'Nothing can be written there. Allow it, or free the file from write protection, then try again.';

/** What the system and the database say by a code only, in words that an author can act on. */
const SENTENCES: Record<string, string> = {
  ENOSPC: DISK_FULL,
  SQLITE_FULL: DISK_FULL,
  EACCES: NOT_WRITABLE,
  EPERM: NOT_WRITABLE,
  EROFS: NOT_WRITABLE,
  SQLITE_READONLY: NOT_WRITABLE,
  SQLITE_BUSY: 'Another program is busy with this story. Try again in a moment.',
};

export function failureMessage(failure: unknown): string {
  if (!(failure instanceof Error)) return String(failure);
  return SENTENCES[(failure as NodeJS.ErrnoException).code ?? ''] ?? failure.message;
}
