import type { RecordSave } from '../../../shared/types/history';
import type { GraphClient } from '../../services/graph/GraphClient';

/** What the groups of the record-history check share. */
export interface HistoryCheck {
  graph: GraphClient;
  /** The folder of the series' pictures, and the one that the author's files lie in. */
  media: string;
  incoming: string;
  /** One assertion: whether it holds, and what was found instead. */
  attempt(label: string, body: () => Promise<[holds: boolean, found?: string]>): Promise<void>;
}

/** A History in a line, as a failed assertion shows it. */
export const describeSaves = (saves: readonly RecordSave[]): string =>
  saves.map(({ source, changedFields }) => `${source}[${changedFields.join()}]`).join(' · ') || '(none)';
