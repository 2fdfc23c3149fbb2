import { type EntryLabel, entryLabel, formatWhen, savedAsName } from '../../../shared/history/historyWords';
import type { RecordSave } from '../../../shared/types/facts/history';
import { Badge } from '../shared/status/Chip';
import type { Tone } from '../shared/tones';

const TONE_CLS: Record<EntryLabel['tone'], Tone> = {
  yours: 'info',
  imported: 'muted',
  tool: 'warning',
  restored: 'success',
  note: 'muted',
};

function SourceBadge({ entry }: { entry: RecordSave }) {
  const { text, isNote, blurb, tone } = entryLabel(entry);
  // It stands in a row that is a button, where a hint that takes the focus has no place.
  return (
    <span title={blurb} className="max-w-full">
      <Badge tone={TONE_CLS[tone]} dashed={isNote}>
        {isNote ? `Note · ${text}` : text}
      </Badge>
    </span>
  );
}

/** Who made an entry and how, when, and under which name. */
export function EntryHead({ kind, subjectRef, entry }: { kind: string; subjectRef: string; entry: RecordSave }) {
  const savedAs = savedAsName(kind, entry, subjectRef);
  return (
    <span className="flex flex-wrap items-baseline gap-x-3 gap-y-1 text-sm text-muted">
      <SourceBadge entry={entry} />
      <span className="tabular-nums">{formatWhen(entry.savedAt)}</span>
      {savedAs && <span className="wrap-anywhere">{`saved as “${savedAs}”`}</span>}
    </span>
  );
}
