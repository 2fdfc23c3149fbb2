import { useState } from 'react';
import { joinNote } from '../../../../shared/identity/identityWords';
import { useSeriesCutoffs } from '../../disclosure/useSeriesCutoffs';
import { FactProvenancePanel } from '../../facts/FactProvenancePanel';
import { Button } from '../../shared/buttons/Button';
import { Note } from '../../shared/status/Note';
import { Member, UnlinkControl } from '../Member';
import { Outcome } from '../Outcome';
import { ReasonBlock } from '../ReasonBlock';
import type { EditedReason } from '../useReasons';
import { NewFace } from './NewFace';
import { SetAside, Suggestions } from './Suggestions';
import { ToldBlock } from './ToldBlock';
import { usePersonas } from './usePersonas';

/** The other characters who are this same person. Everything here is written at once, and no record changes. */
export function PersonasPanel({
  subjectRef,
  personas: faces,
  onPersonasChanged,
  allCharacterNames,
}: {
  subjectRef: string;
  personas: string[];
  onPersonasChanged(faces: string[]): void;
  allCharacterNames: readonly string[];
}) {
  const personas = usePersonas(subjectRef, faces, onPersonasChanged);
  const cutoffs = useSeriesCutoffs().data ?? [];
  const [withdrawing, setWithdrawing] = useState<string | null>(null);

  async function withdraw(face: string): Promise<void> {
    if (await personas.withdraw(face)) setWithdrawing(null);
  }

  return (
    <div className="space-y-5">
      <Note>
        Other faces this person wears — all at once, not one after another. A secret identity, a disguise someone else
        believes in, or an alter with its own name and its own way of moving. Each face is its own character with its
        own description; the link records that they are one person, and stops the tool from ever merging them.
      </Note>
      <Outcome note={personas.note} failure={personas.failure} />
      <Member lead="This face —" name={subjectRef}>
        <FaceReason name={subjectRef} reason={personas.reasonOf(subjectRef)} />
      </Member>
      {faces.map((face) => (
        <Member
          key={face}
          name={face}
          action={
            <UnlinkControl
              verb="Withdraw"
              question="Withdraw the link only — both characters stay. Sure?"
              asking={withdrawing === face}
              onAsk={(asking) => setWithdrawing(asking ? face : null)}
              onConfirm={() => void withdraw(face)}
            />
          }
        >
          <FaceReason name={face} reason={personas.reasonOf(face)} />
          <ToldBlock name={subjectRef} face={face} cutoffs={cutoffs} />
        </Member>
      ))}
      {faces.length === 0 && <Note>No other faces recorded.</Note>}
      <div className="space-y-4 border-t border-border pt-5">
        <Suggestions name={subjectRef} personas={personas} />
        <SetAside personas={personas} />
      </div>
      <NewFace name={subjectRef} faces={faces} names={allCharacterNames} onRecord={personas.record} />
    </div>
  );
}

/** What a face is, in the author's words or in passages that she takes from the book. */
function FaceReason({ name, reason }: { name: string; reason: EditedReason }) {
  const [reading, setReading] = useState(false);
  return (
    <>
      <div className="text-sm">
        <Button tone="link" aria-expanded={reading} onClick={() => setReading(!reading)}>
          {reading ? 'Hide what the book says ▾' : `Read what the book says about “${name}” ▸`}
        </Button>
      </div>
      {reading && (
        <div className="border-l border-border pl-4">
          <FactProvenancePanel
            subjectKind="character"
            subjectRef={name}
            onUseQuote={(quote) => reason.write(joinNote(reason.text, quote))}
          />
        </div>
      )}
      <ReasonBlock
        label={`What “${name}” is`}
        placeholder="What is this face? — e.g. the disguise he wears to walk out of prison."
        saveLabel="Save"
        reason={reason}
      />
    </>
  );
}
