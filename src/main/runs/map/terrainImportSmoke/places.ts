/*
 * Checks how an import treats names: which places it creates, links, keeps or prunes, how ids
 * survive, and when an alignment is followed. Places planted here, or moved by hand, stand for the
 * author's own, while the others belong to the import and may be pruned. Within a check the steps
 * build on one another, so an expectation depends on the imports before it. A marker's point
 * follows from its position in the list of names.
 */
import { assignPlaceToFrame, setFrameAnchor, setPlaceFramePosition } from '../../../db/queries/map/mapFrames';
import { listPlaceNames, setPlacePosition, setRelations, updatePlaceMetadata } from '../../../db/queries/map/mapPlaces';
import { type PlaceNameAligner, StubPlaceNameAligner } from '../../../services/lanes/placeNameAligner';
import { proposeImportAlignments } from '../../../services/map/terrain/importAlignments';
import { seedFrameMembershipFromContainment } from '../../../services/map/terrain/terrainImport';
import { plantFrame, plantPlace } from '../movementFixtures';
import { failureOf, importNames, placeCalled, placesOn, type Same } from './fixtures';

export async function checkAuthorsPlaces(same: Same): Promise<void> {
  plantFrame('Vale', 'region');
  plantFrame('Moor', 'region');
  plantFrame('Ship', 'vessel');
  for (const name of ['Mill', 'Inn', 'Cabin']) plantPlace(name);
  assignPlaceToFrame('Cabin', 'Ship');
  // Mill and Inn are linked, Ford, Weir and Tor are created, and Cabin is refused because it is on
  // the Ship frame, hence 3 and 2.
  const first = await importNames('Vale', ['Mill', 'Inn', 'Ford', 'Weir', 'Tor', 'Cabin']);
  same('her places are linked, and one aboard a ship is not counted', first.slice(0, 4), [3, 2, 0, 0]);
  same(
    'the author is told why',
    String(first[4]).startsWith('"Cabin" was not put on this map. That place is aboard Ship.'),
    true,
  );

  // Puts Tor on a second map, so that pruning it from Vale must not delete the place.
  await importNames('Moor', ['Tor']);
  // Moved by hand, Ford and Weir are kept from here on, though the import created them.
  for (const id of ['Inn', 'import:place:ford', 'import:place:weir']) setPlaceFramePosition(id, 7, 7, 'Vale');
  // Ford and Inn are preserved at 7,7; Tor, imported and not moved on Vale, is the one pruned.
  same(
    'a new version keeps what she moved, and prunes its own',
    await importNames('Vale', ['Ford', 'Inn']),
    [0, 0, 2, 1],
  );
  same('what it lacks stays where she linked or put it', placesOn('Vale'), [
    ...['Ford 7,7', 'Inn 7,7'],
    ...['Mill 1,1', 'Weir 7,7'],
  ]);
  same('another map keeps its place', placesOn('Moor'), ['Tor 1,1']);
  same('only what stands nowhere is deleted', listPlaceNames(), ['Cabin', 'Ford', 'Inn', 'Mill', 'Tor', 'Weir']);
}

export async function checkIds(same: Same): Promise<void> {
  plantFrame('Vale', 'region');
  const names = ['Москва', '東京', 'Été', 'Ütö'];
  await importNames('Vale', names);
  const ids = names.map((name) => placeCalled(name)?.id);
  same('names in any script are places of their own', new Set(ids).size, 4);
  // Leaves out the first name and reverses the rest, so that name is pruned and its id expected
  // undefined.
  await importNames('Vale', names.slice(1).reverse());
  same(
    'and keep their ids in another order',
    names.map((name) => placeCalled(name)?.id),
    ids.with(0, undefined),
  );

  // Prunes the three names above, which is why the list later holds a single place.
  await importNames('Vale', ['Old Town']);
  setPlacePosition('import:place:old-town', 5, 6);
  await importNames('Vale', ['old-town']);
  same(
    'another spelling is the same place, where it was on the globe',
    [listPlaceNames(), placeCalled('old-town')?.lat],
    [['old-town'], 5],
  );
  // The id still spells the old name, so the next import must find Citadel by name and give `Old
  // Town` a place of its own.
  updatePlaceMetadata('import:place:old-town', 'Citadel', 'landmark', '');
  await importNames('Vale', ['Old Town', 'Citadel']);
  same(
    'a renamed place is found by its name',
    [placesOn('Vale'), placeCalled('Citadel')?.lat],
    [['Citadel 2,2', 'Old Town 1,1'], 5],
  );
}

const aligned = (importName: string, bibleName: string) => ({ importName, bibleName });

export async function checkAlignments(same: Same): Promise<void> {
  plantFrame('Vale', 'region');
  const keep = aligned('Keep', 'The Keep');
  // Hands over the given answers and then throws. With none it also proves that the aligner was
  // not called, since a call would fail the check.
  const failing = (...before: (typeof keep)[]): PlaceNameAligner => ({
    async align(_imported, _known, onAnswers) {
      onAnswers?.(before);
      throw new Error('No credit.');
    },
  });
  await importNames('Vale', ['Ford']);
  same('without places of her own nothing is asked', await proposeImportAlignments(['Keep'], failing()), []);
  plantPlace('The Keep');
  same('nor when every name is known', await proposeImportAlignments(['The Keep'], failing()), []);
  const scripted = new StubPlaceNameAligner([keep, aligned('Fjord', 'Ford')]);
  same('only her own places are proposed', await proposeImportAlignments(['Keep', 'Fjord'], scripted), [keep]);
  same('a failed call is a failure', await failureOf(() => proposeImportAlignments(['Keep'], failing())), 'No credit.');
  same('what was paid for before it is kept', await proposeImportAlignments(['Keep'], failing(keep)), {
    proposals: [keep],
    warning: 'The model answered only in part, so some names were not looked at. No credit.',
  });

  // Keep links to The Keep and its second answer is ignored; Fjord and Tor fall back to their own
  // names and are created. Ford is missing from the import and pruned, which gives 2, 1, 0, 1.
  const chosen = [keep, aligned('Keep', 'Ford'), aligned('Fjord', 'Ford'), aligned('Tor', 'Hill')];
  same('an alignment links, and a wrong one warns', await importNames('Vale', ['Keep', 'Fjord', 'Tor'], chosen), [
    ...[2, 1, 0, 1],
    'duplicate alignment for "Keep" — first decision wins',
    'alignment for "Fjord" names an import-owned place ("Ford") — ignored, falling back to exact match',
    'alignment for "Tor" names no bible place ("Hill") — ignored, falling back to exact match',
  ]);
  same('her place stands where the imported one did', placesOn('Vale'), ['Fjord 2,2', 'The Keep 1,1', 'Tor 3,3']);

  const both = [keep, aligned('Kepe', 'The Keep')];
  const isTaken = (name: string) =>
    `"${name}" became a place of its own, since another imported name stands for "The Keep"`;
  same('of two names for one place the second becomes its own', await importNames('Vale', ['Keep', 'Kepe'], both), [
    ...[1, 1, 0, 2],
    isTaken('Kepe'),
  ]);
  same('so neither vanishes', placesOn('Vale'), ['Kepe 2,2', 'The Keep 1,1']);
  // The Keep is claimed by its exact name, so Keep is created in spite of its alignment, and Kepe
  // is pruned.
  same('the very name comes before an alignment', await importNames('Vale', ['Keep', 'The Keep'], [keep]), [
    ...[1, 1, 0, 1],
    isTaken('Keep'),
  ]);
}

export async function checkSeeding(same: Same): Promise<void> {
  plantFrame('Vale', 'region');
  plantFrame('Moor', 'region');
  plantPlace('Inn', [24, 12]);
  for (const name of ['Town', 'Tor', 'Mill']) plantPlace(name);
  assignPlaceToFrame('Tor', 'Moor');
  setRelations('Mill', [{ toRef: 'Vale', relationKind: 'near' }]);
  // Inn lies in Vale by way of Town. Tor is already on Moor and Mill is merely near, so neither
  // joins.
  for (const [name, toRef] of Object.entries({ Inn: 'Town', Town: 'Vale', Tor: 'Vale' })) {
    setRelations(name, [{ toRef, relationKind: 'within' }]);
  }
  setFrameAnchor('Vale', 10, 20, 0, 0, 20, 10);
  const failure = await failureOf(() => seedFrameMembershipFromContainment('Vale'));
  same('an anchor without a scale seeds nothing', [failure?.includes('anchorScale 0'), placesOn('Vale')], [true, []]);
  setFrameAnchor('Vale', 10, 20, 2, 0, 20, 10);
  same('what lies within joins, at any depth', seedFrameMembershipFromContainment('Vale'), {
    assigned: 2,
    positioned: 1,
    unpositioned: 1,
  });
  // Inn at latitude 24, longitude 12 becomes (12 - 10) / 2 = 1 and (24 - 20) / 2 = 2.
  same('at its point of the globe, if it has one', placesOn('Vale'), ['Inn 1,2', 'Town null,null']);

  plantFrame('Faerie', 'region');
  // Has a globe position, but Faerie is given no anchor here, so its point on that map has to stay
  // null.
  plantPlace('Lisbon', [39, -9]);
  setRelations('Lisbon', [{ toRef: 'Faerie', relationKind: 'within' }]);
  seedFrameMembershipFromContainment('Faerie');
  same('a world that lies nowhere on the globe takes no point from it', placesOn('Faerie'), ['Lisbon null,null']);
}
