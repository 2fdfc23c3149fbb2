/*
 * Offers to record two names as two faces of one person instead of joining them. The author can
 * read the facts on each name, take quotes from there into the note, and must write a note before
 * the button works. The button then needs two separate clicks, one to ask and one to confirm. The
 * declaration goes to the caller through `onDeclare`, and closing the surrounding form is left to
 * the caller.
 */
import { useState } from 'react';
import { joinNote } from '../../../shared/identity/identityWords';
import { useAction } from '../../hooks/useAction';
import { useUnsavedPart } from '../../hooks/useUnsavedParts';
import { FactProvenancePanel } from '../facts/FactProvenancePanel';
import { Button } from '../shared/buttons/Button';
import { Field } from '../shared/fields/Field';
import { Fold } from '../shared/layout/Fold';
import { Stack } from '../shared/layout/Stack';
import { Toolbar } from '../shared/layout/Toolbar';
import { Failure } from '../shared/status/Failure';
import { Note } from '../shared/status/Note';

export interface PersonaDeclaration {
  anchor: string;
  face: string;
  /**
   * Trimmed before it is sent, and not blank, because the button is disabled without it.
   */
  reason: string;
}

/** The other answer to two characters that disagree: they are meant to, being two faces of one person. */
export function PersonaOffer({
  anchor,
  face,
  onDeclare,
}: {
  /**
   * Must differ from `face`: the two names serve as the keys of the folds below.
   */
  anchor: string;
  face: string;
  onDeclare(declaration: PersonaDeclaration): Promise<unknown>;
}) {
  // Holds the text as typed, so that spaces survive while the author writes; the checks and the
  // declaration use the trimmed `reason`. A quote is joined through an updater function, so it is
  // added to the latest text.
  const [why, setWhy] = useState('');
  // The button's first click sets this, and a later one declares. The browser counts quick clicks
  // in `detail`: a double click gives 1 and then 2, and the 2 only sets the flag again. A separate
  // click gives 1 and goes through, as does a key press, which gives 0.
  const [confirming, setConfirming] = useState(false);
  const reason = why.trim();
  // Counts as unsaved as soon as the note holds more than spaces, since the text exists nowhere
  // but in this component until it is declared.
  useUnsavedPart(reason !== '', { storedApart: 'a note on two faces that were not recorded' });
  const declare = useAction(() => onDeclare({ anchor, face, reason }));

  function write(text: string): void {
    setWhy(text);
    // Typing withdraws the confirmation, so that a yes given to the earlier wording does not carry
    // over to the new one.
    setConfirming(false);
  }

  // Shown only before the confirming step. While the note is blank it tells why the button is
  // disabled.
  const hint = reason
    ? `Record that “${anchor}” and “${face}” are one person wearing two faces`
    : 'Say what this other face is first — the record is the point';
  return (
    <fieldset className="min-w-0 space-y-4 border-y border-border py-5">
      <legend className="float-left w-full font-semibold text-text-strong">
        Or: these are two faces of one person
      </legend>
      <Stack>
        <Note>
          Some characters are one person wearing two presentations at once — the countess who is also the highwayman,
          the clerk who is also the masked avenger. Their records are SUPPOSED to disagree: the disguise has its own
          build, its own walk, its own age. Recording that keeps both descriptions and stops the tool ever merging them.
        </Note>
        <Note>
          This is rare, and it is for a case you already know from the story. Across every manuscript measured so far,
          not one disagreement between two records has turned out to be a person in disguise — they were the same
          character written twice. If you are unsure, choose a value above instead; this can always be recorded later
          from the Personas tab.
        </Note>
      </Stack>
      <div>
        <Note tone="plain">Read what the manuscript actually says about each of them:</Note>
        {[anchor, face].map((name) => (
          <Fold key={name} title={`“${name}”`}>
            <FactProvenancePanel
              subjectKind="character"
              subjectRef={name}
              onUseQuote={(quote) => setWhy((text) => joinNote(text, quote))}
            />
          </Fold>
        ))}
      </div>
      <Field
        label={`What is “${face}” to “${anchor}”? (required)`}
        lines={3}
        placeholder="A disguise he wears to move through the city unrecognised…"
        value={why}
        onChange={write}
        disabled={declare.busy}
      />
      <Failure sentence={declare.failure} />
      <Stack>
        {/* One button for both steps, so that the focus stays; the second half of a double click is no answer. */}
        <Toolbar>
          <Button
            tone={confirming ? 'accent' : 'plain'}
            hint={confirming ? undefined : hint}
            disabled={!reason}
            busy={declare.busy && 'Recording…'}
            onClick={({ detail: clicks }) => (confirming && clicks < 2 ? void declare.run() : setConfirming(true))}
          >
            {confirming ? `Yes — “${anchor}” and “${face}” are one person` : 'Record them as two faces of one person…'}
          </Button>
          {confirming && (
            <Button tone="quiet" disabled={declare.busy} onClick={() => setConfirming(false)}>
              Not yet
            </Button>
          )}
        </Toolbar>
        {confirming && <Note>Both records stay exactly as they are. Undo it from the Identity screen.</Note>}
      </Stack>
    </fieldset>
  );
}
