import { groupBy } from '../../../../../shared/common/groupBy';
import { totalsBy } from '../../../../../shared/common/totalsBy';
import type { FrameMovement } from '../../../../../shared/types/map/frameMovement';
import type { MapFrame } from '../../../../../shared/types/map/map';
import { listFrames } from '../../../../db/queries/map/mapFrames';
import { assembleFrameMovement } from '../../../../services/map/movement/frameMovement';
import { printLines, startClock, when } from '../../../kit/realSeries';
import { countMovers, hasPoint, stopsOf, stopsOnUnplaceable } from '../localMaps';

/** What each local map leaves out: places that it can't place, and warnings. */

const PLACES_SHOWN = 5;

function kindOfWarning(warning: string): string {
  if (/scale/i.test(warning) && /0|degenerate/i.test(warning)) return 'degenerate anchor';
  if (/tree|cross/i.test(warning)) return 'different frame tree';
  return warning.replace(/["'`][^"'`]*["'`]/g, '…').slice(0, 60);
}

/** Over the scenes: how many movers were last seen at a stop that the map can't draw. */
function offStagePerScene(movements: FrameMovement['movements']) {
  const changeAt = new Map<number, number>();
  for (const { waypoints } of movements) {
    let wasOff = 0;
    for (const stop of waypoints.toSorted((one, other) => one.seqIndex - other.seqIndex)) {
      const isOff = Number(!hasPoint(stop));
      changeAt.set(stop.seqIndex, (changeAt.get(stop.seqIndex) ?? 0) + isOff - wasOff);
      wasOff = isOff;
    }
  }
  const counts: number[] = [];
  for (const [, change] of [...changeAt].sort(([one], [other]) => one - other)) {
    counts.push((counts.at(-1) ?? 0) + change);
  }
  counts.sort((one, other) => one - other);
  const median = counts[Math.floor(counts.length / 2)] ?? 0;
  return { min: counts[0] ?? 0, median, max: counts.at(-1) ?? 0, scenes: counts.length };
}

function measureFrame(series: string, { id, name, frameKind }: MapFrame) {
  const sinceStart = startClock();
  const movement = assembleFrameMovement(id);
  const assembleMs = sinceStart();

  const sinceAssembled = startClock();
  const { unplaceableInFrame, warnings } = movement.audit;
  const lost = stopsOnUnplaceable(movement);
  const stopsAt = groupBy(lost, ({ placeName }) => placeName);
  const perPlace = unplaceableInFrame
    .map(({ placeName, reason }) => {
      const stops = stopsAt.get(placeName) ?? [];
      return { placeName, reason, movers: countMovers(stops), stops: stops.length };
    })
    .sort((one, other) => other.stops - one.stops);
  const joined = {
    moversOnUnplaceable: countMovers(lost),
    stopsOnUnplaceable: lost.length,
    scenesOnUnplaceable: new Set(lost.map(({ seqIndex }) => seqIndex)).size,
    nullCoordStops: stopsOf(movement).filter((stop) => !hasPoint(stop)).length,
    movers: movement.movements.length,
    offStageUnresolved: offStagePerScene(movement.movements),
  };
  const joinMs = sinceAssembled();

  return {
    series,
    frame: id,
    frameName: name,
    frameKind,
    unplaceablePlaces: unplaceableInFrame.length,
    warnings: warnings.length,
    shownCount: unplaceableInFrame.length + warnings.length,
    warningKinds: totalsBy(warnings, kindOfWarning),
    ...joined,
    assembleMs,
    joinMs,
    perPlace,
  };
}

type FrameRow = ReturnType<typeof measureFrame>;

function linesOf({ perPlace, offStageUnresolved: off, ...row }: FrameRow): string[] {
  const kinds = row.warnings > 0 ? ` ${JSON.stringify(row.warningKinds)}` : '';
  const figures = [
    `  ${row.frameName} (${row.frameKind})`,
    `"${row.shownCount} not placeable" = ${row.unplaceablePlaces} places + ${row.warnings} warnings${kinds}`,
    `movers ${row.movers}`,
    `on those places: ${row.moversOnUnplaceable} movers, ${row.stopsOnUnplaceable} stops, ${row.scenesOnUnplaceable} scenes`,
    `null-coord stops ${row.nullCoordStops}`,
    `off-stage (unresolved) per scene min ${off.min} / median ${off.median} / max ${off.max} over ${off.scenes}`,
    `assemble ${row.assembleMs} ms · join ${row.joinMs} ms`,
  ];
  return [
    figures.join(' · '),
    ...perPlace
      .slice(0, PLACES_SHOWN)
      .map(
        ({ placeName, movers, stops, reason }) => `      ${placeName} · ${movers} movers · ${stops} stops · ${reason}`,
      ),
    ...when(perPlace.length > PLACES_SHOWN, `      … ${perPlace.length - PLACES_SHOWN} more places`),
  ];
}

/** Of the series in force. */
export function measureUnplaceable(slug: string): FrameRow[] {
  const rows = listFrames().map((frame) => measureFrame(slug, frame));
  printLines([`\n── ${slug} · ${rows.length} frame(s)`, ...rows.flatMap(linesOf)]);
  return rows;
}
