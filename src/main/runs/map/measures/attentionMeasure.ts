import { join } from 'node:path';
import { inNameOrder } from '../../../../shared/common/collator';
import { placesNeedingAttention } from '../../../../shared/map/movement/frameMovement/attention';
import { listFrames } from '../../../db/queries/map/mapFrames';
import { listPlaces } from '../../../db/queries/map/mapPlaces';
import { listEventsWithChapter } from '../../../db/queries/timeline/storyEvents';
import { placeManyOnFrame } from '../../../services/map/frames/placeOnFrame';
import { assembleFrameMovement } from '../../../services/map/movement/frameMovement';
import { joinPlaceToFrame } from '../../../services/map/movement/vesselMovement';
import { containLocationRef, linkLocationRef } from '../../../services/map/places/locationLinks';
import {
  findLiveSeries,
  makeReportFolder,
  printLines,
  requireLiveSeries,
  startClock,
  tally,
  traceOf,
  watchFingerprints,
  withCopyAt,
  withWorkFolder,
  writeJson,
} from '../../kit/realSeries';
import { countMovers, hasPoint, MAP_TARGETS, moverKey, stopsOf, stopsOnUnplaceable } from './localMaps';

/** What the list of places that need attention shows on the author's maps, and which writer takes a place off it. */

const PLAN = '90-01';
const TRIED_FRAME = 'France';
const NO_CHAPTER = '(No chapter)';

interface Trial {
  frameId: string;
  rows: { placeId: string; placeName: string; movers: number }[];
  target: { name: string; x: number; y: number };
}

interface Writer {
  label: string;
  write(row: Trial['rows'][number], trial: Trial): unknown;
  /** Its stops lead to another place afterwards. */
  findsStopsByName?: true;
}

const WRITERS: Writer[] = [
  {
    label: 'join (Place on this map)',
    write: ({ placeId }, { frameId, target }) => joinPlaceToFrame(placeId, frameId, target.x, target.y).ok,
  },
  {
    label: 'placeMany (Place N together)',
    write: ({ placeId, placeName }, { frameId, target }) =>
      placeManyOnFrame(frameId, [{ name: placeName, placeId, frameX: target.x, frameY: target.y }]).placed.length,
  },
  {
    label: 'link (same place as)',
    write: ({ placeName }, { target }) => linkLocationRef(placeName, target.name),
    findsStopsByName: true,
  },
  { label: 'contain (inside)', write: ({ placeName }, { target }) => containLocationRef(placeName, target.name) },
];

function measureFrames(series: string) {
  const [events, allPlaces] = [listEventsWithChapter(), listPlaces()];
  console.log(`\n── ${series} · ${events.length} events · ${allPlaces.length} map places`);
  const positionless = allPlaces.filter(({ lat, lon, frames }) => lat === null && lon === null && frames.length === 0);
  const sharedNames = tally(positionless.map(({ name }) => name)).filter(([, count]) => count > 1);

  return listFrames().map(({ id, name, frameKind }) => {
    const movement = assembleFrameMovement(id);
    const elapsedMs = startClock(1);
    const { places, warnings } = placesNeedingAttention(movement, events);
    const joinMs = elapsedMs();
    const row = {
      series,
      frame: name,
      frameKind,
      places: places.length,
      warnings: warnings.length,
      warningTexts: warnings,
      moversById: new Set(places.flatMap(({ movers }) => movers.map(moverKey))).size,
      moversByName: countMovers(stopsOnUnplaceable(movement)),
      movers: movement.movements.length,
      placesWithNoMovers: places.filter(({ movers }) => movers.length === 0).length,
      groups: tally(places.map(({ chapter }) => chapter?.title ?? NO_CHAPTER)),
      duplicateNamesAmongPositionless: sharedNames.length,
      joinMs,
    };
    const figures = [
      `  ${name} (${frameKind}) · places ${row.places} · warnings ${row.warnings}`,
      `movers on them: by id ${row.moversById} / by name ${row.moversByName} of ${row.movers}`,
      `no-mover rows ${row.placesWithNoMovers}`,
      `groups ${row.groups.length} (No chapter: ${new Map(row.groups).get(NO_CHAPTER) ?? 0})`,
      `dup names ${sharedNames.length} · join ${joinMs} ms`,
    ];
    printLines([figures.join(' · '), ...warnings.map((warning) => `      warning: ${warning}`)]);
    return row;
  });
}

/** The three busiest places that the map can't show, and a point beside one that it can. */
function chooseTrial(slug: string): Trial {
  const frameId = listFrames().find(({ name }) => name === TRIED_FRAME)?.id;
  if (frameId === undefined) throw new Error(`${slug} has no frame named ${TRIED_FRAME}`);
  const rows = placesNeedingAttention(assembleFrameMovement(frameId), listEventsWithChapter())
    .places.sort((one, other) => other.sceneCount - one.sceneCount || inNameOrder(one.placeName, other.placeName))
    .slice(0, 3)
    .map(({ placeId, placeName, movers }) => ({ placeId, placeName, movers: movers.length }));
  const [target] = listPlaces()
    .flatMap(({ name, frames }) =>
      frames.flatMap(({ frameId: on, frameX, frameY }) =>
        on === frameId && frameX !== null && frameY !== null ? [{ name, x: frameX + 1, y: frameY + 1 }] : [],
      ),
    )
    .sort((one, other) => inNameOrder(one.name, other.name));
  if (!target) throw new Error(`${slug} has no place with a position on ${TRIED_FRAME}`);
  return { frameId, rows, target };
}

const tryWriter = ({ label, write, findsStopsByName }: Writer, trial: Trial) =>
  trial.rows.map((row) => {
    const wrote = write(row, trial);
    const movement = assembleFrameMovement(trial.frameId);
    const stillListed = movement.audit.unplaceableInFrame.some(({ placeId }) => placeId === row.placeId);
    const stops = stopsOf(movement).filter(
      ({ placeId, placeName }) => placeId === row.placeId || (findsStopsByName && placeName === row.placeName),
    );
    const drawn = stops.filter(hasPoint).length;
    console.log(
      `  ${label} · "${row.placeName}" · wrote ${JSON.stringify(wrote)} · still listed ${stillListed} · stops drawn ${drawn}/${stops.length}`,
    );
    return { row: row.placeName, wrote, stillListed, stops: stops.length, drawn };
  });

async function tryWriters(slug: string, folder: string) {
  const seedPath = join(folder, `${slug}-seed.db`);
  const trial = await withCopyAt(requireLiveSeries(slug).dbPath, seedPath, () => chooseTrial(slug));
  const names = trial.rows.map(({ placeName }) => `"${placeName}"`).join(', ');
  console.log(`\n── ${slug} › ${TRIED_FRAME} · rows ${names} · link/contain target "${trial.target.name}"`);
  const results = [];
  for (const [index, writer] of WRITERS.entries()) {
    const copyPath = join(folder, `${slug}-${index}.db`);
    results.push({
      writer: writer.label,
      results: await withCopyAt(seedPath, copyPath, () => tryWriter(writer, trial)),
    });
  }
  return { ...trial, results };
}

export const runAttentionMeasure = (): Promise<0 | 1> =>
  withWorkFolder('attention-', async (folder) => {
    const reportFolder = makeReportFolder(PLAN);
    const report: { at: string; part1?: object[]; part2?: object } = { at: new Date().toISOString() };
    console.log(`PLACES NEEDING ATTENTION (${PLAN}) · ${report.at} · temp ${folder}`);
    const compareLive = await watchFingerprints(MAP_TARGETS.flatMap((slug) => findLiveSeries(slug) ?? []));
    let failures = 0;
    try {
      const rows = [];
      for (const slug of MAP_TARGETS) {
        const { dbPath } = requireLiveSeries(slug);
        rows.push(...(await withCopyAt(dbPath, join(folder, `${slug}.db`), () => measureFrames(slug))));
      }
      report.part1 = rows;
      report.part2 = await tryWriters(MAP_TARGETS[0], folder);
    } catch (failure) {
      console.log(`FAILED: ${traceOf(failure)}`);
      failures += 1;
    }

    for (const { name, before, after } of await compareLive()) {
      if (before !== after) failures += 1;
      console.log(
        before === after ? `live ${name} unchanged · ${after}` : `🔴 LIVE FILE CHANGED: ${name} ${before} → ${after}`,
      );
    }
    writeJson(join(reportFolder, 'census.json'), report);
    console.log(failures === 0 ? '\nOK' : `\n${failures} FAILURE(S)`);
    return failures === 0 ? 0 : 1;
  });
