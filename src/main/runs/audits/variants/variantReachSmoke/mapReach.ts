/*
 * Seeds places, scenes and one local map, then checks how a variant without a position borrows
 * that of its sibling and what the audits make of it. The movement is checked first, while the
 * links from the seed stand. The audits then run with links, without them, and with the place
 * links restored, which are left in place at the end.
 */
import { assignPlaceToFrame, setTerrainFeatures, upsertFrame } from '../../../../db/queries/map/mapFrames';
import { upsertLocationProfile } from '../../../../db/queries/records/locationProfiles';
import { assembleFrameContinuityAudit, assembleSpatialAudit } from '../../../../services/audits/movementAudits';
import { assembleTemporalAudit } from '../../../../services/audits/temporalAudit';
import { assembleMovement } from '../../../../services/map/movement/movementGraph';
import type { Expectations } from '../../../kit/expectations';
import { countOf } from '../../../kit/verdicts';
import { at, plantPlace, plantScene, who } from '../../../map/movementFixtures';
import { DOCKS, linkChains, TOWERS, unlinkAll, VAULTS } from './links';

const FRAME = 'f-region';
const OTHER_VAULT = 'The Vault (1973 NYC)';

const STOPS: [seqIndex: number, character: string, location: string][] = [
  [1, 'Alice', 'The Vault'],
  [1, 'Alice', OTHER_VAULT],
  [2, 'Bob', 'Home'],
  [2, 'Bob', 'FarShore'],
  [3, 'Cara', 'The Docks (1973 NYC)'],
  [5, 'Dane', 'Fort'],
  [5, 'Dane', 'Tower (alt)'],
];

const linkPlaces = (): void => linkChains('location', VAULTS, DOCKS, TOWERS);

function seed(): void {
  plantPlace('The Vault', [51.5, -0.12]);
  plantPlace('Home', [10, 10]);
  plantPlace('FarShore', [-40, 150]);
  plantPlace('The Docks', [20, 20]);
  plantPlace('The Docks (1973 NYC)', [25, 25]);
  // These two get no coordinates here, only a position on the local map further down, so Dane is a
  // case for the frame audit and not for the spatial one.
  for (const name of ['Fort', 'Tower']) plantPlace(name, [], 'settlement', 'manual');
  // The vaults aren't in this list because checkGraphReach, which runs earlier, has already given
  // them profiles.
  for (const name of [...DOCKS, ...TOWERS]) upsertLocationProfile({ name });
  linkPlaces();
  for (const [place, [seqIndex, character, location]] of STOPS.entries()) {
    // Here `place` is the position in STOPS, so the ids run from mv1 to mv7; mv2 is Alice at the
    // vault's variant and mv5 is Cara at the docks' variant.
    plantScene(seqIndex, [who(character), at(location)], { id: `mv${place + 1}` });
  }
  upsertFrame({ id: FRAME, name: 'Rivenland', frameKind: 'region', rootLat: 0, rootLon: 0 });
  const coordinates = [
    [0, 0],
    [300, 400],
  ];
  setTerrainFeatures(FRAME, [{ featureKind: 'coastline', geometryType: 'LineString', coordinates }]);
  assignPlaceToFrame('Fort', FRAME, 0, 0);
  // Tower (alt) gets no position of its own, so Dane's second stop has to borrow this one.
  assignPlaceToFrame('Tower', FRAME, 3000, 4000);
}

function checkBorrowing({ equal }: Expectations): void {
  const { movements, audit } = assembleMovement();
  function stopAt(eventId: string) {
    const stop = movements.flatMap(({ waypoints }) => waypoints).find((waypoint) => waypoint.eventId === eventId);
    return stop && [stop.placeName, stop.lat, stop.lon, stop.positionInheritedFrom];
  }
  equal("10. a variant without a place stands at its sibling's, under its own name", stopAt('mv2'), [
    OTHER_VAULT,
    51.5,
    -0.12,
    'The Vault',
  ]);
  // Just two places lack a position, the variants of the vault and of the tower. Each pair reads
  // sibling first and borrower second, which is the order of VAULTS and TOWERS.
  equal(
    '10d. every borrowing is reported, also one from a local map',
    audit.inheritedPositions.map(({ inheritedFrom, placeName }) => [inheritedFrom, placeName]).sort(),
    [VAULTS, TOWERS],
  );
  // Seven is the number of places planted by the seed; a borrowed position that was stored would
  // raise it.
  equal('10e. and none is written', countOf('map_places'), 7);
  equal('11. a variant with a place of its own borrows nothing', stopAt('mv5'), ['The Docks (1973 NYC)', 25, 25, null]);
}

function checkAudits({ ok, equal }: Expectations): void {
  // A function, because it is called again once the links are gone. A finding without a tag gives
  // undefined, which is what 12d expects.
  const overlaps = () => assembleTemporalAudit().findings.map(({ id, crossVariant }) => [id, crossVariant?.cause]);
  const linked = overlaps();
  equal(
    '12. the temporal audit compares names, and tags the overlap of a place and its variant',
    linked.find(([id]) => id === 'presence-overlap|Alice|mv1')?.[1],
    'variant-locations',
  );
  // Alice drops out because the borrowed position puts both her stops at the same point. Bob
  // stays, with Home and FarShore far apart at the same moment.
  equal(
    '12b. the spatial audit sees one place there, and still finds who is in two',
    assembleSpatialAudit().findings.map(({ entityRef, kind, crossVariant }) => [entityRef, kind, crossVariant]),
    [['Bob', 'instantaneous-bilocation', null]],
  );
  unlinkAll();
  equal(
    '12d. without the links the overlaps are the same, and none is tagged',
    overlaps(),
    linked.map(([id]) => [id, undefined]),
  );

  // Without the link to Tower, Tower (alt) would have no position on the local map to judge Dane
  // by. The roll-up check relies on these links later, too.
  linkPlaces();
  const dane = assembleFrameContinuityAudit(FRAME).findings.find(({ entityRef }) => entityRef === 'Dane');
  equal(
    '13. what a local map judges from a borrowed position is approximate',
    [dane?.kind, dane?.confidence],
    ['instantaneous-bilocation', 'approximate'],
  );
  // Accepts the two words in either order, also across line breaks. A missing finding fails the
  // check instead of throwing.
  ok('13b. and says whose it is', /borrow.*Tower|Tower.*borrow/s.test(dane?.detail ?? ''), dane?.detail);
}

export function checkMapReach(expect: Expectations): void {
  seed();
  checkBorrowing(expect);
  checkAudits(expect);
}
