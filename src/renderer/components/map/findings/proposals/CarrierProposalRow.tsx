/*
 * Renders one proposal of who travels together as a row: a title, badges with the evidence, the
 * span of scenes, the overlaps with other proposals, and the caller's controls at the bottom. The
 * row reads what it shows from the proposal and changes nothing in it. The one piece of state is
 * whether the long member list is open, kept in that list's own component. INLINE_MEMBERS drives
 * both the shortened title and the appearance of that list, so a name cut from the title can be
 * found below.
 */
import { type ReactNode, useState } from 'react';
import { counted } from '../../../../../shared/common/counted';
import type { CarrierProposal, SceneRef } from '../../../../../shared/types/map/mapProposals';
import { FindingFact } from '../../../audits/frame/FindingCard';
import { Button } from '../../../shared/buttons/Button';
import { VirtualList } from '../../../shared/lists/VirtualList';
import { Badge } from '../../../shared/status/Chip';
import { ProposalHead } from './ProposalParts';

/** A larger set names only so many in its title, and has a list of them all. */
const INLINE_MEMBERS = 6;

/**
 * With eight members the title is the first six joined by “ + ”, then “and 2 more”. Six or fewer
 * leave the proposal's own name as it is.
 */
export const proposalTitle = ({ name, members }: CarrierProposal): string =>
  members.length > INLINE_MEMBERS
    ? `${members.slice(0, INLINE_MEMBERS).join(' + ')} and ${(members.length - INLINE_MEMBERS).toLocaleString()} more`
    : name;

const sceneWords = ({ title, number }: SceneRef): string => `“${title}” (#${number})`;

/**
 * Scenes are compared by eventId, since two scenes may bear the same title. A missing last scene,
 * or one equal to the first, gives the short form “in …”.
 */
const spanWords = (first: SceneRef, last: SceneRef | null): string =>
  last && last.eventId !== first.eventId
    ? `from ${sceneWords(first)} to ${sceneWords(last)}`
    : `in ${sceneWords(first)}`;

/** What speaks for a proposal. Its children are what can be done with it. */
export function CarrierProposalRow({ proposal, children }: { proposal: CarrierProposal; children: ReactNode }) {
  const { firstScene, lastScene, overlapsWith, members } = proposal;
  return (
    <div className="space-y-1.5 text-sm">
      <ProposalHead title={proposalTitle(proposal)}>
        <Badges {...proposal} />
      </ProposalHead>
      {firstScene && <FindingFact>{spanWords(firstScene, lastScene)}</FindingFact>}
      {overlapsWith.length > 0 && (
        <div className="line-clamp-3">
          <FindingFact>{`Shares members with: ${overlapsWith.join(' · ')}`}</FindingFact>
        </div>
      )}
      {members.length > INLINE_MEMBERS && <Members members={members} />}
      {children}
    </div>
  );
}

/**
 * Kinds other than co-travel all take the second branch, where sceneCount is worded as scenes that
 * name the proposal, not scenes its members share.
 */
const Badges = ({ kind, sceneCount, sharedMoves, looksCollective, approvedAs }: CarrierProposal) => (
  <>
    {kind === 'co-travel' ? (
      <>
        <Badge tone="accent" hint="Scenes where every one of them stands at the same place.">
          {`together in ${counted(sceneCount, 'scene')}`}
        </Badge>
        <Badge hint="Times they went from one mapped place to the next in the same scene.">{`moved together ${sharedMoves}×`}</Badge>
      </>
    ) : (
      <>
        {looksCollective && (
          <Badge
            tone="warning"
            hint="The name reads as more than one person. A hint only — it misses some crowds and catches some people."
          >
            looks like a crowd
          </Badge>
        )}
        <Badge hint="No character profile has this name.">{`named in ${counted(sceneCount, 'scene')}`}</Badge>
      </>
    )}
    {approvedAs && (
      <Badge tone="accent" hint="Approved. Undo removes exactly what the approve wrote.">
        {`a ${approvedAs}`}
      </Badge>
    )}
  </>
);

/**
 * The list is mounted only while open. The name itself is the row key, so the names within one
 * proposal need to be distinct.
 */
function Members({ members }: { members: readonly string[] }) {
  const [open, setOpen] = useState(false);
  const count = members.length.toLocaleString();
  return (
    <>
      <Button tone="link" aria-expanded={open} onClick={() => setOpen(!open)}>
        {`${open ? 'Hide' : 'Show'} all ${count} members`}
      </Button>
      {open && (
        <VirtualList
          look="lines"
          height="short"
          label={`Members of ${count} travelling together`}
          rows={members}
          rowKey={(member) => member}
          renderRow={(member) => <p className="truncate font-serif">{member}</p>}
        />
      )}
    </>
  );
}
