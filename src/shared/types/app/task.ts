import type { TaskStage } from '../../tasks/taskNarration';

/** The log listing takes a run log's name apart at its hyphens, so a kind has none. */
export type TaskKind = 'ingest' | 'promote' | 'consolidate' | 'infer' | 'rescan' | 'map' | 'presence';

/** "12 chunks": what a task expects to produce, or did. */
export interface Quantity {
  count: number;
  noun: string;
}

export interface TaskProgress {
  done: number;
  total: number;
}

/** A background task at one moment. What is not known is absent, never 0. Times are ISO texts. */
export interface TaskRecord {
  id: string;
  kind: TaskKind;
  /** The title of the book or series it works on. */
  series: string;
  /** The file of that series: two can have one title. */
  seriesPath?: string;
  title: string;
  /** What it works on, in the author's words, where that isn't the whole book: a country, where the title has its code. */
  subject?: string;
  startedAt: string;
  updatedAt: string;
  stage: TaskStage;
  detail: string;
  state: 'running' | 'done' | 'failed' | 'cancelled';
  intent?: Quantity;
  logPath: string;
  cancellable: boolean;
  /** The last batch that the task submitted to a provider. */
  batchId?: string;
  progress?: TaskProgress;
  /** The reason of a task that failed or was cancelled; a task that is done may leave a short summary. */
  error?: string;
  outcome?: Quantity;
  /** Of the passages, or the characters sent to a model, how many have been read, and why most of the others have not. */
  coverage?: {
    read: number;
    sent: number;
    failure?: string;
    /** What it has changed in the book, a sentence for each kind of change. */
    news?: string[];
  };
}
