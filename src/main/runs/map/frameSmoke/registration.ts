/*
 * Checks how a map finds its place on the globe from places the author has positioned, first for a
 * root frame, then for a child within it. One such place gives a translation, two a similarity,
 * three or more a least-squares fit; a preview forecasts this and applying it stores the anchor
 * and positions the other places. The expected numbers come from one known anchor, so a right
 * solve must return exactly that. The checks depend on their order, since the child frames are
 * solved through the anchor that the root registration leaves.
 */
import { solveSimilarityLeastSquares } from '../../../../shared/map/terrain/terrainRegistration';
import { createChildFrame, getFrame, upsertFrame } from '../../../db/queries/map/mapFrames';
import { setPlaceCanon, setPlacePosition } from '../../../db/queries/map/mapPlaces';
import {
  applyChildFrameAnchor,
  previewChildFrameAnchor,
  setChildFrameAnchorManual,
} from '../../../services/map/frames/childFrameAnchor';
import {
  applyFrameGlobeRegistration,
  previewFrameGlobeRegistration,
} from '../../../services/map/frames/frameGlobeRegistration';
import { assembleFrame } from '../../../services/map/frames/frameGraph';
import {
  anchorOf,
  fieldsOf,
  lonLatOf,
  namesOf,
  near,
  onGlobe,
  placeFields,
  plantOn,
  same,
  says,
  throws,
} from './fixtures';

/** Where the region truly lies: translation, scale, rotation. */
const TRUE_ANCHOR = [5, -3, 0.5, 90];

/**
 * Import is the point on the map, frame the matching longitude and latitude. Alpha: 10, 20 halves
 * to 5, 10, turns to -10, 5 and shifts by 5, -3 to -5, 2.
 */
const ALPHA = { name: 'Reg Alpha', importX: 10, importY: 20, frameX: -5, frameY: 2 };
const SETTLEMENTS = [
  ALPHA,
  { name: 'Reg Bravo', importX: 30, importY: 20, frameX: -5, frameY: 12 },
  { name: 'Reg Charlie', importX: 10, importY: 50, frameX: -20, frameY: 2 },
  { name: 'Reg Delta', importX: 20, importY: 30, frameX: -10, frameY: 7 },
];

export function checkSolver(): void {
  const { tx, ty, scale, rotationDeg, residuals } = solveSimilarityLeastSquares(SETTLEMENTS);
  near('the similarity of four exact pairs', [tx, ty, scale, rotationDeg], TRUE_ANCHOR);
  near(
    'each residual',
    residuals.map(({ dx, dy }) => Math.hypot(dx, dy)),
    [0, 0, 0, 0],
  );
  // Two pairs from the same source point have no distance between them, so neither scale nor
  // rotation can be found.
  throws(
    'one source point twice',
    () => solveSimilarityLeastSquares([ALPHA, { ...ALPHA, frameX: 9 }]),
    'RegistrationError',
  );
}

function plantRegion(): void {
  upsertFrame({ id: 'f-reg', name: 'Registerland', frameKind: 'region' });
  // The same nesting as in the other town, with Echo at 40, 60: it lands on -4, 5 in the region,
  // and thus takes part in the region's registration.
  const inRegion = { parentFrameId: 'f-reg', anchorTx: 2, anchorTy: 1, anchorScale: 0.1, anchorRotationDeg: 90 };
  upsertFrame({ id: 'f-reg-town', name: 'Regton', frameKind: 'town', ...inRegion });
  for (const { name, importX, importY } of SETTLEMENTS) plantOn('f-reg', name, 'settlement', [importX, importY]);
  plantOn('f-reg-town', 'Reg Echo', 'landmark', [40, 60]);
}

export function checkGlobeRegistration(): void {
  const preview = () => previewFrameGlobeRegistration('f-reg');
  const forecast = () => [
    preview().pairs.length,
    ...fieldsOf(preview(), 'kind', 'willPlace', 'willRefresh', 'lockedCount'),
  ];
  const apply = () => fieldsOf(applyFrameGlobeRegistration('f-reg'), 'placed', 'refreshed', 'lockedSkipped');
  const standingOf = (id: string) => placeFields(id, 'positionSource', 'uncertain');
  plantRegion();
  // Asked about the town, the preview answers for the root above it.
  const fromTown = fieldsOf(previewFrameGlobeRegistration('f-reg-town'), 'registrable', 'rootFrameId');
  same('without a placement the root is not registrable', fromTown, [false, 'f-reg']);
  throws('applying that', apply, 'is not registrable — no author-vouched');

  // Latitude comes first in this call, so this is Alpha's true point with longitude -5.
  setPlacePosition('Reg Alpha', 2, -5);
  same('one placement gives a translation', forecast(), [1, 'translation', 4, 0, 0]);
  same('a preview writes nothing', lonLatOf('Reg Bravo'), [null, null]);
  same('the other four are placed', apply(), [4, 0, 0]);
  // A translation keeps scale 1 and no rotation: -5 - 10 = -15 and 2 - 20 = -18. Bravo at 30, 20
  // therefore goes to 15, 2, which is provisional and not yet right.
  near('the translated anchor', anchorOf('f-reg'), [-15, -18, 1, 0]);
  near('Bravo', lonLatOf('Reg Bravo'), [15, 2]);
  for (const id of ['Reg Bravo', 'Reg Echo']) same(`${id} is provisional`, standingOf(id), ['registered', true]);

  setPlacePosition('Reg Bravo', 12, -5);
  // Bravo counts as evidence now that it is placed by hand. The other three have registered points
  // already, so they are refreshed and none is newly placed.
  same('two placements give a similarity', forecast(), [2, 'similarity', 0, 3, 0]);
  same('the other three are refreshed', apply(), [0, 3, 0]);
  near('the solved anchor', anchorOf('f-reg'), TRUE_ANCHOR);
  // Echo starts from -4, 5 in the region: halved -2, 2.5, turned -2.5, -2, shifted 2.5, -5.
  near('Charlie and Echo', ['Reg Charlie', 'Reg Echo'].flatMap(lonLatOf), [-20, 2, 2.5, -5]);
  same('a placement stays as it was', placeFields('Reg Alpha', 'lon', 'lat', 'positionSource'), [-5, 2, 'manual']);

  // Canon locks Charlie's registered point but does not make it evidence, as its source stays
  // registered.
  setPlaceCanon('Reg Charlie', true);
  same('canon is skipped', apply(), [0, 2, 1]);
  same('and stays canon', standingOf('Reg Charlie'), ['registered', false]);

  setPlacePosition('Reg Delta', 7, -10);
  // Alpha, Bravo and Delta are the pairs, Charlie is locked, and Echo alone is left to refresh.
  same('three give a least-squares fit', forecast(), [3, 'least-squares', 0, 1, 1]);
  same('a registered place is no evidence', namesOf(preview().pairs), ['Reg Alpha', 'Reg Bravo', 'Reg Delta']);
  near('its residual', [preview().maxResidualDeg], [0]);
  same('the lock holds', apply(), [0, 1, 1]);
  near('the anchor', anchorOf('f-reg'), TRUE_ANCHOR);
}

const makeTown = (id: string, name: string, parentFrameId: string, anchorTx: number, anchorTy: number) =>
  createChildFrame({ id, name, frameKind: 'town', parentFrameId, anchorTx, anchorTy });

export function checkChildFrames(): void {
  const keep = makeTown('f-reg-keep', 'Delta Keep', 'f-reg', 20, 30);
  // Scale 1 and rotation 0 are the defaults, as makeTown passes neither. The root point stays null
  // because a child lies on the globe through its parent.
  const fresh = fieldsOf(keep, 'anchorScale', 'anchorRotationDeg', 'rootLat', 'rootLon');
  same('a new child has only a translation', fresh, [1, 0, null, null]);
  same('children come by name', namesOf(assembleFrame('f-reg').children), ['Delta Keep', 'Regton']);
  const { parentChain, children } = assembleFrame(keep.id);
  same('the child hangs under the root', [namesOf(parentChain), children], [['Registerland', 'Delta Keep'], []]);
  // The keep's origin is Delta's point on the region, 20, 30, so it must land on Delta's longitude
  // and latitude.
  near('its origin on the globe', onGlobe(keep.id, [0, 0]), [-10, 7]);
  throws('a child without a parent', () => makeTown('f-lost', 'Lost', 'f-none', 0, 0), 'no parent frame');
}

export function checkChildAnchor(): void {
  // The hall is created at 12, 8, which happens to be its true shift; scale and rotation are what
  // the solve has to find.
  const { id } = makeTown('f-reg-hall', 'Zed Hall', 'f-reg', 12, 8);
  const preview = () => previewChildFrameAnchor(id);
  const forecast = () => [preview().pairs.length, ...fieldsOf(preview(), 'registrable', 'kind', 'unsolved')];
  plantOn(id, 'Hall Alpha', 'landmark', [20, 0]);
  plantOn(id, 'Hall Bravo', 'landmark', [0, 20]);
  plantOn(id, 'Hall Cara', 'landmark', [40, 40]);
  same('without a placement the hall is unsolved', forecast(), [0, false, null, true]);

  setPlacePosition('Hall Alpha', 3, -1.5);
  same('one placement gives a translation', forecast(), [1, true, 'translation', true]);
  same('a preview moves nothing', anchorOf(id), [12, 8, 1, 0]);
  same('applying it places the rest', fieldsOf(applyChildFrameAnchor(id), 'kind', 'placed'), ['translation', 2]);
  // Unlike for the root, Alpha's own 20, 0 is not subtracted: with no scale known, the hall's
  // anchor goes to the region point 12, 13 where Alpha lies.
  near('without a scale, the hall lies where that one is', anchorOf(id), [12, 13, 1, 0]);

  setPlacePosition('Hall Bravo', 0.5, 1);
  // The last value speaks of the stored anchor, not of the forecast; it turns false once the
  // similarity has been applied.
  same('two give a similarity', forecast(), [2, true, 'similarity', true]);
  near('its residual', [preview().maxResidualLocal], [0]);
  applyChildFrameAnchor(id);
  near('the solved anchor', anchorOf(id), [12, 8, 0.25, 90]);
  same('a child has no point of its own on the globe', fieldsOf(getFrame(id), 'rootLat', 'rootLon'), [null, null]);
  near('Alpha’s point on the globe', onGlobe(id, [20, 0]), [-1.5, 3]);
  // 40, 40 becomes 10, 10, turns to -10, 10 and shifts to 2, 18 on the region, which the region's
  // anchor takes to -4, -2.
  near('Cara, who follows', lonLatOf('Hall Cara'), [-4, -2]);
  near('the root’s anchor', anchorOf('f-reg'), TRUE_ANCHOR);

  // Exactly the point that Cara had been given, latitude first, so the third pair must neither
  // leave a residual nor move the anchor.
  setPlacePosition('Hall Cara', -2, -4);
  same('three give a least-squares fit', forecast(), [3, true, 'least-squares', false]);
  near('its residual', [preview().maxResidualLocal], [0]);
  applyChildFrameAnchor(id);
  near('the anchor', anchorOf(id), [12, 8, 0.25, 90]);
}

export function checkBlockedAnchors(): void {
  upsertFrame({ id: 'f-virgin', name: 'Virginland', frameKind: 'region' });
  const { id } = makeTown('f-virgin-town', 'Virgin Town', 'f-virgin', 3, 4);
  // Two reasons for a refusal: the first frame is a root and has no parent to be fitted into, the
  // second hangs under a root that is not on the globe, whose name the warning must give.
  for (const [frameId, words] of Object.entries({ 'f-reg': 'ROOT', [id]: 'Virginland' })) {
    const { registrable, warnings } = previewChildFrameAnchor(frameId);
    // A frame that is registrable after all hands over no warnings, so the search for the words
    // fails.
    says(`${frameId} is blocked`, registrable ? [] : warnings, words);
  }
  const { kind, placed, warnings } = setChildFrameAnchorManual(id, 0.5, 45);
  // The translation 3, 4 stays as it was created.
  same('scale and rotation are set by hand', [kind, placed, anchorOf(id)], ['manual', 0, [3, 4, 0.5, 45]]);
  says('the author is warned', warnings, 'fan-out');
  throws('a scale of 0', () => setChildFrameAnchorManual(id, 0, 45), 'cannot be inverted');
}
