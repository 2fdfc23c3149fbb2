/*
 * Draws one scene setting: its words, how many scenes use them, and either the controls that
 * connect it or the place it is connected to. The author's choices are not kept here; each goes
 * out through `onChange` as a partial `RowState` and comes back as `state`, while writes go out
 * through the callbacks of `LinkActions`. `linkedTo` picks the branch: null shows `LinkControls`,
 * and only in edit mode, while a name shows the connected line and `ConnectedNote`. The source
 * passage can be read in both branches, whether or not editing is on.
 */
import { useMemo } from 'react';
import { counted } from '../../../../../shared/common/counted';
import type { PlaceKind } from '../../../../../shared/types/map/map';
import type { LocationLinkCandidate, SceneContext } from '../../../../../shared/types/map/places';
import { useAction } from '../../../../hooks/useAction';
import { Button } from '../../../shared/buttons/Button';
import { SearchChoice } from '../../../shared/fields/SearchChoice';
import { Stack } from '../../../shared/layout/Stack';
import { Note } from '../../../shared/status/Note';
import { Inset } from '../Inset';
import { PLACE_NOUN } from '../PlaceChoice';
import { ConnectedNote, type FrameNoteProps } from './ConnectedNote';
import { CreatePlaceForm } from './CreatePlaceForm';

/** What the author has done in one row. The panel keeps it, since a row exists only while it is in view. */
export interface RowState {
  /**
   * Undefined until the author picks a place; the row then goes by its first suggestion.
   */
  chosen?: string;
  creating?: boolean;
  /**
   * Kept once it is read, so the passage is still open when the row scrolls back into view.
   */
  context?: SceneContext;
  /**
   * Undefined until a first count has come in, and again after a count that failed.
   */
  rowCost?: number;
}

/** What is the same for all rows. */
export interface LinkActions extends FrameNoteProps {
  editing: boolean;
  busy: boolean;
  /** The refusal or failure of the last write. */
  error: string | null;
  onLink(ref: string, placeName: string): void;
  onUnlink(ref: string, placeName: string): void;
  onDismiss(ref: string): void;
  /**
   * `alsoLinkRefs` holds the other ticked settings and leaves out `ref` itself.
   */
  onCreatePlace(ref: string, name: string, placeKind: PlaceKind, alsoLinkRefs: string[], frameId: string | null): void;
  onReadContext(ref: string): Promise<SceneContext>;
}

interface RowProps extends LinkActions {
  row: LocationLinkCandidate;
  /** The tray has sent the author here. */
  focused: boolean;
  batchMode: boolean;
  /** A place that is made here takes these settings too. */
  ticked: ReadonlySet<string>;
  state: RowState;
  /**
   * Takes a partial state, which the panel merges over the one it holds: a key left out keeps its
   * value, and a key given as undefined is reset.
   */
  onChange(change: RowState): void;
}

/** They stand in every row, and would outshine the settings themselves. */
const QUIET_LINK = 'font-normal! text-muted! hover:text-text-strong!';
const SUGGESTION_WORDS = { exact: 'exact', contains: 'named in the text' };

export function LinkRow(props: RowProps) {
  const { row, editing, busy, state, onChange, onUnlink } = props;
  const { ref, eventCount, candidates, linkedTo } = row;
  const suggestions = candidates.length > 0 ? ` · ${counted(candidates.length, 'suggestion')}` : '';

  // The row's state outlives the connection. With `creating` still set, the creation form would
  // spring open as soon as the row is unconnected again, so the flag is cleared before the write
  // is asked for.
  function unlink(placeName: string): void {
    onChange({ creating: false });
    onUnlink(ref, placeName);
  }

  return (
    <Stack>
      <div>
        <p className="font-serif wrap-anywhere text-text-strong">{ref}</p>
        <Note>{counted(eventCount, 'scene') + suggestions}</Note>
      </div>
      {linkedTo === null ? (
        editing && <LinkControls {...props} />
      ) : (
        <>
          <div className="flex items-center justify-between gap-2">
            <p className="min-w-0 font-serif wrap-anywhere text-success-text">{`→ ${linkedTo}`}</p>
            {editing && (
              <Button small disabled={busy} onClick={() => unlink(linkedTo)}>
                Unlink
              </Button>
            )}
          </div>
          <ConnectedNote {...props} rowCost={state.rowCost} />
        </>
      )}
      <SourcePassage {...props} />
    </Stack>
  );
}

/**
 * The controls of an unconnected row: choose a place and link it, dismiss the setting, or make a
 * new place from it. In batch mode the offer to create a place is hidden, but a form that is
 * already open stays.
 */
function LinkControls(props: RowProps) {
  const { row, places, frames, busy, error, batchMode, state, onChange, onLink, onDismiss, onCreatePlace } = props;
  const { ref, candidates } = row;
  // The author's pick wins, then the first suggestion, then the empty string, which keeps Link
  // disabled. With the suggestions Rome and Ostia and no pick yet, Link sends Rome.
  const chosen = state.chosen ?? candidates[0]?.name ?? '';
  // This row may be ticked itself, and its own ref already goes out as the first argument of
  // `onCreatePlace`. With a, b and c ticked, the form in row b passes on a and c.
  const othersTicked = () => [...props.ticked].filter((other) => other !== ref);
  // A suggested place is listed under its suggestion only, so the two groups never offer the same
  // name. With Rome suggested and the places Rome and Ostia, "All places" holds just Ostia.
  const options = useMemo(
    () => [
      ...candidates.map(({ name, reason }) => ({
        value: name,
        label: `${name}  (${SUGGESTION_WORDS[reason]})`,
        group: 'Suggested',
      })),
      ...places
        .filter((place) => !candidates.some(({ name }) => name === place.name))
        .map(({ name }) => ({ value: name, label: name, group: 'All places' })),
    ],
    [candidates, places],
  );
  return (
    <>
      <SearchChoice
        wide
        hideLabel
        label={`Place for “${ref}”`}
        placeholder="Choose a place…"
        noun={PLACE_NOUN}
        value={chosen}
        options={options}
        onChange={(name) => onChange({ chosen: name })}
      />
      <div className="flex flex-wrap gap-2">
        <Button small tone="accent" disabled={busy || chosen === ''} onClick={() => onLink(ref, chosen)}>
          Link
        </Button>
        <Button
          small
          tone="quiet"
          disabled={busy}
          hint="Not a place you need to track. The scene keeps its setting, nothing is deleted, and you can bring it back from “Not relevant” below."
          onClick={() => onDismiss(ref)}
        >
          Not relevant
        </Button>
      </div>
      {/* The form goes when the row is connected, and not before: a refused name can be corrected where it stands. */}
      {state.creating && (
        <CreatePlaceForm
          {...{ busy, frames, error }}
          onCreate={(name, kind, frameId) => onCreatePlace(ref, name, kind, othersTicked(), frameId)}
        />
      )}
      {!batchMode && !state.creating && (
        <Note>
          <Button tone="link" className={QUIET_LINK} onClick={() => onChange({ creating: true })}>
            None of these — create the place these words describe
          </Button>
        </Note>
      )}
    </>
  );
}

function SourcePassage({ row, state: { context }, onChange, onReadContext }: RowProps) {
  // The passage goes to the panel's state and not to this component, which is gone once the row
  // scrolls out of view. `onChange` runs only after the read has succeeded, so a failed read
  // leaves an earlier passage in the state.
  const reading = useAction(async () => onChange({ context: await onReadContext(row.ref) }));
  // A failed read comes before whatever the context says, and an unresolved context gives its own
  // reason. While there is a problem the passage is not drawn, even if an earlier read left one in
  // the state.
  const problem = reading.failure ?? (context?.resolved === false ? context.unresolvedReason : null);
  return (
    <>
      <Note>
        <Button tone="link" className={QUIET_LINK} busy={reading.busy && 'Reading…'} onClick={() => void reading.run()}>
          Read the passage this scene came from
        </Button>
      </Note>
      {problem !== null && (
        <Note role="status" tone="warning">
          {problem}
        </Note>
      )}
      {problem === null && context && (
        <Inset>
          <p className="text-xs tracking-wide text-muted uppercase">
            {[context.documentTitle, context.sceneName].filter(Boolean).join(' · ')}
          </p>
          <p className="max-h-56 overflow-y-auto font-serif text-base whitespace-pre-line">{context.passage}</p>
        </Inset>
      )}
    </>
  );
}
