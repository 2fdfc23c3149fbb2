import { attributionLabel, type FactAttribution } from '../../../shared/facts/candidateAttribution';
import {
  factCompletenessClause,
  factStrengthChipClass,
  factStrengthPrefix,
  modelsUsedText,
  NO_READING_RECORDED,
} from '../../../shared/facts/provenanceWords';
import { Badge } from '../shared/status/Chip';
import { TONE_TEXT } from '../shared/tones';

/** A text that is read anew with each draft has dozens of readings after some years, and each fact lists them. */
const SHOWN_READINGS = 3;

/** Which readings a fact came from, and how sure that is. */
export function ReadingChips({ attribution }: { attribution: FactAttribution | null | undefined }) {
  if (!attribution) return null;
  const { strength, readings, completeness } = attribution;
  const { tone, italic } = factStrengthChipClass(strength);
  const isUntraced = strength === 'none';
  const chips = isUntraced
    ? [{ key: '', words: NO_READING_RECORDED, hint: undefined }]
    : readings.map((one) => ({ key: one.runId, words: attributionLabel(one), hint: modelsUsedText(one) }));
  const hiddenChips = chips.splice(SHOWN_READINGS);
  return (
    <div className="flex flex-wrap items-baseline gap-x-2 gap-y-1 text-xs text-muted">
      {factStrengthPrefix(strength)}
      {chips.map(({ key, words, hint }) => (
        <Badge key={key} tone={tone} hint={hint}>
          {italic ? <i>{words}</i> : words}
        </Badge>
      ))}
      {hiddenChips.length > 0 && (
        <Badge tone="muted" hint={hiddenChips.map(({ words }) => words).join('\n')}>
          {`and ${hiddenChips.length} more`}
        </Badge>
      )}
      {completeness.partial && (
        <span className={isUntraced ? '' : TONE_TEXT.danger}>{factCompletenessClause(completeness)}</span>
      )}
    </div>
  );
}
