import { useState } from 'react';
import { unwrapIpcMessage } from '../../../../shared/ai/runOutcome';
import { type FindingEnd, findingEndTitle } from '../../../../shared/audits/findingEnds';
import { moverMember, moverParticipant } from '../../../../shared/map/movement/moverKeys';
import {
  dropIntent,
  type MoverStop,
  removeMover,
  type StopVerb,
  stopsAt,
  swapLocation,
} from '../../../../shared/map/movement/moverStops';
import { charactersToMint, type EventDraft } from '../../../../shared/timeline/eventForm';
import type { AuthoredEventInput, EventPatch } from '../../../../shared/types/timeline/eventAuthoring';
import type { StoryEvent } from '../../../../shared/types/timeline/timeline';
import type { ParticipantOptions } from '../../../../shared/types/timeline/timelineModel';
import { mayLeave } from '../../../stores/typing';
import type { WriteJob } from '../../timeline/events/useWriteRunner';
import type { Choreography } from '../playback/useChoreography';
import { useMoverChoice } from './useMoverChoice';
import { useMoverWrites } from './useMoverWrites';

const EVENT_GONE = 'That event is no longer there. The map has been re-read.';
const NO_OPTIONS: ParticipantOptions = { character: [], location: [], item: [] };

/** What the editor's slot on the Timeline tab holds. */
type Slot =
  | { mode: 'create'; draft: EventDraft | null; afterSave?: string | null }
  | { mode: 'edit'; draft: EventDraft | null; event: StoryEvent }
  | { mode: 'choose'; key: string; placeNames: readonly string[] };

interface MoverEditorInput {
  c: Choreography;
  nameOfPlace(placeId: string): string | null | undefined;
  /** Reads the movement, its audit and the timeline again. */
  reread(): Promise<unknown>;
  openTimelineTab(): void;
  /** The key of the mover that the next click on a place moves. */
  moveArmed: string | null;
  setMoveArmed(moverKey: string | null): void;
  /** Is told the `afterSave` sentence of a prepared draft. */
  onSaved?(sentence: string): void;
}

/** A stop can be confirmed or left beside its open form: the save doesn't take that back unless the form changed it. */
const withoutUntouched = ({ uncertain, participants, ...edit }: EventPatch, opened: StoryEvent | null): EventPatch => ({
  ...edit,
  ...(uncertain !== opened?.uncertain && { uncertain }),
  ...(JSON.stringify(participants) !== JSON.stringify(opened?.participants) && { participants }),
});

/** Selects a mover and edits its stops, which are events of the timeline. */
export function useMoverEditor(input: MoverEditorInput) {
  const { c, nameOfPlace, reread, openTimelineTab, moveArmed, setMoveArmed, onSaved } = input;
  const choice = useMoverChoice(c);
  const { selectedMover, setSelectedMover } = choice;
  const [slot, setSlot] = useState<Slot | null>(null);
  const [participantOptions, setParticipantOptions] = useState(NO_OPTIONS);
  const { jobs, runMoverWrite, undo, busy, failure, setFailure } = useMoverWrites(reread);

  const edited = slot?.mode === 'edit' ? slot.event : null;
  const stopsFor = (key: string, seqIndex: number) => stopsAt(c.waypointsOf(key), c.events, seqIndex, nameOfPlace);

  async function readEvent(eventId: string): Promise<StoryEvent> {
    const event = await taleweft.timeline.getEvent(eventId);
    if (event) return event;
    await reread();
    throw new Error(EVENT_GONE);
  }

  /** Playing stops, since a new stop belongs to the scene on the map. Answers why nothing opened, if it failed. */
  async function open(moverKey: string | null, prepare: () => Slot | Promise<Slot>): Promise<string | null> {
    c.playhead.pause();
    if (!(await mayLeave())) return null;
    setSelectedMover(moverKey);
    setFailure(null);
    openTimelineTab();
    try {
      const options = taleweft.timeline.participantOptions().catch(() => participantOptions);
      const prepared = await prepare();
      setParticipantOptions(await options);
      setSlot(prepared);
      return null;
    } catch (problem) {
      const sentence = unwrapIpcMessage(problem);
      setFailure(sentence);
      return sentence;
    }
  }

  const openEvent = (key: string, eventId: string) =>
    open(key, async () => ({ mode: 'edit', event: await readEvent(eventId), draft: null }));

  const openDraftFor = (key: string, draft: EventDraft, afterSave?: string | null) =>
    open(key, () => ({ mode: 'create', draft, afterSave }));

  const openNewStop = (key: string) => openDraftFor(key, { participants: [moverParticipant(key)] });

  async function takeOut(key: string, eventId: string): Promise<string | null> {
    const { participants, emptied } = removeMover((await readEvent(eventId)).participants, moverMember(key));
    return (emptied ? jobs.handleDelete(eventId) : jobs.handleUpdate(eventId, { participants }))();
  }

  function handleStopVerb(verb: StopVerb, stop: MoverStop | null): void {
    if (!selectedMover) return;
    if (!stop || verb === 'place-elsewhere') void openNewStop(selectedMover);
    else if (verb === 'remove') void runMoverWrite(() => takeOut(selectedMover, stop.eventId));
    else if (verb === 'confirm') void runMoverWrite(jobs.handleUpdate(stop.eventId, { uncertain: false }));
    else void openEvent(selectedMover, stop.eventId);
  }

  /** Opens one end of a finding. Answers a sentence when it can't. */
  async function openStopFor(key: string, end: FindingEnd): Promise<string | null> {
    if (end.action === 'missing') return findingEndTitle(end, moverMember(key).entityRef);
    return end.action === 'edit' && end.authored ? openEvent(key, end.eventId) : openNewStop(key);
  }

  function proceedMoverDrop(key: string, placeName: string): void {
    const drawnStop = stopsFor(key, c.playhead.getState().seqIndex).find((stop) => stop.drawn);
    const intent = dropIntent(drawnStop, placeName);
    if (intent.kind === 'create') {
      const mover = moverParticipant(key);
      void openDraftFor(key, {
        title: `${mover.entityRef} at ${placeName}`,
        participants: swapLocation([mover], placeName),
      });
      return;
    }
    void open(key, async () => {
      const event = await readEvent(intent.eventId);
      return { mode: 'edit', event, draft: { participants: swapLocation(event.participants, placeName) } };
    });
  }

  function handleMoverDrop(key: string, placeNames: readonly string[]): void {
    setMoveArmed(null);
    if (placeNames.length > 1) void open(key, () => ({ mode: 'choose', key, placeNames }));
    else if (placeNames[0] !== undefined) proceedMoverDrop(key, placeNames[0]);
  }

  /** Only this closes the form: another write beside it leaves what is typed there. */
  function saveForm({ participants }: EventPatch, write: WriteJob): Promise<boolean> {
    const unknown = charactersToMint(participants ?? [], participantOptions.character, edited);
    return runMoverWrite(
      async () => {
        if (unknown.length > 0) await taleweft.timeline.mintCharacters(unknown);
        return write();
      },
      () => {
        setSlot((held) => (held === slot ? null : held));
        if (slot?.mode === 'create' && slot.afterSave) onSaved?.(slot.afterSave);
      },
    );
  }

  return {
    ...choice,
    c,
    nameOfPlace,
    slot,
    editorOpen: slot !== null,
    closeEditor: () => setSlot(null),
    participantOptions,
    moverWriting: busy,
    moverError: failure,
    undoText: jobs.undoText,
    handleUndo: undo,
    moveArmed,
    handleArmMoverMove: () => setMoveArmed(selectedMover),
    cancelMove: () => setMoveArmed(null),
    stopsFor,
    handleStopVerb,
    openStopFor,
    openDraftFor,
    handleMoverDrop,
    proceedMoverDrop,
    placeSomeone: () => void open(selectedMover, () => ({ mode: 'create', draft: null })),
    saveMoverCreate: (created: AuthoredEventInput) => saveForm(created, jobs.handleCreate(created)),
    saveMoverUpdate: (eventId: string, patch: EventPatch) =>
      saveForm(patch, jobs.handleUpdate(eventId, withoutUntouched(patch, edited))),
    /** For another map: nothing is selected, armed or open. */
    reset(): void {
      setSelectedMover(null);
      choice.closeStack();
      setMoveArmed(null);
      setSlot(null);
      setFailure(null);
    },
  };
}

export type MoverEditor = ReturnType<typeof useMoverEditor>;
