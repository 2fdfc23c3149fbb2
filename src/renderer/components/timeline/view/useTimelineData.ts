import { useEffect, useEffectEvent, useState } from 'react';
import { unwrapIpcMessage } from '../../../../shared/ai/runOutcome';
import { keyOf } from '../../../../shared/audits/gather';
import type { EventAnnotation } from '../../../../shared/types/audits/gather';
import type { EventOverride } from '../../../../shared/types/timeline/timeline';
import { useProductionStore } from '../../../stores/productionStore';

/** What a write of an event can change. */
async function readStory() {
  const { timeline, variants } = taleweft;
  const [{ events, tracks }, variantAudit, variantGroups, rollUp] = await Promise.all([
    timeline.assemble(),
    timeline.variantAudit(),
    timeline.variantGroups(),
    variants.rollUp(),
  ]);
  /** The chapters that were set since the events were read. */
  const reveal: Record<string, number | null> = {};
  return { events, tracks, reveal, variantAudit, variantGroups, rollUp };
}

async function readAll() {
  const { timeline, gather } = taleweft;
  const [story, layout, catalog, attachments, participantOptions] = await Promise.all([
    readStory(),
    timeline.getLayout(),
    gather.catalog(),
    gather.attachments(),
    timeline.participantOptions(),
  ]);
  return { ...story, layout, catalog, attachments, participantOptions };
}

export type TimelineData = Awaited<ReturnType<typeof readAll>>;
export type TimelineStore = ReturnType<typeof useTimelineData>;

const isSamePin = (a: EventAnnotation, b: EventAnnotation): boolean => a.eventId === b.eventId && keyOf(a) === keyOf(b);

/** All that the timeline page shows, and the writes of one value, which show before they are stored. */
export function useTimelineData() {
  const [data, setData] = useState<TimelineData | null>(null);
  const [failure, setFailure] = useState<string | null>(null);
  const [revealsStored, setRevealsStored] = useState(0);
  const [dragsStored, setDragsStored] = useState(0);

  const fail = (problem: unknown): void => setFailure(unwrapIpcMessage(problem));
  const change = (changes: (last: TimelineData) => Partial<TimelineData>): void =>
    setData((last) => last && { ...last, ...changes(last) });

  async function reloadAll(): Promise<TimelineData> {
    const newData = await readAll();
    setData(newData);
    return newData;
  }
  function load(): void {
    setFailure(null);
    reloadAll().catch(fail);
  }
  // The events name the chapters of their reveals by number.
  const revision = useProductionStore(({ sectionsRevision }) => sectionsRevision);
  const loadAnew = useEffectEvent(load);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of the chapters only reads once more
  useEffect(() => loadAnew(), [revision]);

  function commitLayout(overrides: EventOverride[]): void {
    const positions = Object.fromEntries(overrides.map(({ eventId, seqIndex }) => [eventId, seqIndex]));
    change(({ layout }) => ({ layout: { ...layout, ...positions } }));
    taleweft.timeline.saveLayout(overrides).then(() => setDragsStored((count) => count + 1), fail);
  }

  /** A new reality of a scene stands where that scene was dragged to. */
  function placeBeside(sourceId: string, eventId: string): void {
    const seqIndex = data?.layout[sourceId];
    if (seqIndex !== undefined) commitLayout([{ eventId, seqIndex }]);
  }

  async function reloadAfterWrite(eventId: string | null): Promise<void> {
    const story = await readStory();
    change(() => story);
    // A dragged mark would otherwise stay where it was dropped, whatever position is typed for it.
    const [eventBefore, event] = [data, story].map((read) => read?.events.find(({ id }) => id === eventId));
    if (eventBefore && event && eventBefore.seqIndex !== event.seqIndex && data?.layout[event.id] !== undefined) {
      commitLayout([{ eventId: event.id, seqIndex: event.seqIndex }]);
    }
  }

  function setReveal(eventId: string, chapter: number | null): void {
    change(({ reveal }) => ({ reveal: { ...reveal, [eventId]: chapter } }));
    taleweft.timeline.setReveal(eventId, chapter).then(() => setRevealsStored((count) => count + 1), fail);
  }

  function attach(pin: EventAnnotation): void {
    change(({ attachments }) => ({ attachments: [...attachments.filter((other) => !isSamePin(other, pin)), pin] }));
    taleweft.gather.attach(pin).catch(fail);
  }

  function detach(pin: EventAnnotation): void {
    change(({ attachments }) => ({ attachments: attachments.filter((other) => !isSamePin(other, pin)) }));
    taleweft.gather.detach(pin).catch(fail);
  }

  return {
    data,
    failure,
    setFailure,
    revealsStored,
    dragsStored,
    load,
    reloadAll,
    reloadAfterWrite,
    commitLayout,
    placeBeside,
    setReveal,
    attach,
    detach,
  };
}
