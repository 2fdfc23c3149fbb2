import { useState } from 'react';
import { useAction } from '../../hooks/useAction';
import { Button } from '../shared/buttons/Button';
import { Toolbar } from '../shared/layout/Toolbar';
import { Failure } from '../shared/status/Failure';
import { Note } from '../shared/status/Note';
import { noteFactsRuled } from './useSubjectFacts';

/** Offers to take out of canon what the author wrote while the material was taken for her own. */
export function ReflagOffer({ ids, onClose }: { ids: string[]; onClose(): void }) {
  // Only these are undone: the others were out of canon already.
  const [reflagged, setReflagged] = useState<string[] | null>(null);
  const toggle = useAction(async () => {
    if (reflagged) {
      await taleweft.authorship.reflagUndo({ ids: reflagged, actor: 'human' });
      setReflagged(null);
    } else {
      setReflagged((await taleweft.authorship.reflagApply({ ids, actor: 'human' })).changed);
    }
    noteFactsRuled();
  });

  const isOne = ids.length === 1;
  const toggleWords = reflagged ? 'Undo' : `Mark ${ids.length} non-canon`;
  return (
    <>
      <p>
        {isOne
          ? '1 fact in this bible was written while Taleweft assumed the material was yours, so it is currently marked as canon.'
          : `${ids.length} facts in this bible were written while Taleweft assumed the material was yours, so they are currently marked as canon.`}
      </p>
      <p>
        {`Would you like to mark ${isOne ? 'it' : 'them'} as not part of the original canon? Nothing is deleted, and this can be undone.`}
      </p>
      {reflagged && <Note role="status" tone="success">{`${reflagged.length} marked non-canon.`}</Note>}
      <Toolbar>
        <Button tone={reflagged ? 'plain' : 'primary'} busy={toggle.busy && toggleWords} onClick={() => toggle.run()}>
          {toggleWords}
        </Button>
        <Button tone={reflagged ? 'primary' : 'plain'} onClick={onClose}>
          {reflagged ? 'Done' : 'Leave them as they are'}
        </Button>
      </Toolbar>
      <Failure sentence={toggle.failure} />
    </>
  );
}
