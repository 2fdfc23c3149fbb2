import { memo } from 'react';
import { inQuotes } from '../../../../shared/common/inQuotes';
import type { FactAttribution } from '../../../../shared/facts/candidateAttribution';
import { fieldLabel } from '../../../../shared/history/fieldLabels';
import { dotted, stampInWords } from '../../../../shared/history/historyWords';
import { withLabel } from '../../../../shared/history/savedValues';
import type { RatificationRow } from '../../../../shared/types/facts/facts';
import { isHistoryKind } from '../../../../shared/types/facts/history';
import type { SubjectQueueRow } from '../../../../shared/types/facts/subjectQueue';
import { ValueText } from '../../history/Value';
import { Button } from '../../shared/buttons/Button';
import { Badge } from '../../shared/status/Chip';
import { OriginBadge } from '../OriginBadge';
import { ReadingChips } from '../ReadingChips';
import { RowHead } from '../RowHead';
import { UnsupportedBadge } from '../UnsupportedBadge';

const Clamped = ({ text, lead = '' }: { text: string; lead?: string }) => (
  <p title={text} className="line-clamp-2 text-sm wrap-anywhere text-muted">{`${lead}${text}`}</p>
);

/** A tick or a step to the next row draws the list again, and none of this. */
const FactText = memo(({ row, attribution }: { row: RatificationRow; attribution: FactAttribution | undefined }) => {
  const { origin, inCanon, ratified, ratifiedBy, ratifiedAt, stale, quote, reasoning } = row;
  return (
    <>
      <RowHead kind={row.subjectKind} name={row.subjectRef} field={row.field}>
        <OriginBadge origin={origin} />
        <span>{row.confidence}</span>
        {!inCanon && (
          <Badge tone="nonCanon" hint="Not part of official canon — fan-fiction, third-party, or speculative.">
            NON-CANON
          </Badge>
        )}
        {!ratified && <Badge hint="Provisional — not yet vouched for.">PROVISIONAL</Badge>}
        <UnsupportedBadge verdict={row.supportWithdrawn} citations={row.evidenceCount} />
        {ratifiedBy && (
          <span>
            {dotted(
              `${ratified ? 'ratified' : 'un-ratified'} by ${stampInWords(ratifiedBy)}`,
              ratifiedAt?.slice(0, 10),
            )}
          </span>
        )}
        {stale && (
          <Badge tone="danger" hint="The bible's value has changed since this provenance was recorded.">
            ⚠ STALE
          </Badge>
        )}
        {stale === null && (
          <Badge hint="Freshness could not be checked — NOT a clean bill of health.">UNVERIFIED</Badge>
        )}
      </RowHead>
      <div className={`grid items-start gap-x-5 gap-y-1.5 ${quote ? '@2xl:grid-cols-2' : ''}`}>
        <ValueText text={withLabel(row.field, row.assertedValue)} />
        {quote && (
          <blockquote
            title={quote}
            className="line-clamp-4 border-l-2 border-border pl-3 font-serif wrap-anywhere italic"
          >
            {inQuotes(quote)}
          </blockquote>
        )}
      </div>
      <ReadingChips attribution={attribution} />
      {origin === 'inferred' && reasoning && <Clamped lead="reasoning: " text={reasoning} />}
    </>
  );
});

export function QueueRow({
  row,
  attribution,
  onAccept,
}: {
  row: RatificationRow;
  attribution: FactAttribution | undefined;
  onAccept(row: RatificationRow): void;
}) {
  return (
    <div className="space-y-1.5">
      <FactText row={row} attribution={attribution} />
      {!row.inCanon && (
        <Button
          small
          tone="accent"
          hint={`Write "${withLabel(row.field, row.assertedValue)}" into ${row.subjectRef}'s ${fieldLabel(row.subjectKind, row.field)}, archive what it replaces, and mark this fact canon + ratified.${isHistoryKind(row.subjectKind) ? '' : ' There is no way back.'}`}
          onClick={() => onAccept(row)}
        >
          Accept into the bible
        </Button>
      )}
    </div>
  );
}

export function SubjectRow({ row }: { row: SubjectQueueRow }) {
  const { kind, name, inCanon, filledFieldCount: filled, factCount, preview, canonSetBy, canonSetAt } = row;
  const facts = factCount.toLocaleString();
  return (
    <div className="space-y-1">
      <RowHead kind={kind} name={name}>
        {!inCanon && (
          <Badge
            tone="nonCanon"
            hint="Not part of official canon — proposed by a reading of your material, not yet accepted by you."
          >
            NON-CANON
          </Badge>
        )}
        <Badge
          tone={filled === 0 ? 'warning' : 'muted'}
          hint={
            filled === 0
              ? 'This row carries a name and no content at all — nothing was actually found about it.'
              : `${filled} field(s) hold content; ${facts} provenanced fact(s) point at this subject.`
          }
        >
          {`${filled} fields · ${facts} facts`}
        </Badge>
      </RowHead>
      {preview && <Clamped text={preview} />}
      {canonSetBy && (
        <p className="text-xs text-muted">
          {dotted(`canon set by ${stampInWords(canonSetBy)}`, canonSetAt?.slice(0, 10))}
        </p>
      )}
    </div>
  );
}
