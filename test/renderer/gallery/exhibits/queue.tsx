/*
 * Lets a reader tick claims in a long list and accept them from a pinned bar. The claims in state
 * feed both the ticks and the list, so accepting shortens both at once.
 */
import { useState } from 'react';
import { Button } from '../../../../src/renderer/components/shared/buttons/Button';
import { Page } from '../../../../src/renderer/components/shared/layout/Page';
import { BACK_TO_LIST, PinnedBar } from '../../../../src/renderer/components/shared/lists/PinnedBar';
import { useTicks } from '../../../../src/renderer/components/shared/lists/useTicks';
import { VirtualList } from '../../../../src/renderer/components/shared/lists/VirtualList';
import { PassageInContext } from '../../../../src/renderer/components/shared/prose/PassageInContext';

/**
 * The text of a claim is also its row key, so each has to be unique.
 */
const CLAIMS = Array.from({ length: 12 }, (_, index) => `Claim ${index + 1}`);
const PASSAGE = 'The tide went out. She took the helm before anyone had asked her. The gulls followed.';
/**
 * Offsets count from the start of the whole passage, and end is exclusive. SPAN is 19 to 65, and
 * "took the helm" is 23 to 36, which lies inside it. The words must occur in the passage, since
 * indexOf gives -1 otherwise.
 */
const rangeOf = (words: string) => ({ start: PASSAGE.indexOf(words), end: PASSAGE.indexOf(words) + words.length });
const SPAN = rangeOf('She took the helm before anyone had asked her.');

/** Tall rows that scroll under the buttons which act on them. */
export function Exhibit() {
  const [claims, setClaims] = useState(CLAIMS);
  const ticks = useTicks({ rows: claims, rowKey: String });
  // Keeps the claims that are not ticked. With none ticked the button is disabled.
  const accept = (): void => setClaims(claims.filter((claim) => !ticks.rows.includes(claim)));
  const bar = (
    <Button small {...BACK_TO_LIST} disabled={ticks.rows.length === 0} onClick={accept}>
      Accept selected
    </Button>
  );
  return (
    <Page title="Queue">
      <PinnedBar bar={bar}>
        <VirtualList
          label="Claims"
          look="tall"
          rows={claims}
          rowKey={String}
          ticks={{ of: ticks, labelOf: String }}
          renderRow={(claim) => (
            <PassageInContext
              heading={claim}
              contextText={PASSAGE}
              spanStart={SPAN.start}
              spanEnd={SPAN.end}
              strong={[rangeOf('took the helm')]}
            />
          )}
        />
      </PinnedBar>
    </Page>
  );
}
