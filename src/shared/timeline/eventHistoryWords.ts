import type { RecordSave } from '../types/facts/history';

/** The History of an event, in words. */

const FIELD_WORDS: Partial<Record<string, string>> = {
  title: 'Title',
  seqIndex: 'Position',
  description: 'Description',
  timeAnchor: 'Time anchor',
  anchorKind: 'Anchor kind',
  anchorSetBy: 'Who set the date',
  duration: 'Duration',
  uncertain: 'Uncertain',
  occurredKind: 'Happens in (kind)',
  occurredRef: 'Happens in',
  revealChapter: 'Revealed in chapter',
  participants: 'Who and what is here',
};

const AUTHOR_ACTS: Partial<Record<string, string>> = {
  rename: 'You (renamed its arc)',
  undo: 'You (undo)',
  drop: 'You, on the map',
  mint: 'You (made a meeting)',
};

const TOOL_ACTS: Partial<Record<string, string>> = {
  clock: 'The clock, from the prose',
  derive: 'Re-derive, from the manuscript',
  solver: 'The voyage solver',
  chapters: 'The chapters, in their new order',
  seed: 'The demo seed',
  unnamed: 'A tool that did not name itself',
};

const whoSaid = (who: string, act: string): string =>
  who === 'author' ? (AUTHOR_ACTS[act] ?? 'You') : (TOOL_ACTS[act] ?? 'A tool');

const textOf = (value: unknown): string => (Array.isArray(value) ? value.join(', ') : String(value ?? '')) || '(none)';

export interface EventHistoryEntry {
  id: string;
  who: string;
  savedAt: string;
  /** Null for an edit. */
  outcome: 'created' | 'deleted' | null;
  changes: string[];
}

function entryOf(
  { id, who, act, savedAt, snapshot, changedFields }: RecordSave,
  rowBefore?: RecordSave,
): EventHistoryEntry {
  const outcome = act === 'created' || act === 'deleted' ? act : null;
  const changes = changedFields.flatMap((field) => {
    const words = FIELD_WORDS[field];
    const oldText = rowBefore ? `${textOf(rowBefore.snapshot[field])} → ` : '';
    return words ? `${words}: ${oldText}${textOf(snapshot[field])}` : [];
  });
  // Such a row keeps the writer's own act in its snapshot.
  return { id, who: whoSaid(who, String((outcome ? snapshot.by : act) ?? '')), savedAt, outcome, changes };
}

/** Takes the rows oldest first, and answers newest first. */
export const eventHistoryEntries = (rows: readonly RecordSave[]): EventHistoryEntry[] =>
  rows.map((row, at) => entryOf(row, rows[at - 1])).reverse();
