import { inGroupsOf } from '../../../../shared/common/inGroupsOf';
import { createSerialQueue } from '../../../../shared/common/serialQueue';
import { finishAtOnce, type Steps } from '../../../../shared/common/steps';
import type { TimelineDeriveSummary } from '../../../../shared/types/timeline/storyClock';
import { withUnsyncedCommits } from '../../../db/database';
import type { EventActor } from '../../../db/queries/timeline/eventHistory';
import {
  isSceneOutdated,
  listSceneProfilesWithPlacement,
  listScenesOffTimeline,
  setSceneOffTimeline,
} from '../../../db/queries/timeline/sceneProfiles';
import {
  deleteEvent,
  listEvents,
  readParticipantsAhead,
  withEventActor,
  writeDerivedEvents,
} from '../../../db/queries/timeline/storyEvents';
import { takingShipsAlong } from '../../map/movement/vesselMovement';
import { finishInSlices, forEachInSlices } from '../../tasks/inSlices';
import { type DerivationPlan, planDerivation } from './plan';
import { renumberTimeline } from './renumber';
import { readEventSources } from './sources';

/**
 * Rebuilds the events that come from the bible: scenes, payoffs and the escalations of arcs. Their dates, reveal chapters
 * and props stay. Of the author's own events only the position changes, so that they stay beside their scenes.
 */

const DERIVE_ACTOR: EventActor = { who: 'tool', method: 'derived', act: 'derive' };
const EVENTS_PER_STEP = 150;
const MOST_ROUNDS = 3;

interface Derivation extends DerivationPlan {
  /** The scenes that a text tells again since the author deleted their events. */
  toldAgain: string[];
}

/** Each step is a transaction. */
function writesOf(plan: Derivation): (() => void)[] {
  const { toWrite, toPrune, toldAgain } = plan;
  let oldNumbers: ReadonlyMap<string, number>;
  const renumber = (): void => {
    oldNumbers = renumberTimeline(plan);
  };
  return [
    ...toldAgain.map((name) => () => setSceneOffTimeline(name, false)),
    ...(toWrite.length === 0 ? [] : [renumber]),
    ...inGroupsOf(toWrite, EVENTS_PER_STEP).map((events) => () => writeDerivedEvents(events, oldNumbers)),
    ...inGroupsOf(toPrune, EVENTS_PER_STEP).map((ids) => () => takingShipsAlong(() => ids.forEach(deleteEvent))),
  ];
}

function* planInSteps(): Steps<Derivation> {
  const offTimeline = listScenesOffTimeline();
  const outdated = new Set(offTimeline.filter(isSceneOutdated));
  const profiles = listSceneProfilesWithPlacement().filter(({ name }) => !outdated.has(name));
  yield;
  const sources = yield* readEventSources(profiles);
  yield;
  readParticipantsAhead();
  yield;
  const storedEvents = listEvents();
  yield;
  return { ...planDerivation(sources, storedEvents), toldAgain: offTimeline.filter((name) => !outdated.has(name)) };
}

function deriveTimelineRows(): TimelineDeriveSummary {
  const plan = finishAtOnce(planInSteps());
  for (const write of writesOf(plan)) write();
  return plan.summary;
}

export const deriveTimeline = (): TimelineDeriveSummary => withEventActor(DERIVE_ACTOR, deriveTimelineRows);

/** A name changed or marked between two slices would be written back as it was, so the sources are read once more. */
async function deriveUntilSettled(roundsLeft: number): Promise<TimelineDeriveSummary> {
  const plan = await finishInSlices(planInSteps());
  const writes = writesOf(plan);
  await withUnsyncedCommits(() => forEachInSlices(writes, (write) => write()));
  if (writes.length === 0 || roundsLeft === 1) return plan.summary;
  const summary = await deriveUntilSettled(roundsLeft - 1);
  return { ...summary, eventsPruned: plan.summary.eventsPruned + summary.eventsPruned };
}

const inTurn = createSerialQueue();

/** The same while the window is open: its requests are answered meanwhile. */
export const deriveTimelineInSlices = (): Promise<TimelineDeriveSummary> =>
  inTurn(() => withEventActor(DERIVE_ACTOR, () => deriveUntilSettled(MOST_ROUNDS)));
