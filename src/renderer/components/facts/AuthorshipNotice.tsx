/*
 * Warns on an imported entry that the user is assumed to be its author, and opens the authorship
 * dialog to correct that.
 */
import { useState } from 'react';
import { useRequest } from '../../hooks/useRequest';
import { Button } from '../shared/buttons/Button';
import { Callout } from '../shared/status/Callout';
import { AuthorshipDialog } from './AuthorshipDialog';

/** Says what is being assumed of imported material, until the author has said whose it is. */
export function AuthorshipNotice({ subjectHasImportedCanon }: { subjectHasImportedCanon: boolean }) {
  const [asking, setAsking] = useState(false);
  const { data: state } = useRequest(() => taleweft.authorship.get(), [], [asking]);
  const choose = (
    <Button small onClick={() => setAsking(true)}>
      That’s not right — let me choose
    </Button>
  );
  // Tests for false strictly, so nothing is shown while the state is still loading. The dialog
  // stands outside the condition, so it stays mounted even if the callout disappears while the
  // question is open.
  return (
    <>
      {subjectHasImportedCanon && state?.declared === false && (
        <Callout tone="warning" actions={choose}>
          <p>
            <strong>No authorship decision has been recorded.</strong> This entry came from imported material. Taleweft
            is assuming <strong>you are its original author</strong>, so your edits will be saved as canon.
          </p>
        </Callout>
      )}
      <AuthorshipDialog open={asking} onOpenChange={setAsking} context="edit-ask" />
    </>
  );
}
