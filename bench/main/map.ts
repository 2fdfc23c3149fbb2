import { getRawDatabase } from '../../src/main/db/database';
import { listRelations } from '../../src/main/db/queries/map/mapPlaces';
import { type RelationHint, StubRelationExtractor } from '../../src/main/services/lanes/mapRelationExtractor';
import { deriveMap } from '../../src/main/services/map/places/deriveMap';
import { listLocationLinkCandidates } from '../../src/main/services/map/places/locationLinks';
import {
  assembleMap,
  assemblePlaceDuplicates,
  assemblePlaceLeverage,
} from '../../src/main/services/map/places/mapGraph';
import { explainPositions, refreshPlaceSources } from '../../src/main/services/map/places/placeSourcesStore';
import { deriveTimeline } from '../../src/main/services/timeline/deriveTimeline';
import { show, within } from '../kit/figures';
import { withLongWorld } from '../kit/longWorld';
import { medianMs, showLongWork } from '../kit/timing';

/** Deriving the map of a long series from a model that answers at once, and reading it. */
export const measure = (): Promise<void> =>
  withLongWorld(async () => {
    deriveTimeline();
    const hints = listRelations() as RelationHint[];
    const whole = 'what differs on the map is written in one transaction';
    const derive = (answer: RelationHint[]) => () => deriveMap(new StubRelationExtractor(answer));
    getRawDatabase().exec("DELETE FROM place_relations; DELETE FROM map_places WHERE position_source = 'derived'");
    await showLongWork(within(2000, 'deriving the map at first'), derive(hints), whole);
    await showLongWork('… again, with the same answer', derive(hints));
    await showLongWork('… with a tenth of it changed', derive(hints.filter((_, at) => at % 10 !== 0)));
    await showLongWork(
      '… with all of it changed',
      derive(hints.map((hint) => ({ ...hint, relationKind: 'near' }))),
      whole,
    );
    await showLongWork('the first account of positions', refreshPlaceSources);
    show('… when nothing changed', await medianMs(5, refreshPlaceSources));
    show(within(300, 'explaining positions'), await medianMs(5, explainPositions));
    show('assembling the map', await medianMs(5, assembleMap));
    show('leverage', await medianMs(5, assemblePlaceLeverage));
    show('duplicate places', await medianMs(5, assemblePlaceDuplicates));
    show('link candidates', await medianMs(5, listLocationLinkCandidates));
  });
