/*
 * Checks how variants of characters, locations and props are made: their names, links, copied
 * fields, facts, reasons and refusals. The checks share one seeded series and run in a fixed
 * order, and later ones read what earlier ones made, such as the 1973 variants of the character
 * and the house. Most ask the database or the services; the first reads the source text instead,
 * to see that the three kinds go through one operation. `is` compares a found value with an
 * expected one, and its result is spread into `ok` after the label.
 */
import { closeGroups } from '../../../../shared/records/variantGroups';
import { validateVariantLabel, variantLabelOf } from '../../../../shared/records/variantNames';
import { countRowsOf, rowsOf } from '../../../db/queries/identity/tableRows';
import { upsertPlace } from '../../../db/queries/map/mapPlaces';
import { upsertCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { getLocationProfile, upsertLocationProfile } from '../../../db/queries/records/locationProfiles';
import { getPropProfile, upsertPropProfile } from '../../../db/queries/records/propProfiles';
import {
  countVariantLinks,
  listVariantLinks,
  listVariantLinksFor,
} from '../../../db/queries/records/variants/entityVariants';
import {
  getVariantReason,
  getVariantReasons,
  setVariantReason,
} from '../../../db/queries/records/variants/variantReasons';
import { assembleMap } from '../../../services/map/places/mapGraph';
import {
  createCharacterVariantCore,
  listCharacterVariants,
} from '../../../services/records/characters/characterVariants';
import {
  createLocationVariantCore,
  listLocationVariants,
  unlinkLocationVariants,
} from '../../../services/records/locationGraph';
import { createPropVariantCore, listPropVariants } from '../../../services/records/propGraph';
import { stackOf } from '../../kit/closings';
import { refusalOf } from '../../kit/failures';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';
import { findModule } from '../../kit/sourceText';
import { is } from '../../kit/verdicts';
import { profileCount } from '../seriesRows';

const tally = (passed: number, failed: number): string => `\n  ${passed} passed, ${failed} failed\n`;

const OPTIONS: SelfCheckOptions = {
  name: 'ENTITY_VARIANT_MINT',
  banner: '\nENTITY_VARIANT_MINT — one mint, every kind; and WHY each variant differs (24-02)\n',
  closing: {
    passed: ({ name, passed }) => `${tally(passed, 0)}${name}_OK: all assertions passed`,
    failed: ({ name, passed, failed, labels }) => `${tally(passed, failed)}${name}_FAIL: ${labels.join(' | ')}`,
    escaped: { line: (failure, { name }) => `${name}_FAIL ${stackOf(failure)}` },
  },
};

const [KELLOW, HOUSE, REVOLVER] = ['Thaddeus Kellow', '118D Lomax Street', 'The service revolver'];
/**
 * Spelled out here and not taken from the code under test, so a change in how a variant is named
 * makes the checks fail.
 */
const [OTHER_KELLOW, OTHER_HOUSE] = [`${KELLOW} (1973 NYC)`, `${HOUSE} (1973 NYC)`];
/**
 * Holds one text and one list, because the two are copied and counted differently. The seed writes
 * it and check 3c expects it back unchanged.
 */
const DESCRIBED = {
  description: 'A first-floor sitting room above a shop.',
  keyFeatures: ['the bow window', 'seventeen steps'],
};
/**
 * Contains parentheses on purpose: a reason may have them, while `checkParentheses` expects a
 * label with them to be refused.
 */
const REASON = 'Met the 1973 NYC Kellow (at 118D), and never recovered.';
const BLANK = { copyFields: false };

const character = (source: string, label: string) => createCharacterVariantCore(source, label, BLANK, 'human');
const location = (source: string, label: string) => createLocationVariantCore(source, label, BLANK, 'human');
/**
 * Selects by name alone, so facts of another kind under the same name would be included.
 */
const factsOf = (name: string) => rowsOf('bible_facts', { subject_ref: name });
const originsOf = (name: string) => factsOf(name).map(({ origin }) => origin);
/**
 * Asks for certain words in the refusal, so a job that fails for some other reason does not pass
 * for the expected one.
 */
const isRefused = (words: string, job: () => unknown): boolean => refusalOf(job).includes(words);

/**
 * `Ashdown` is both a character and a location, which `checkAxes` needs. The house is the one
 * location that also gets a place, with a latitude that `checkMap` looks for.
 */
function seed(): void {
  upsertCharacterProfile({ name: KELLOW, occupation: 'consulting detective' });
  upsertCharacterProfile({ name: 'Ashdown' });
  upsertLocationProfile({ name: HOUSE, mood: 'close, tobacco-stained', ...DESCRIBED });
  upsertLocationProfile({ name: 'Ashdown' });
  upsertPropProfile({ name: REVOLVER, description: "Ruddle's service revolver.", owner: 'John Ruddle' });
  upsertPlace({ id: 'place-lomax', name: HOUSE, placeKind: 'settlement', lat: 51.52, lon: -0.158 });
}

function checkOneCore({ ok }: Recorder): void {
  // Matches a `createCore` that does nothing but pass its arguments on. `[^;]*` keeps the match
  // within one statement, so a second statement in the body makes it fail. As this reads text, a
  // renamed function fails it even if the behaviour is the same.
  const handsOver = /const createCore = [^;]*=>\s*createEntityVariantCore\(kind, \w+, \w+, \w+, \w+\);/;
  // Each module has to take its create function out of the result of `variantOperations`; one that
  // defined its own would give false.
  const doors = ['characters/characterVariants', 'locationGraph', 'propGraph'].map((module) =>
    /createCore: create\w+VariantCore,[^}]*\} = variantOperations\(/.test(
      findModule(`services/records/${module}`).text,
    ),
  );
  ok(
    '1. the three kinds only hand over to the shared operation',
    ...is([handsOver.test(findModule('variantOperations').text), ...doors], [true, true, true, true]),
  );
}

/**
 * Leaves the 1973 variant in place without a reason, and `checkLaterReasons` starts from there.
 */
function checkCharacter({ ok }: Recorder): void {
  const { key, copiedFields, reasonRecorded } = character(KELLOW, '1973 NYC');
  ok(
    "2. a character's variant is named and linked",
    ...is([key, listCharacterVariants(KELLOW)], [OTHER_KELLOW, [OTHER_KELLOW]]),
  );
  ok('2b. without copying it has no facts', ...is([factsOf(key), copiedFields], [[], 0]));
  // The third refusal rests on the variant made at the top of this check, as it asks for the same
  // source and label again.
  ok(
    '2c. an empty label, a missing source and a second of the name are refused',
    isRefused('empty', () => character(KELLOW, '')) &&
      isRefused('no character named "Nobody"', () => character('Nobody', 'twin')) &&
      isRefused('already exists', () => character(KELLOW, '1973 NYC')),
  );
  ok('6d. without a reason none is stored', ...is([getVariantReason('character', key), reasonRecorded], [null, false]));
}

function checkLocation({ ok }: Recorder): void {
  // Copies fields and gives a reason in one call, where the character above had neither.
  const made = createLocationVariantCore(HOUSE, '1973 NYC', { copyFields: true, reason: REASON }, 'human');
  // The empty object lets a missing record fail the assertions below instead of throwing here and
  // ending the run.
  const { name, description, keyFeatures } = getLocationProfile(OTHER_HOUSE) ?? {};
  ok("3. a location's variant has its row", ...is([made.key, name], [OTHER_HOUSE, OTHER_HOUSE]));
  ok(
    '3b. the link reads from both ends',
    ...is([HOUSE, OTHER_HOUSE].map(listLocationVariants), [[OTHER_HOUSE], [HOUSE]]),
  );
  ok('3c. texts and lists are copied', ...is({ description, keyFeatures }, DESCRIBED));
  // Three copied fields must give three facts, all `authored`, with no fourth beside them.
  // Evidence is counted over the whole series, which holds none at this point.
  ok(
    '3d. each copied text is an authored fact without evidence',
    ...is(
      [made.copiedFields, originsOf(OTHER_HOUSE), countRowsOf('bible_fact_evidence')],
      [3, Array(3).fill('authored'), 0],
    ),
  );
  // The one list is `keyFeatures`: it is copied, as 3c shows, but counted here and not in
  // `copiedFields`.
  ok('3e. a copied list is counted apart', ...is(made.skippedArrayFields, 1));
  ok(
    '3f. refusals speak of locations',
    isRefused('no location named "Nowhere"', () => location('Nowhere', 'twin')) &&
      isRefused('a location named', () => location(HOUSE, '1973 NYC')),
  );
  // Takes away the link alone. The variant's row and its reason are still read further down.
  unlinkLocationVariants(HOUSE, OTHER_HOUSE);
  const rows = [HOUSE, OTHER_HOUSE].map((one) => getLocationProfile(one)?.name);
  ok('3g. unlinking leaves both records', ...is([listLocationVariants(HOUSE), rows], [[], [HOUSE, OTHER_HOUSE]]));
  // Gives the house a linked variant again, under a new label since the name with `1973 NYC` is
  // still taken. Without it the house would have no link when `checkAxes` looks through the
  // groups.
  location(HOUSE, 'restored');
  const reason = getVariantReason('location', OTHER_HOUSE)?.reason;
  ok('6. a reason is stored word for word', ...is([made.reasonRecorded, reason], [true, REASON]));
  // The label is read back out of the name, so the reason has not found its way into it.
  ok('6c. …and apart from the label', ...is(variantLabelOf(made.key), '1973 NYC'));
}

function checkProp({ ok }: Recorder): void {
  const { key, copiedFields } = createPropVariantCore(REVOLVER, 'mirror', { copyFields: true }, 'human');
  ok(
    "4. a prop's variant is named and linked",
    ...is([key, listPropVariants(REVOLVER)], [`${REVOLVER} (mirror)`, [key]]),
  );
  // The two copied fields are the description and the owner from the seed, with one authored fact
  // for each.
  ok(
    '4b. what it copied is authored',
    ...is([getPropProfile(key)?.owner, copiedFields, originsOf(key)], ['John Ruddle', 2, ['authored', 'authored']]),
  );
}

function checkAxes({ ok }: Recorder): void {
  // Both calls yield the name `Ashdown (twin)`. The second must not be refused as a duplicate,
  // because the first belongs to another kind.
  const { key } = character('Ashdown', 'twin');
  location('Ashdown', 'twin');
  ok(
    '5. one name on two kinds is two rows',
    ...is([getLocationProfile(key)?.name, profileCount(key)], ['Ashdown (twin)', 1]),
  );
  // No prop is called Ashdown, so the third list must be empty; a lookup that ignored the axis
  // would find the twin there.
  const linked = ['character', 'location', 'prop'].map((axis) => listVariantLinksFor(axis, 'Ashdown'));
  ok('5b. each is linked on its own axis', ...is(linked, [[key], [key], []]));
  const membersOf = (axis: string) => closeGroups(listVariantLinks(axis)).flat();
  ok(
    '5c. no group holds a name of another axis',
    !membersOf('character').includes(HOUSE) && !membersOf('location').includes(KELLOW),
  );
}

/**
 * Needs the character variant from `checkCharacter`, for which no reason was stored.
 */
function checkLaterReasons({ ok }: Recorder): void {
  setVariantReason('character', OTHER_KELLOW, 'A different city, a different war.', 'human');
  const { reason, recordedBy } = getVariantReason('character', OTHER_KELLOW) ?? {};
  ok('6e. a reason can be given later', ...is([reason, recordedBy], ['A different city, a different war.', 'human']));
  setVariantReason('character', OTHER_KELLOW, 'Rewritten.', 'human');
  // Reads the rows themselves, because a lookup that answers one reason would not show an old row
  // left beside the new one.
  const stored = rowsOf('entity_variant_reasons', { kind: 'character', ref: OTHER_KELLOW });
  ok(
    '6f. …and replaced',
    ...is(
      stored.map((row) => row.reason),
      ['Rewritten.'],
    ),
  );
  // The house was never given a reason and its variant was, in `checkLocation`, so one of the two
  // names asked for comes back.
  const known = [...getVariantReasons('location', [HOUSE, OTHER_HOUSE]).keys()];
  ok('6g. a record without a reason is absent from a list of reasons', ...is(known, [OTHER_HOUSE]));
}

function checkParentheses({ ok }: Recorder): void {
  const label = 'met Kellow (1973 NYC)';
  // A function, so that 7c reads the tables afresh. It covers both the record and the link, the
  // two rows that a half-made variant could leave.
  const counts = () => [countRowsOf('location_profiles'), countVariantLinks('location')];
  // Counted before the refused attempt below, which is what makes the comparison in 7c mean
  // something.
  const [before, verdict] = [counts(), validateVariantLabel(label)];
  // The refusal must carry the shared check's own wording after a fixed opening, so the two cannot
  // drift apart unnoticed.
  ok(
    "7. a label with parentheses is refused in the shared check's words",
    ...is(
      [verdict.ok, refusalOf(() => location(HOUSE, label))],
      [false, `Cannot create a variant: ${verdict.problem}`],
    ),
  );
  ok('7b. they point to the reason', verdict.problem.includes('reason'), verdict.problem);
  ok('7c. nothing was written', ...is(counts(), before));
  ok(
    "7d. a character's is refused too",
    isRefused('parentheses', () => character(KELLOW, label)),
  );
  // The counterpart to the refusals: a check that turned down all labels would pass everything
  // above and fail here.
  ok('7e. a plain label passes', validateVariantLabel('1973 NYC').ok);
}

/**
 * Several locations exist by now, among them two variants of the house, but the map must show the
 * house alone at 51.52. The others must not be counted as unpositioned either.
 */
function checkMap({ ok }: Recorder): void {
  const { places, audit } = assembleMap();
  ok(
    "8. a location's variant gets no place, and its source keeps its own",
    ...is([places.map(({ name, lat }) => [name, lat]), audit.unpositionedCount], [[[HOUSE, 51.52]], 0]),
  );
}

/**
 * The order matters: `checkLaterReasons` needs the variants from `checkCharacter` and
 * `checkLocation`, and `checkMap` comes last so that it sees all the locations made before it.
 */
const CHECKS = [
  checkOneCore,
  checkCharacter,
  checkLocation,
  checkProp,
  checkAxes,
  checkLaterReasons,
  checkParentheses,
  checkMap,
];

export const runEntityVariantMintSmoke = (): Promise<number> =>
  selfCheck(OPTIONS, (recorder) =>
    withEmptySeries(() => {
      // Seeded once for all the checks, which then share the rows; none of them starts from an
      // empty series.
      seed();
      for (const check of CHECKS) check(recorder);
    }),
  );
