/*
 * Shows the vessels found in the story and lets the author promote the ticked ones. useProposals
 * holds the reading, the ticks and the outcome; useProposalTicks narrows the ticks to rows that
 * can still be promoted. A press runs promote through panel.run, which clears the last outcome,
 * stores the new one, then drops the ticks and reads the proposals again. Vessels without a name
 * can't be ticked and sit in a folded list of their own.
 */
import { useState } from 'react';
import { counted } from '../../../../../shared/common/counted';
import type {
  UnnamedVessel,
  VesselPromotionReport,
  VesselProposal,
} from '../../../../../shared/types/map/mapProposals';
import { Button } from '../../../shared/buttons/Button';
import { VirtualList } from '../../../shared/lists/VirtualList';
import { Badge } from '../../../shared/status/Chip';
import { Failure } from '../../../shared/status/Failure';
import { Note } from '../../../shared/status/Note';
import { OutcomeLines, ProposalHead, SelectAllButton } from './ProposalParts';
import { type Outcome, useProposals, useProposalTicks } from './useProposals';

/**
 * The name is the row key, the tick and what promoteVessels is sent, so two proposals with equal
 * names would count as one.
 */
const nameOf = ({ name }: VesselProposal): string => name;

/** The ships and trains that the story names. Those that the author ticks become maps that carry everyone aboard. */
export function VesselProposalPanel({ onPromoted }: { onPromoted?(promotion: VesselPromotionReport): void }) {
  const panel = useProposals(() => taleweft.map.vesselProposals());
  const { data: report, failure, reload } = panel.report;
  // Before the first reading there is no report, so nothing is selectable. Of five proposals with
  // two already promoted, three can be ticked; the list below still shows all five and locks the
  // two by the same alreadyPromoted test. The two tests have to agree, or a row would look open
  // yet take no tick.
  const ticks = useProposalTicks(
    report?.proposals.filter(({ alreadyPromoted }) => !alreadyPromoted) ?? [],
    nameOf,
    panel,
  );
  const names = ticks.inTickOrder.map(nameOf);

  // The caller hears of the answer before the outcome is shown and the proposals are read again.
  // If promoteVessels rejects, onPromoted isn't called and useProposals turns the failure into a
  // refused line.
  async function promote(): Promise<Outcome> {
    const answer = await taleweft.map.promoteVessels(names);
    onPromoted?.(answer);
    // Three vessels, one of them refused with a reason, give three done lines (the overall
    // sentence and two of their own) and one refused line.
    return {
      done: [answer.sentence, ...answer.promoted.filter(({ ok }) => ok).map(({ sentence }) => sentence)],
      refused: answer.promoted
        .filter(({ ok, reason }) => !ok && reason)
        .map(({ name, reason }) => `${name}: ${reason}`),
    };
  }

  // A failure without a report goes on to the panel below, because the retry is there.
  if (!report && !failure) return <Note>Reading your story for vessels…</Note>;
  return (
    <div className="min-w-0 space-y-3">
      <Failure sentence={failure} onRetry={reload} />
      {report && <Note>{report.sentence}</Note>}
      {report && report.proposals.length > 0 && (
        <>
          <div className="flex flex-wrap gap-2">
            <SelectAllButton ticks={ticks} />
            <Button
              small
              tone="accent"
              disabled={names.length === 0}
              busy={panel.busy && 'Promoting…'}
              onClick={() => void panel.run(promote)}
            >
              {names.length === 0 ? 'Make a vessel' : `Make ${names.length} a vessel`}
            </Button>
          </div>
          <VirtualList
            look="tall"
            height="tall"
            label="Vessels that the story names"
            rows={report.proposals}
            rowKey={nameOf}
            ticks={{
              of: ticks,
              labelOf: ({ name }) => `Promote ${name} to a vessel`,
              isLocked: ({ alreadyPromoted }) => alreadyPromoted,
            }}
            renderRow={(proposal) => <VesselRow proposal={proposal} />}
          />
        </>
      )}
      <OutcomeLines {...panel.outcome} />
      {report && report.unnamed.length > 0 && <UnnamedVessels vessels={report.unnamed} />}
    </div>
  );
}

function VesselRow({ proposal }: { proposal: VesselProposal }) {
  // No ports join to an empty string, which is falsy, so the line is left out.
  const ports = proposal.reachablePorts.join(', ');
  return (
    <div className="space-y-1">
      <ProposalHead title={proposal.name}>
        <SourceBadges {...proposal} />
      </ProposalHead>
      {ports && <p title={ports} className="truncate text-xs text-muted">{`On the map already: ${ports}`}</p>}
    </div>
  );
}

/**
 * The badges are independent tests, so one vessel can carry several. The counts are compared with
 * zero because a bare 0 in JSX would be printed as text.
 */
const SourceBadges = (vessel: VesselProposal) => (
  <>
    {vessel.datedEventCount > 0 && (
      <Badge
        tone="accent"
        hint="Scenes naming this vessel that carry an absolute date. These are what a voyage can be pinned to."
      >
        {`${vessel.datedEventCount} dated`}
      </Badge>
    )}
    {vessel.eventCount > 0 && (
      <Badge hint={vessel.refSpellings.join('  ·  ')}>{counted(vessel.eventCount, 'scene')}</Badge>
    )}
    {vessel.manuscriptMentions > 0 && (
      <Badge
        hint={vessel.manuscriptSample || 'Named in the manuscript.'}
      >{`named ${vessel.manuscriptMentions}×`}</Badge>
    )}
    {vessel.placeRow === null && (
      <Badge
        tone="warning"
        hint="Your story names this vessel but the map has no row for it. Promoting will create one."
      >
        no place row
      </Badge>
    )}
    {vessel.entityKindMismatch && (
      <Badge
        tone="warning"
        hint="This vessel is recorded as a person in your scenes. Promoting does not change that — it is reported so you can see it."
      >
        filed as a character
      </Badge>
    )}
    {vessel.alreadyPromoted && (
      <Badge tone="accent" hint="This one has been promoted already.">
        already a vessel
      </Badge>
    )}
  </>
);

/**
 * Rows are keyed by ref, as these vessels have no name to go by.
 */
function UnnamedVessels({ vessels }: { vessels: readonly UnnamedVessel[] }) {
  const [open, setOpen] = useState(false);
  return (
    <div className="space-y-2 text-sm">
      <Button tone="link" aria-expanded={open} onClick={() => setOpen(!open)}>
        {`${open ? 'Hide' : 'Show'} ${counted(vessels.length, 'vessel')} your story never names`}
      </Button>
      {open && (
        <VirtualList
          look="lines"
          height="short"
          label="Vessels without a name"
          rows={vessels}
          rowKey={({ ref }) => ref}
          renderRow={({ typeWord, ref }) => <Note>{`${typeWord} — ${ref}`}</Note>}
        />
      )}
    </div>
  );
}
