import { AUDIT_ANCHOR_KINDS, buildStoryClock } from '../../timeline/glideParameter';
import { sharedMoments } from '../../timeline/moments';
import type {
  Auditor,
  FrameAuditResult,
  LegBasisCounts,
  ReadinessVerdict,
  SpatialAuditResult,
  SpatialFindingKind,
  StructuralFindingKind,
  TemporalFindingKind,
} from '../../types/audits/audit';
import type { MapFrame, MapPlace } from '../../types/map/map';
import { clockEventsOf, type StoryEvent } from '../../types/timeline/timeline';
import { countNotJudged, whyNoneJudged } from '../legJudgement';

/** Whether the series holds what each check needs. */

type Check =
  | `structural:${StructuralFindingKind}`
  // A rate that contradicts the dates is listed, but no check stands for it.
  | `temporal:${Exclude<TemporalFindingKind, 'rate-contradiction'>}`
  | `${'spatial' | 'frame'}:${SpatialFindingKind}`;

export const CHECK_LABELS: Record<Check, string> = {
  'structural:orphan': 'Introduced but never linked',
  'structural:dangling-edge': 'Relationship to someone not in the bible',
  'structural:unpaid-setup': "Setup with no payoff (Chekhov's gun unfired)",
  'temporal:ordering-conflict': 'Stated dates disagree with the story order',
  'temporal:presence-overlap': 'A character in two places at one story moment',
  'temporal:reveal-before-setup': 'Revealed to the reader before its setup',
  'spatial:impossible-travel': 'Travels too far across the globe, too fast',
  'spatial:instantaneous-bilocation': 'In two mapped places at once',
  'frame:impossible-travel': 'Crosses a local map too fast',
  'frame:instantaneous-bilocation': 'In two places at once on a local map',
};

export interface MeasuredSeries {
  events: readonly StoryEvent[];
  places: readonly Pick<MapPlace, 'name' | 'lat' | 'lon'>[];
  frames: readonly Pick<MapFrame, 'id' | 'name'>[];
}

type Need = Required<Pick<ReadinessVerdict, 'blockedReason' | 'measured'>>;

const countDatedEvents = ({ events }: MeasuredSeries): number =>
  buildStoryClock(clockEventsOf(events), AUDIT_ANCHOR_KINDS).points.length;

const countRevealChapters = ({ events }: MeasuredSeries): number =>
  events.filter(({ revealChapter }) => revealChapter !== null).length;

function countPositionedLocationRefs({ events, places }: MeasuredSeries): { placed: number; references: number } {
  const onGlobe = new Set(
    places.flatMap(({ name, lat, lon }) => (lat === null || lon === null ? [] : name.toLowerCase())),
  );
  const settings = events.flatMap(({ participants }) =>
    participants.filter(({ entityKind }) => entityKind === 'location'),
  );
  const names = [...new Set(settings.map(({ entityRef }) => entityRef))];
  return { placed: names.filter((name) => onGlobe.has(name.toLowerCase())).length, references: names.length };
}

const countFrames = ({ frames }: MeasuredSeries): number => frames.length;

function needsOfTime(series: MeasuredSeries): Partial<Record<Check, Need>> {
  const of = series.events.length;
  const [dated, revealed] = [countDatedEvents(series), countRevealChapters(series)];
  return {
    'temporal:ordering-conflict': {
      measured: { have: dated, need: 2, of, unit: 'events carrying an absolute date' },
      blockedReason: `No stated dates to compare. This check flags a scene whose written date runs backwards against the story order, so it needs at least two events carrying an absolute date — ${dated} of ${of} do.`,
    },
    'temporal:presence-overlap': {
      measured: {
        have: sharedMoments(series.events).length,
        need: 1,
        of,
        unit: 'story moments shared by two or more scenes',
      },
      blockedReason: `No two scenes share a moment. Every one of the ${of} scenes holds its own story position, and no two of them state the same date with the same time of day, so there is no moment for a character to be caught in twice.`,
    },
    'temporal:reveal-before-setup': {
      measured: { have: revealed, need: 2, of, unit: 'scenes carrying a reveal chapter' },
      blockedReason: `Nothing records when the reader learns a thing. This check compares the chapter a scene is revealed in against the chapter its subject was introduced in, and ${revealed} of ${of} scenes carry a reveal chapter.`,
    },
  };
}

/** The audits of movement, which may have found nothing that they can judge. */
interface MovementSources {
  spatial: Pick<SpatialAuditResult, 'legBasis'>;
  frames: readonly Pick<FrameAuditResult, 'legBasis'>[];
}

function needOfGlobe(series: MeasuredSeries, legBasis: LegBasisCounts): Need {
  const blockedReason = whyNoneJudged(legBasis);
  if (blockedReason) {
    const of = countNotJudged(legBasis);
    return { measured: { have: 0, need: 1, of, unit: 'moves that can be judged' }, blockedReason };
  }
  const { placed, references } = countPositionedLocationRefs(series);
  return {
    measured: { have: placed, need: 2, of: references, unit: 'location references placed on the globe' },
    blockedReason: `No scene's location is a placed point on the globe. Distance can only be measured between places that sit somewhere, and ${placed} of ${references} location references in this bible resolve to one — scenes record their setting as a phrase ("the porch, then the kitchen"), which names no single place to put on a map.`,
  };
}

function needOfFrames(series: MeasuredSeries, audited: readonly LegBasisCounts[]): Need {
  const frames = countFrames(series);
  const have = whyNoneJudged(...audited) ? 0 : audited.length;
  return {
    measured: { have, need: 1, of: frames, unit: 'local maps available to audit' },
    blockedReason:
      frames === 0
        ? 'This series has no local maps. The local-map audit measures movement inside one drawn region, and there is no region to measure in.'
        : `None of this series' ${frames} local maps could be audited.`,
  };
}

function needsOfMaps(series: MeasuredSeries, { spatial, frames }: MovementSources): Partial<Record<Check, Need>> {
  const onMaps = frames.map(({ legBasis }) => legBasis);
  // Who is in two places at once is known without a time.
  const atOnce = (counts: LegBasisCounts): LegBasisCounts => ({ ...counts, unknownTime: 0 });
  return {
    'spatial:impossible-travel': needOfGlobe(series, spatial.legBasis),
    'spatial:instantaneous-bilocation': needOfGlobe(series, atOnce(spatial.legBasis)),
    'frame:impossible-travel': needOfFrames(series, onMaps),
    'frame:instantaneous-bilocation': needOfFrames(series, onMaps.map(atOnce)),
  };
}

/** The structural checks need nothing, and always run. */
export function buildReadiness(
  sources: MovementSources,
  findingsPerCheck: Readonly<Record<string, number>>,
  series: MeasuredSeries,
): ReadinessVerdict[] {
  const needs = { ...needsOfTime(series), ...needsOfMaps(series, sources) };
  return Object.entries(CHECK_LABELS).map(([check, label]) => {
    const need = needs[check as Check];
    const verdict = { auditor: check.split(':')[0] as Auditor, check, label, findings: findingsPerCheck[check] ?? 0 };
    return need && need.measured.have < need.measured.need
      ? { ...verdict, readiness: 'blocked', ...need }
      : { ...verdict, readiness: 'ran' };
  });
}
