/** One file of the logs folder: the log of a session, or of a background task. */
export interface LogFileRow {
  fileName: string;
  /** "session", or the kind of the task. */
  kind: string;
  /** Both are empty where the name holds none. */
  series: string;
  taskId: string;
  bytes: number;
  modifiedAt: string;
}

export interface BundledLogFile extends LogFileRow {
  disposition: 'included' | 'elided' | 'excluded';
  carriedBytes: number;
}

/** The report that an author sends to support, exactly as it leaves. */
export interface SupportBundle {
  text: string;
  /** The body of the mail: it has to do when the file is never attached. */
  summary: string;
  problemLines: string[];
  bytes: number;
  files: BundledLogFile[];
  redactionCount: number;
  generatedAt: string;
  suggestedFileName: string;
}

export type SupportMailOutcome =
  { opened: true } | { opened: false; reason: string; to: string; cc: string; subject: string };

export type HealthStatus = 'ok' | 'attention' | 'failing' | 'info';

export interface HealthFix {
  say: string;
  /** To be typed into a terminal, one an entry. */
  commands?: string[];
}

/** What a check found. Nothing is called wrong without saying what to do about it. */
export type HealthFinding =
  | { status: 'ok' | 'info'; found: string; fix?: HealthFix }
  | { status: 'attention' | 'failing'; found: string; fix: HealthFix };

export type HealthCheckResult = HealthFinding & { id: string; label: string };

export interface SavedSupportReport {
  path: string;
  /** Whether a file manager opened on it. */
  shown: boolean;
}
