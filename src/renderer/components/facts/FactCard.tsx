import { useState } from 'react';
import { counted } from '../../../shared/common/counted';
import type { FactAttribution } from '../../../shared/facts/candidateAttribution';
import { fieldLabel } from '../../../shared/history/fieldLabels';
import { dotted, stampInWords } from '../../../shared/history/historyWords';
import { withLabel } from '../../../shared/history/savedValues';
import type { BibleFact, SupportedFact } from '../../../shared/types/facts/facts';
import { useRequest } from '../../hooks/useRequest';
import { FactHistoryList } from '../history/FactHistoryList';
import { ValueText } from '../history/Value';
import { Button } from '../shared/buttons/Button';
import { Callout } from '../shared/status/Callout';
import { Badge } from '../shared/status/Chip';
import { Failure } from '../shared/status/Failure';
import { Loaded } from '../shared/status/Loaded';
import { Note } from '../shared/status/Note';
import { EvidenceRow } from './EvidenceRow';
import { OriginBadge } from './OriginBadge';
import { ReadingChips } from './ReadingChips';
import { UnsupportedBadge } from './UnsupportedBadge';

/** One fact with all that is known of where it came from, and the author's two rulings on it. */
export function FactCard({
  fact,
  attribution,
  failure,
  onRatify,
  onSetCanon,
  onUseQuote,
}: {
  fact: SupportedFact;
  attribution: FactAttribution | undefined;
  /** Why the last ruling didn't work. */
  failure: string | null;
  onRatify(id: string, ratified: boolean): void;
  onSetCanon(id: string, inCanon: boolean): void;
  onUseQuote?(quote: string): void;
}) {
  const { id, subjectKind, field, assertedValue, ratified, inCanon, stale, origin, reasoning, evidence } = fact;
  const value = withLabel(field, assertedValue);
  return (
    <article
      aria-label={fieldLabel(subjectKind, field)}
      className="my-1 space-y-2.5 rounded-md border border-border p-4"
    >
      <div className="flex items-start gap-4">
        <div className="min-w-0 grow space-y-1.5">
          <Standing fact={fact} />
          <ValueText text={value} />
          <Ruling verb={inCanon ? 'canon restored' : 'canon removed'} by={fact.canonSetBy} at={fact.canonSetAt} />
          <Ruling verb={ratified ? 'ratified' : 'un-ratified'} by={fact.ratifiedBy} at={fact.ratifiedAt} />
        </div>
        <div className="flex min-w-32 shrink-0 flex-col gap-1.5">
          <Button small tone={ratified ? 'plain' : 'primary'} onClick={() => onRatify(id, !ratified)}>
            {ratified ? 'Un-ratify' : 'Ratify'}
          </Button>
          <Button
            small
            tone={inCanon ? 'plain' : 'nonCanon'}
            hint={inCanon ? 'Mark this fact as NOT part of official canon.' : 'Restore this fact to official canon.'}
            onClick={() => onSetCanon(id, !inCanon)}
          >
            {inCanon ? 'Mark non-canon' : 'Restore to canon'}
          </Button>
        </div>
      </div>
      <Failure sentence={failure} />
      {stale && (
        <Note tone={inCanon ? 'danger' : 'plain'}>
          {inCanon
            ? `The bible now says “${value}” is out of date. Edit this field and save — your edit becomes the fact — or re-extract to re-cite it.`
            : 'The bible says otherwise, and this is not canon. Under Ratification, you can accept it into the bible.'}
        </Note>
      )}
      {origin === 'inferred' && reasoning && (
        <Callout tone="warning" title="WHY THE TOOL CONCLUDED THIS">
          {reasoning}
        </Callout>
      )}
      <ReadingChips attribution={attribution} />
      {evidence.length > 0 && <p className="text-xs text-muted">{counted(evidence.length, 'supporting passage')}</p>}
      {evidence.map((passage) => (
        <EvidenceRow key={passage.id} evidence={passage} onUseQuote={onUseQuote} />
      ))}
      <FactHistoryFold fact={fact} />
    </article>
  );
}

function Standing({ fact }: { fact: SupportedFact }) {
  const { subjectKind, field, origin, confidence, inCanon, ratified, stale, supportWithdrawn, evidence } = fact;
  return (
    <div className="flex flex-wrap items-baseline gap-x-2 gap-y-1">
      <span className="text-sm font-semibold wrap-anywhere text-text-strong">{fieldLabel(subjectKind, field)}</span>
      <OriginBadge origin={origin} />
      <span className="text-xs text-muted">{`${confidence} confidence`}</span>
      {!inCanon && (
        <Badge
          tone="nonCanon"
          hint="Not part of official canon — e.g. fan-fiction, third-party, or speculative. It may still be exactly what its source says."
        >
          NON-CANON
        </Badge>
      )}
      {!ratified && <Badge hint="Provisional — you have not vouched for this yet.">PROVISIONAL</Badge>}
      <UnsupportedBadge verdict={supportWithdrawn} citations={evidence.length} />
      {stale && inCanon && (
        <Badge tone="danger" hint="The value in the bible has changed since this provenance was recorded.">
          ⚠ STALE
        </Badge>
      )}
      {stale === null && (
        <Badge hint="Freshness could not be checked for this kind of subject — this is not a clean bill of health.">
          UNVERIFIED
        </Badge>
      )}
    </div>
  );
}

function Ruling({ verb, by, at }: { verb: string; by: string | null; at: string | null }) {
  if (!by) return null;
  return (
    <p className="text-xs text-muted">
      {dotted(`${verb} by ${stampInWords(by)}`, at ? new Date(at).toLocaleDateString() : '')}
    </p>
  );
}

function FactHistoryFold({ fact }: { fact: BibleFact }) {
  const [open, setOpen] = useState(false);
  return (
    <div className="space-y-2">
      <Button tone="link" className="text-xs" aria-expanded={open} onClick={() => setOpen(!open)}>
        {open ? 'Hide this value’s History' : 'History of this value'}
      </Button>
      {open && <HistoryOfFact fact={fact} />}
    </div>
  );
}

function HistoryOfFact({ fact }: { fact: BibleFact }) {
  const { id, subjectKind, subjectRef, ratified, inCanon, assertedValue } = fact;
  const request = useRequest(() => taleweft.history.factEntriesById(id), [id], [ratified, inCanon, assertedValue]);
  return (
    <Loaded request={request}>
      {(entries) => <FactHistoryList entries={entries} kind={subjectKind} selfName={subjectRef} showSubject={false} />}
    </Loaded>
  );
}
