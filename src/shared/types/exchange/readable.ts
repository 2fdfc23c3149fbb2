import type { SeriesRecord } from '../app/series';
import type { CandidateType } from '../ingestion/extraction';

/** A series as one Markdown text that a person or another tool can read and edit. */

export type ReadableRow = Record<string, unknown>;

/** A table's columns as it declares them, and those of its primary key in key order. */
export interface TableShape {
  columns: string[];
  key: string[];
  /** The columns that hold a list as JSON text, and those that hold a number. */
  lists: string[];
  numbers: string[];
}

export interface ReadableHeader {
  format: string;
  series: string;
  description: string;
  madeBy: string;
  exportedAt: string;
  /** By table, the columns that are written as JSON values and stored as JSON text. */
  jsonColumns: Record<string, string[]>;
}

export interface ReadableRecord {
  kind: string;
  table: string;
  name: string;
  /** Of its opening "---", from 1. */
  line: number;
  row: ReadableRow;
}

/** What keeps a file from being imported. */
export interface ReadableProblem {
  line: number;
  kind?: string;
  name?: string;
  message: string;
  /** This build lacks what the record names. */
  isUnknown?: true;
}

export interface ParsedReadable {
  header: ReadableHeader | null;
  records: ReadableRecord[];
  problems: ReadableProblem[];
}

/** What doesn't stop an import but waits for the author: a record given twice, or a name without a record. */
export interface ReadableSurprise {
  what: 'twice' | 'missing';
  table: string;
  label: string;
  name: string;
  lines: number[];
  candidateType: CandidateType;
  payload: Record<string, unknown>;
  rationale: string;
}

export interface ReadablePreview {
  file: string;
  header: ReadableHeader | null;
  counts: { table: string; label: string; records: number }[];
  problems: ReadableProblem[];
  surprises: ReadableSurprise[];
}

export interface ReadableImportPreview extends Omit<ReadableHeader, 'format' | 'jsonColumns'> {
  readable: true;
  file: string;
  fileBytes: number;
  counts: ReadablePreview['counts'];
  problems: string[];
  /** Nothing is wrong with the file: a newer build made it, and can read it. */
  needsUpdate: boolean;
  surprises: Pick<ReadableSurprise, 'what' | 'label' | 'name' | 'lines'>[];
}

export interface ReadableImportOutcome {
  series: SeriesRecord;
  /** How many candidates wait for the author. */
  queued: number;
  records: number;
  /** Titles of edited texts with more or fewer chapter headings than before. */
  unplaced: string[];
}

export interface ReadableExportOutcome {
  destFile: string;
  bytes: number;
  /** By table. */
  records: Record<string, number>;
}
