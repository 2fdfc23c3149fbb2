/*
 * Supplies the controls for a proposal that is open, approved or set aside. They hold no state:
 * each choice or click goes to a callback, and the parent decides which controls fit which
 * proposal. Only the link to the Timeline acts by itself, through the router.
 */
import { useNavigate } from 'react-router';
import { sceneArrivalRoute } from '../../../../../shared/app/links';
import type { CarrierProposal, CarrierShape } from '../../../../../shared/types/map/mapProposals';
import { Button } from '../../../shared/buttons/Button';
import { Choice, optionsOf } from '../../../shared/fields/Choice';
import { Fold } from '../../../shared/layout/Fold';
import { VirtualList } from '../../../shared/lists/VirtualList';
import { proposalTitle } from './CarrierProposalRow';

/** What can be done with a proposal in each of its states. */

const SHAPES = optionsOf<CarrierShape>({ group: 'group', mount: 'mount (an animal others ride)' });

/**
 * Choosing a shape saves nothing yet. The panel keeps the choice and reads it when the proposal is
 * approved.
 */
export function NameControls({
  name,
  shape,
  onShape,
  isLinking,
  onToggleLink,
}: {
  name: string;
  shape: CarrierShape;
  onShape(shape: CarrierShape): void;
  /**
   * Here it changes only the words on the button; the box for linking is drawn by the panel.
   */
  isLinking: boolean;
  onToggleLink(): void;
}) {
  return (
    <>
      <div className="flex items-center gap-2">
        <span className="shrink-0 text-muted">make it a</span>
        <Choice
          small
          hideLabel
          label={`Make ${name} a group or a mount`}
          value={shape}
          options={SHAPES}
          onChange={onShape}
        />
      </div>
      <Button
        tone="link"
        hint="Record this name as another name for a character who has a profile"
        onClick={onToggleLink}
      >
        {isLinking ? 'Cancel link' : 'Link to a character…'}
      </Button>
    </>
  );
}

export function ApprovedControls({
  proposal: { firstScene },
  busy,
  onUndo,
}: {
  /**
   * When firstScene is missing, the Timeline link is left out and undo remains.
   */
  proposal: CarrierProposal;
  /**
   * Blocks undo while another action runs. The Timeline link stays usable, since it only
   * navigates.
   */
  busy: boolean;
  onUndo(): void;
}) {
  // Needs a router above it in the tree, because useNavigate throws outside one.
  const navigate = useNavigate();
  return (
    <div className="flex flex-wrap gap-x-4">
      {firstScene && (
        <Button
          tone="link"
          hint="Open the Globe's Timeline tab at this group's first scene"
          onClick={() => void navigate(sceneArrivalRoute(firstScene.title))}
        >
          see it on the Timeline →
        </Button>
      )}
      <Button tone="link" disabled={busy} onClick={onUndo}>
        undo
      </Button>
    </div>
  );
}

export function SetAsideProposals({
  proposals,
  onPutBack,
}: {
  /**
   * Expected to hold only dismissed proposals: the state is not checked here, and each one given
   * is listed and counted in the title.
   */
  proposals: readonly CarrierProposal[];
  /**
   * Only the id is passed, because the caller restores the dismissal by it and then reloads the
   * proposals.
   */
  onPutBack(id: string): void;
}) {
  // Leaves out the border as well as the fold, so an empty list takes no space under the panel.
  if (proposals.length === 0) return null;
  return (
    <div className="border-t border-border pt-2 text-sm">
      <Fold flush title={`Not a group — ${proposals.length} you have set aside`}>
        <VirtualList
          height="tall"
          label="Not a group"
          rows={proposals}
          rowKey={({ id }) => id}
          renderRow={(proposal) => <p className="font-serif wrap-anywhere">{proposalTitle(proposal)}</p>}
          actions={({ id }) => (
            <Button small onClick={() => onPutBack(id)}>
              Put back
            </Button>
          )}
        />
      </Fold>
    </div>
  );
}
