/*
 * Picks one of three notes from the reach counts: no moves, some moves judged, or moves of which
 * none was judged. The tests run in that order, so the last note needs no condition of its own.
 */
import type { ReactNode } from 'react';
import type { TraversalReach } from '../../../../shared/types/audits/audit';
import { Note } from '../../shared/status/Note';

const Strong = ({ children }: { children: ReactNode }) => (
  <span className="font-medium text-text-strong">{children}</span>
);

/**
 * Adds a plain "s" for anything but 1, zero included ("0 moves"), so the noun must be one with a
 * regular plural.
 */
const Count = ({ of, noun }: { of: number; noun: string }) => (
  <>
    <Strong>{of}</Strong> {of === 1 ? noun : `${noun}s`}
  </>
);

/** How much of the book the traversal audit could judge: nothing measured must not read as nothing wrong. */
export function ReachLine({ reach: { legs, legsJudged, passages, placesConnected } }: { reach: TraversalReach }) {
  if (legs === 0) {
    return (
      <Note>
        No moves to check — nothing in this series has a character travelling between two places the map knows about.
        This is not a clean bill of health; there was nothing to measure.
      </Note>
    );
  }
  const moves = <Count of={legs} noun="move" />;
  const writtenPassages = <Count of={passages} noun="passage" />;
  const places = <Count of={placesConnected} noun="place" />;
  // With 12 legs and 9 judged this reads "Checked 9 of 12 moves" and adds the sentence about the
  // rest; at 12 of 12 that sentence is left out.
  if (legsJudged > 0) {
    return (
      <Note>
        Checked <Strong>{legsJudged}</Strong> of {moves}, against {writtenPassages} across {places}.
        {legsJudged < legs && ' The rest run through places you have not connected yet.'}
      </Note>
    );
  }
  // Reached only when there are moves and none was judged. No passages at all is a different
  // reason from passages that join other places, as in "your 1 passage connects 2 places".
  const why =
    passages === 0 ? (
      'you have not written any passages yet, so nothing says which places connect.'
    ) : (
      <>
        your {writtenPassages} {passages === 1 ? 'connects' : 'connect'} {places}, and these moves run between others.
      </>
    );
  return (
    <Note>
      {moves} between places, and <Strong>none of them could be checked</Strong> — {why} Connect the places below and
      this audit starts working.
    </Note>
  );
}
