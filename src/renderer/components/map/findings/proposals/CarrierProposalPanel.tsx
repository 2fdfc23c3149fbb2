/*
 * Lets the author search, tick and decide on proposals of who travels together. The report is
 * narrowed in steps: dismissed proposals are split off, the search filters the rest, a page of
 * those is drawn, and only open rows among the drawn can be ticked. Actions run through panel.run,
 * which supplies the shared busy flag and outcome lines. Those that make or undo a carrier also
 * tell the page, while setting aside goes through the dismissals board.
 */
import { useMemo, useState } from 'react';
import {
  type CarrierProposal,
  type CarrierShape,
  PROPOSAL_FINDING_KIND,
} from '../../../../../shared/types/map/mapProposals';
import { useFindingDismissals } from '../../../../hooks/useFindingDismissals';
import { PanelSection } from '../../../audits/frame/AuditFrame';
import { Button } from '../../../shared/buttons/Button';
import { FindingActionsError } from '../../../shared/findings/FindingActions';
import { ListSearch } from '../../../shared/lists/ListSearch';
import { useListSearch } from '../../../shared/lists/useListSearch';
import { VirtualList } from '../../../shared/lists/VirtualList';
import { Failure } from '../../../shared/status/Failure';
import { Note } from '../../../shared/status/Note';
import { ApprovedControls, NameControls, SetAsideProposals } from './CarrierControls';
import { CarrierProposalRow } from './CarrierProposalRow';
import { approve, createProfiles, linkName, setAside, undoApproval } from './carrierActions';
import { LinkNameBox } from './LinkNameBox';
import { OutcomeLines, SelectAllButton } from './ProposalParts';
import { type Outcome, useProposals, useProposalTicks } from './useProposals';

/** "Select all" ticks only the rows that are drawn, so that nobody approves thousands of names unseen. */
const PAGE = 50;

/**
 * Both functions stand outside the component, so they remain the same from one render to the next.
 */
const idOf = ({ id }: CarrierProposal): string => id;
/**
 * Makes a proposal findable by its members and scene titles as well as its name. A missing first
 * or last scene leaves an undefined entry in the list.
 */
const textsOf = ({ name, members, firstScene, lastScene }: CarrierProposal) => [
  name,
  ...members,
  firstScene?.title,
  lastScene?.title,
];

/** Who could travel as one: characters who move together, and names in the scenes that no character bears. */
export function CarrierProposalPanel({
  onCarriersChanged,
}: {
  /** A group was made or undone, so the page reads its movement again. */
  onCarriersChanged?(): void;
}) {
  const panel = useProposals(() => taleweft.map.carrierProposals());
  const { data: report, failure, reload } = panel.report;
  // Setting a proposal aside is stored as a dismissal under its own kind, and putting it back
  // restores that dismissal.
  const board = useFindingDismissals(PROPOSAL_FINDING_KIND);
  // Holds only the shapes that were changed. An id without an entry counts as 'group', both in the
  // control and on approval; the two defaults must agree, or a row would be approved as something
  // it didn't show.
  const [shapes, setShapes] = useState<Partial<Record<string, CarrierShape>>>({});
  // Holds one id at most, so opening the link box on one row closes it on another.
  const [linking, setLinking] = useState<string | null>(null);
  const [drawnCount, setDrawnCount] = useState(PAGE);

  // Approved proposals stay in the list, because their rows carry the undo. The memo keeps the
  // array the same until the report changes, including the empty one used before it arrives.
  const live = useMemo(() => report?.proposals.filter(({ state }) => state !== 'dismissed') ?? [], [report]);
  const search = useListSearch(live, textsOf, { one: 'proposal', many: 'proposals' });
  const drawnRows = useMemo(() => search.rows.slice(0, drawnCount), [search.rows, drawnCount]);
  // With 130 matches and 50 drawn, 80 are left and the button offers 50 more; after that 30 are
  // left and it offers 30.
  const undrawn = search.rows.length - drawnRows.length;
  // Leaves out approved rows, which are drawn with a locked tick, so they can't be approved a
  // second time by "Select all".
  const ticks = useProposalTicks(
    drawnRows.filter(({ state }) => state === 'open'),
    idOf,
    panel,
  );
  const ticked = ticks.inTickOrder;
  // Only 'ref' proposals stand for a single name that can be given a profile. With two of them
  // ticked beside one of another kind, approval covers three and profile creation two.
  const tickedNames = ticks.rows.filter(({ kind }) => kind === 'ref').map(({ name }) => name);

  const run = (act: () => Promise<Outcome>): void => void panel.run(act);
  // Uses finally, so the page is told even when the act rejects, as some carriers may have changed
  // by then. The outcome still passes through to panel.run, and a missing callback is harmless
  // because finally accepts undefined.
  const changeCarriers = (act: () => Promise<Outcome>): void => run(() => act().finally(onCarriersChanged));

  // A new query can hide ticked rows, and a later approval must not include rows out of sight, so
  // the ticks are cleared. Drawing also starts again from the first page.
  function searchFor(query: string): void {
    search.box.onChange(query);
    ticks.clear();
    setDrawnCount(PAGE);
  }

  async function link(name: string, character: string): Promise<Outcome> {
    const outcome = await linkName(name, character);
    // Closes the box only on success, so that after a refusal the author can try another
    // character.
    if (outcome.done) setLinking(null);
    return outcome;
  }

  // Controls depend on the state: an open name gets its shape and link controls, and an approved
  // proposal gets undo. The link box tests for 'open' as well, because linking may still hold the
  // id of a row that has since been approved.
  function drawRow(proposal: CarrierProposal) {
    const { id, kind, name, state } = proposal;
    return (
      <CarrierProposalRow proposal={proposal}>
        {kind === 'ref' && state === 'open' && (
          <NameControls
            name={name}
            shape={shapes[id] ?? 'group'}
            onShape={(shape) => setShapes({ ...shapes, [id]: shape })}
            isLinking={linking === id}
            onToggleLink={() => setLinking(linking === id ? null : id)}
          />
        )}
        {state === 'approved' && (
          <ApprovedControls
            proposal={proposal}
            busy={panel.busy}
            onUndo={() => changeCarriers(() => undoApproval(id))}
          />
        )}
        {linking === id && state === 'open' && (
          <LinkNameBox name={name} busy={panel.busy} onLink={(character) => run(() => link(name, character))} />
        )}
      </CarrierProposalRow>
    );
  }

  // Returns early only while there is neither a report nor a failure. A failed first load has to
  // go on to the section below, where the failure and its retry are drawn.
  if (!report && !failure) return <Note>Looking for who travels together…</Note>;
  // The list of proposals has search.query as its key, so React builds it anew for each query and
  // nothing it held, such as a scroll position, carries over to other results.
  return (
    <PanelSection title="Travelling together">
      <Failure sentence={failure} onRetry={reload} />
      {report && <Note>{report.sentence}</Note>}
      {live.length > 0 && (
        <>
          <ListSearch
            {...search.box}
            label="Search the travelling-together proposals"
            placeholder={`Search ${live.length.toLocaleString()} proposals…`}
            onChange={searchFor}
          />
          <div className="flex flex-wrap gap-2">
            <SelectAllButton ticks={ticks} />
            <Button
              small
              tone="accent"
              disabled={ticked.length === 0}
              busy={panel.busy && 'Approving…'}
              onClick={() => changeCarriers(() => approve(ticked.map(({ id }) => ({ id, as: shapes[id] ?? 'group' }))))}
            >
              {`Approve ${selectedWords(ticked.length)}`}
            </Button>
            <Button
              small
              disabled={ticked.length === 0 || panel.busy || board.busy}
              onClick={() => run(() => setAside(ticked, board))}
            >
              Not a group
            </Button>
            <Button
              small
              disabled={tickedNames.length === 0 || panel.busy}
              hint="Give each ticked name its own character profile (Writer’s Room → Characters)"
              onClick={() => run(() => createProfiles(tickedNames))}
            >
              {`Create profiles for ${selectedWords(tickedNames.length)}`}
            </Button>
          </div>
          <VirtualList
            key={search.query}
            look="tall"
            height="tall"
            label="Proposals"
            rows={drawnRows}
            rowKey={idOf}
            ticks={{ of: ticks, labelOf: ({ name }) => `Select ${name}`, isLocked: ({ state }) => state !== 'open' }}
            renderRow={drawRow}
          />
          {undrawn > 0 && (
            <Button tone="link" className="text-sm" onClick={() => setDrawnCount(drawnCount + PAGE)}>
              {`${undrawn.toLocaleString()} more not drawn yet — show ${Math.min(PAGE, undrawn)} more`}
            </Button>
          )}
        </>
      )}
      <OutcomeLines {...panel.outcome} />
      <FindingActionsError error={board.error} />
      <SetAsideProposals
        proposals={report?.proposals.filter(({ state }) => state === 'dismissed') ?? []}
        onPutBack={(id) => void board.restore(id).then(reload)}
      />
    </PanelSection>
  );
}

/**
 * Zero leaves out the number, so an idle button reads "Approve selected" and one with three ticks
 * "Approve 3 selected".
 */
const selectedWords = (count: number): string => (count === 0 ? 'selected' : `${count} selected`);
