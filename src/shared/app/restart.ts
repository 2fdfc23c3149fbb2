/** An installer replaces the files of a program that runs, and what it hadn't loaded by then is gone. */
export const RESTART_NEEDED =
  'A part of Taleweft could not be loaded, most likely because it was updated while it was open. Close Taleweft and start it again.';
