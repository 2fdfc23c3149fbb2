import { useEffect, useRef } from 'react';
import { Callout } from '../shared/status/Callout';
import { Failure } from '../shared/status/Failure';

/** What came of the last press in a pane. The press may have been a screen away, so it comes into view. */
export function Outcome({ note, failure }: { note: string | null; failure: string | null }) {
  const lines = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (note || failure) lines.current?.scrollIntoView({ block: 'nearest' });
  }, [note, failure]);
  return (
    <div ref={lines} className="scroll-my-16 space-y-2 empty:hidden">
      {note && (
        <Callout tone="success" role="status">
          {note}
        </Callout>
      )}
      <Failure sentence={failure} />
    </div>
  );
}
