import { countLeading } from '../../../common/binarySearch';
import { groupBy } from '../../../common/groupBy';
import { crossReadingFor, type Glide, glideBetween, rateReadingPhrase } from '../../../timeline/glideParameter';
import type { CarrierRoster, MovementWaypoint, MoverKind } from '../../../types/map/movement';
import type { GlideBasis, GlideStop, ReadingClass, StoryClock } from '../../../types/timeline/storyClock';
import type { CrossReading, VoyageSpan } from '../../../types/timeline/voyage';
import { routeOf } from '../asideStops';
import { type CarrierGlyph, glyphsAt, memberKey, rosterSceneAt } from '../carrierRoster';
import { movementScenes, scenePosAt } from './sweep';

/** Who is where at one position of the story, on whichever map. */

export interface MoverOnLeg {
  entityKind: MoverKind;
  entityRef: string;
  /** How much of the way to its next stop lies behind it; 0 at rest. */
  t: number;
  /** Neither at rest. */
  basis: GlideBasis | undefined;
  note: string | undefined;
  readingClass: ReadingClass | null;
  legFromSeq: number;
  legToSeq: number;
}

type RouteStop = GlideStop & Pick<MovementWaypoint, 'aside'>;

interface Path<Stop> {
  entityKind: MoverKind;
  entityRef: string;
  waypoints: readonly Stop[];
}

export interface Stage<Mover = MoverOnLeg, Glyph = unknown> {
  movers: Mover[];
  /** The movers that no glyph holds. */
  dots: Mover[];
  carrierGlyphs: Glyph[];
  /** How many are still to appear, or stand where this map can't show them. */
  offStage: number;
  glideNote: string | null;
  ratePhrase: string | null;
  crossReading: CrossReading | null;
}

/** All in which one map's movers differ from another's. */
export interface Staging<Stop, Mover, Glyph> {
  movements: readonly Path<Stop>[];
  carriers: CarrierRoster | undefined;
  canShow(stop: Stop): boolean;
  /** `next` is null at rest. */
  drawMover(leg: MoverOnLeg, last: Stop, next: Stop | null): Mover;
  /** A glyph holds those of its members whose last stop is on its spot. */
  spotOfMover(mover: Mover): string;
  spotOfGlyph(glyph: CarrierGlyph): string | null;
  drawGlyph(glyph: CarrierGlyph, movers: readonly Mover[]): Glyph;
}

const stopsReached = (waypoints: readonly GlideStop[], seqIndex: number): number =>
  countLeading(waypoints.length, (at) => (waypoints[at] as GlideStop).seqIndex <= seqIndex);

export const lastStopAt = <Stop extends GlideStop>(waypoints: readonly Stop[], seqIndex: number): Stop | undefined =>
  waypoints[stopsReached(waypoints, seqIndex) - 1];

/** Where a mover is from one position up to another: it rests at `last`, or glides on to `next`. */
interface Leg<Stop> {
  since: number;
  until: number;
  last: Stop | null;
  next: Stop | null;
  glide: Glide | null;
}

/** Playing asks for every mover in every frame, so each keeps its leg for as long as the position lies on it. */
function followMovers<Stop extends RouteStop, Mover>(
  { movements, canShow, drawMover }: Pick<Staging<Stop, Mover, unknown>, 'movements' | 'canShow' | 'drawMover'>,
  clock: StoryClock,
): (seqIndex: number) => Mover[] {
  const legs = new Map<Path<Stop>, Leg<Stop>>();
  const routes = new Map(movements.map((path) => [path, routeOf(path.waypoints)]));

  function legAt(path: Path<Stop>, seqIndex: number): Leg<Stop> {
    const lastLeg = legs.get(path);
    if (lastLeg && lastLeg.since <= seqIndex && seqIndex < lastLeg.until) return lastLeg;
    const route = routes.get(path) ?? [];
    const reached = stopsReached(route, seqIndex);
    const [stopBefore, stopAfter] = [route[reached - 1], route[reached]];
    const last = stopBefore && canShow(stopBefore) ? stopBefore : null;
    const next = stopAfter && canShow(stopAfter) ? stopAfter : null;
    const glide = last && next && glideBetween(clock, last, next);
    const leg = { since: stopBefore?.seqIndex ?? -Infinity, until: stopAfter?.seqIndex ?? Infinity, last, next, glide };
    legs.set(path, leg);
    return leg;
  }

  return (seqIndex) => {
    const movers: Mover[] = [];
    for (const path of movements) {
      const { last, next, glide } = legAt(path, seqIndex);
      if (!last) continue;
      const onLeg = {
        entityKind: path.entityKind,
        entityRef: path.entityRef,
        t: glide?.tAt(seqIndex) ?? 0,
        basis: glide?.basis,
        note: glide?.note,
        readingClass: glide?.readingClass ?? null,
        legFromSeq: last.seqIndex,
        legToSeq: (next ?? last).seqIndex,
      };
      movers.push(drawMover(onLeg, last, next));
    }
    return movers;
  };
}

function paceOf(movers: readonly MoverOnLeg[], voyageSpans: readonly VoyageSpan[]) {
  const notes = [...new Set(movers.map(({ note }) => note))].filter((note) => note !== undefined);
  const legs = movers.map(({ legFromSeq: s0, legToSeq: s1, readingClass }) => ({ s0, s1, readingClass }));
  return {
    glideNote: notes.length > 1 ? `${notes.length} readings in play — ${notes[0]}` : (notes[0] ?? null),
    ratePhrase: rateReadingPhrase(movers.map(({ readingClass }) => readingClass)),
    crossReading: crossReadingFor(voyageSpans, legs),
  };
}

/** Playing asks for the same position from several places, and for the same carrier scene over many frames. */
function rememberLast<Answer>(compute: (seqIndex: number) => Answer): (seqIndex: number) => Answer {
  let last: { seqIndex: number; answer: Answer } | undefined;
  return (seqIndex) => {
    if (last?.seqIndex !== seqIndex) last = { seqIndex, answer: compute(seqIndex) };
    return last.answer;
  };
}

export interface StageReader<Mover = MoverOnLeg, Glyph = unknown> {
  /** The same record for as long as the same position is asked for. */
  stageAt(seqIndex: number): Stage<Mover, Glyph>;
  carriersAt(seqIndex: number): { scene: number | null; glyphs: CarrierGlyph[] };
}

export function createStageReader<Stop extends RouteStop, Mover extends MoverOnLeg, Glyph>(
  staging: Staging<Stop, Mover, Glyph>,
  clock: StoryClock,
  voyageSpans: readonly VoyageSpan[],
): StageReader<Mover, Glyph> {
  const { carriers, movements, spotOfGlyph, spotOfMover, drawGlyph } = staging;
  const moversAt = followMovers(staging, clock);
  const scenes = carriers ? [...new Set([...movementScenes(movements), ...carriers.scenes])].sort((a, b) => a - b) : [];
  const carriersOfScene = rememberLast((seqIndex) => {
    const scene = carriers ? rosterSceneAt(carriers, seqIndex) : null;
    return { scene, glyphs: carriers && scene !== null ? glyphsAt(carriers, scene, seqIndex) : [] };
  });
  const carriersAt = (seqIndex: number) => carriersOfScene(scenes[scenePosAt(scenes, seqIndex) - 1] ?? seqIndex);

  function stageAt(seqIndex: number): Stage<Mover, Glyph> {
    const movers = moversAt(seqIndex);
    const { glyphs } = carriersAt(seqIndex);
    const bySpot = groupBy(glyphs, spotOfGlyph);
    const glyphHolding = (mover: Mover) =>
      bySpot
        .get(spotOfMover(mover))
        ?.find(({ memberKeys }) => memberKeys.has(memberKey(mover.entityKind, mover.entityRef)));
    const moversByGlyph = glyphs.length > 0 ? groupBy(movers, glyphHolding) : null;
    return {
      movers,
      dots: moversByGlyph ? (moversByGlyph.get(undefined) ?? []) : movers,
      carrierGlyphs: glyphs.map((glyph) => drawGlyph(glyph, moversByGlyph?.get(glyph) ?? [])),
      offStage: movements.length - movers.length,
      ...paceOf(movers, voyageSpans),
    };
  }

  return { stageAt: rememberLast(stageAt), carriersAt };
}
