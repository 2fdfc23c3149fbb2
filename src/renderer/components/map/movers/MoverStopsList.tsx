/*
 * Describes the selected mover's stops at one scene and offers the actions for each. `verbsFor`
 * decides which buttons a stop gets, and a click reports the verb with its stop to the parent.
 * Moving the mover is separate from the stops: it is armed here and completed by a click on the
 * map.
 */
import type { MoverMember } from '../../../../shared/map/movement/moverKeys';
import { type MoverStop, type StopVerb, verbsFor } from '../../../../shared/map/movement/moverStops';
import { Button } from '../../shared/buttons/Button';
import { Note } from '../../shared/status/Note';

/**
 * The record type demands a label for each verb, so a verb added to `StopVerb` does not compile
 * until it has one here.
 */
const VERB_LABEL: Record<StopVerb, (name: string) => string> = {
  edit: () => 'Edit',
  retime: () => 'Change when',
  remove: (name) => `Remove ${name}`,
  confirm: () => 'Confirm',
  'place-elsewhere': (name) => `Place ${name} elsewhere…`,
  'place-here': (name) => `Place ${name} in this scene…`,
};

/**
 * Joins who made the stop with whether it shows. A provisional stop of the user's that is marked
 * drawn, on a map without the mover, reads "yours · provisional (dashed) · not drawn: its place
 * has no position on this map". `uncertain` is ignored for stops from the manuscript.
 */
function standingOf({ authored, uncertain, drawn }: MoverStop, isOnMap: boolean): string {
  const whose = authored ? `yours · ${uncertain ? 'provisional (dashed)' : 'confirmed'}` : 'from the manuscript';
  if (!isOnMap)
    return `${whose} · not drawn: ${drawn ? 'its place' : 'the last stop here'} has no position on this map`;
  return `${whose} · ${drawn ? 'drawn on the map' : 'not drawn: another stop here is'}`;
}

function headingOf(name: string, stops: number): string {
  if (stops === 0) return `${name} has no stop at this scene.`;
  return stops === 1 ? `${name}'s stop at this scene:` : `${name}'s ${stops} stops at this scene:`;
}

/** The selected mover's stops at the playhead, and what can be done with each. */
export function MoverStopsList({
  member: { entityRef: name },
  stops,
  isOnMap,
  busy,
  moveArmed,
  onVerb,
  onArmMove,
  onCancelMove,
  onPlaceSomeone,
}: {
  member: MoverMember;
  stops: readonly MoverStop[];
  isOnMap: boolean;
  busy: boolean;
  moveArmed: boolean;
  onVerb(verb: StopVerb, stop: MoverStop | null): void;
  onArmMove(): void;
  onCancelMove(): void;
  onPlaceSomeone(): void;
}) {
  // Null stands for having no stop at this scene; it selects the verbs and is also what `onVerb`
  // then receives.
  const buttonsOf = (stop: MoverStop | null) =>
    verbsFor(stop).map((verb) => (
      <Button key={verb} small disabled={busy} onClick={() => onVerb(verb, stop)}>
        {VERB_LABEL[verb](name)}
      </Button>
    ));
  // The buttons for null appear only when the list is empty. Cancelling an armed move stays
  // possible during a write, while the other buttons are disabled.
  return (
    <div className="space-y-2">
      <Note>{headingOf(name, stops.length)}</Note>
      {stops.map((stop) => (
        <div key={stop.eventId} className="space-y-1 border-l-2 border-border pl-3">
          <p className="font-serif wrap-anywhere">
            <strong className="text-text-strong">{stop.placeName}</strong> — {stop.title}
          </p>
          <Note>{standingOf(stop, isOnMap)}</Note>
          <div className="flex flex-wrap gap-1.5">{buttonsOf(stop)}</div>
        </div>
      ))}
      <div className="flex flex-wrap gap-1.5">
        {stops.length === 0 && buttonsOf(null)}
        {moveArmed ? (
          <Button small tone="accent" hint={undefined} onClick={onCancelMove}>
            {`Click a place on the map for ${name}… (cancel)`}
          </Button>
        ) : (
          <Button small hint={`Or drag ${name} onto a place`} disabled={busy} onClick={onArmMove}>
            {`Move ${name}…`}
          </Button>
        )}
        <Button small tone="quiet" disabled={busy} onClick={onPlaceSomeone}>
          + Place a character in this scene
        </Button>
      </div>
    </div>
  );
}
