/*
 * Exercises the picture store end to end with painted files in a temporary folder and an empty
 * series. checkPictures builds one shared context, adds a first portrait, and hands both to a
 * chain of checks. The checks are not independent: rows and files left by one are counted by the
 * next, so their order matters. Pictures are rows that point to files named by content, and much
 * of the run is about when those files may be deleted.
 */
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { format } from 'node:util';
import { BIBLE_FIELDS } from '../../../shared/facts/bibleFields';
import type { BibleActor } from '../../../shared/types/facts/bible';
import type { EntityImage } from '../../../shared/types/records/image';
import { currentDatabasePath } from '../../db/database';
import { countFacts } from '../../db/queries/facts/bibleFacts';
import { insertRecordSave } from '../../db/queries/history/recordSaves';
import { countRowsOf, insertRow, rowsOf, tableColumns } from '../../db/queries/identity/tableRows';
import {
  getEntityImage,
  listEntityImages,
  primaryImageFor,
  setImageOrder,
  updateImageText,
} from '../../db/queries/pictures/entityImages';
import { applyMerges } from '../../services/identity/identityMerge';
import { planGroup } from '../../services/identity/identityPlan';
import { renameSubject } from '../../services/identity/rename';
import { mediaRootFor, resolveMediaPath } from '../../services/pictures/mediaStore';
import {
  addEntityImage,
  discardStagedImages,
  removeEntityImage,
  stageImageFile,
} from '../../services/pictures/recordPictures';
import type { Outcome } from '../kit/closings';
import { refusalOf } from '../kit/failures';
import { paintPicture } from '../kit/pictures';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { withEmptySeries, withTemporaryFolder } from '../kit/series';

/**
 * These names also form the profile table names, as in character_profiles, and drive the round
 * trip in checkEveryKind.
 */
const KINDS = ['character', 'location', 'prop'];
const VARNES = 'Aldric Varnes';
/**
 * The new name is also given to a location, so that a rename which ignored the kind would mix up
 * the two subjects' pictures.
 */
const RENAMED = 'Varnes of Tallow Street';
const REVOLVER = 'The service revolver';
/**
 * Matches names that begin with one of these words in any letter case, for catalogue fields and
 * table columns alike.
 */
const PICTURE_LIKE = /^(image|thumb|picture|portrait|photo|avatar)/i;

/** Refused on every system, whatever its separator is. */
const ESCAPING_NAMES = {
  traversal: '../taleweft.db',
  nested: '..\\..\\taleweft.db',
  absolute: 'C:\\Windows\\System32\\drivers\\etc\\hosts',
  separator: 'sub/dir.png',
  empty: '',
  bareDotDot: '..',
};

/** The width of each source picture, which is all that tells them apart. */
const SOURCES = { portrait: 1, other: 4, staged: 7 };

/**
 * The context handed to the checks: the recorder's ok, the work folder for painted sources, the
 * media folder for stored copies, and two helpers bound to them. Pictures count as added by a
 * human unless the caller says otherwise.
 */
interface PictureCheck extends Recorder {
  work: string;
  media: string;
  add(
    kind: string,
    ref: string,
    source: keyof typeof SOURCES,
    given?: { caption?: string; sourceNote?: string; addedBy?: BibleActor },
  ): Promise<EntityImage>;
  onDisk(fileName: string): boolean;
}

const countPictures = (kind: string, ref: string): number => listEntityImages(kind, ref).length;

/**
 * Looks for picture-like names in two places, the field catalogues and the real columns of the
 * profile tables. Both lists must be empty, and both are printed so that a failure names the
 * culprit.
 */
function checkNoPictureFields({ ok }: PictureCheck): void {
  const catalogue = Object.entries(BIBLE_FIELDS).flatMap(([kind, fields]) =>
    fields.filter(({ field }) => PICTURE_LIKE.test(field)).map(({ field }) => `${kind}.${field}`),
  );
  const columns = KINDS.map((kind) => `${kind}_profiles`).flatMap((table) =>
    tableColumns(table)
      .filter((column) => PICTURE_LIKE.test(column))
      .map((column) => `${table}.${column}`),
  );
  ok(
    '1. AC-1 ★ THE REFUSAL: no image field in any BIBLE_FIELDS catalogue, and no image column on the three profile tables',
    catalogue.length + columns.length === 0,
    `catalogue=[${catalogue}] columns=[${columns}]`,
  );
}

/**
 * Has to run while the first portrait is the only picture stored, because it expects exactly one
 * full-size file in the folder.
 */
async function checkSharedFile({ ok, media, add, onDisk }: PictureCheck, first: EntityImage): Promise<void> {
  const { fileName, thumbName } = first;
  ok(
    '2. AC-2 the file is copied into the root under its content hash, with a thumbnail beside it',
    onDisk(fileName) && onDisk(thumbName),
    `file=${fileName} exists=${onDisk(fileName)} thumb=${thumbName} thumbExists=${onDisk(thumbName)}`,
  );
  // Painting the same width again must give the same bytes, and so the same hashed name. The
  // second subject therefore gets a row of its own but no second file.
  const shared = await add('location', 'Tallow Street', 'portrait');
  // Thumbnails lie in the same folder and are told apart by their prefix, so they are left out of
  // the count.
  const files = readdirSync(media).filter((name) => !name.startsWith('thumb-'));
  ok(
    '3. AC-2 the SAME picture given to two subjects writes ONE file and TWO rows',
    shared.fileName === fileName && files.length === 1 && shared.id !== first.id,
    `sameName=${shared.fileName === fileName} files=${files.length} [${files}]`,
  );
  // The first portrait's row still refers to this file, so only the location's row may go.
  removeEntityImage(shared.id, media);
  const rows = countPictures('location', 'Tallow Street');
  ok(
    "4. AC-2 ★ removing one subject's row leaves the OTHER subject's bytes on disk",
    onDisk(fileName) && rows === 0,
    `fileSurvived=${onDisk(fileName)} bakerRows=${rows}`,
  );

  // No other row uses the "other" picture at this point, so removing this one must take the file
  // too. Adding that picture to another subject earlier would make the check fail.
  const doomed = await add('prop', REVOLVER, 'other');
  const existed = onDisk(doomed.fileName);
  removeEntityImage(doomed.id, media);
  ok(
    '4b. …and removing the LAST row referencing a file DOES delete the bytes',
    existed && !onDisk(doomed.fileName),
    `existedBefore=${existed} existsAfter=${onDisk(doomed.fileName)}`,
  );
}

/**
 * Each bad name must make resolveMediaPath throw, which refusalOf turns into a non-empty text. The
 * last entry is the counterpart: a real stored name has to resolve to a path under the media root,
 * so refusing everything would not pass.
 */
function checkConfinement({ ok, media }: PictureCheck, { fileName }: EntityImage): void {
  const results = [
    ...Object.entries(ESCAPING_NAMES).map(([what, name]) => [
      what,
      refusalOf(() => resolveMediaPath(media, name)) !== '',
    ]),
    ['legitimate', resolveMediaPath(media, fileName).startsWith(media)],
  ];
  ok(
    '5. AC-2 ★ resolveMediaPath REFUSES traversal, absolute, separator-bearing AND bare-".." names — and resolves a legitimate one',
    results.every(([, holds]) => holds),
    results.map((result) => result.join('=')).join(' '),
  );
}

/**
 * Leaves the character with two pictures, which the rename check then counts.
 */
async function checkOrder({ ok, add }: PictureCheck, first: EntityImage): Promise<void> {
  const { id } = await add('character', VARNES, 'other', { caption: 'later', sourceNote: 'a sketchbook' });
  // Taken before the order changes: the first portrait must still be the primary one although a
  // second has been added.
  const before = primaryImageFor('character', VARNES)?.id === first.id;
  // An order of -1 puts the later picture in front of the first one.
  setImageOrder(id, -1);
  const after = primaryImageFor('character', VARNES)?.id === id;
  // Only the caption is passed. The source note given when the picture was added must survive,
  // which shows that an absent key means "leave alone" and not "clear".
  updateImageText(id, { caption: 'the one I mean' });
  const { caption, sourceNote } = getEntityImage(id) ?? {};
  ok(
    '6. AC-1 adding never changes the face; reordering does; a caption edit leaves the source note alone',
    before && after && caption === 'the one I mean' && sourceNote === 'a sketchbook',
    `before=${before} after=${after} caption=${caption} note=${JSON.stringify(sourceNote)}`,
  );
}

/**
 * The subject's pictures are found by kind and name, so a change of name must carry the rows
 * along. After the rename and the merge the character has three pictures: two of its own and one
 * from the losing name.
 */
async function checkRenameAndMerge({ ok, add }: PictureCheck): Promise<void> {
  insertRow('character_profiles', { name: VARNES });
  insertRow('location_profiles', { name: RENAMED });
  const ofPlace = await add('location', RENAMED, 'other');
  renameSubject('character', VARNES, RENAMED);
  // The first portrait and the one added by checkOrder make two under the new name, and nothing
  // may stay under the old one.
  const [moved, stranded] = [countPictures('character', RENAMED), countPictures('character', VARNES)];
  ok(
    "7. AC-3 ★ a rename RE-HOMES the subject's images (20-12's fan-out, the SITES entry 24-01 forgot for variants)",
    moved === 2 && stranded === 0,
    `moved=${moved} stranded=${stranded}`,
  );
  const place = listEntityImages('location', RENAMED);
  ok(
    '7b. …and the LOCATION of the same name keeps its own — the kind column is honoured, not assumed',
    place.length === 1 && place[0]?.id === ofPlace.id,
    `locationRows=${place.length}`,
  );

  insertRow('character_profiles', { name: 'John Watson' });
  const ofLoser = await add('character', 'John Watson', 'other');
  // The group goes through the same planning step and the same applyMerges call as any other
  // merge, with the renamed character as survivor and John Watson as the losing name.
  const group = planGroup({
    subjectKind: 'character',
    identityClass: 'authored-merge',
    canonicalRef: RENAMED,
    losingRefs: ['John Watson'],
    rule: 'gate:image-merge',
  });
  applyMerges({ runId: 'images-smoke', groups: [group] }, 'human');
  const survivor = listEntityImages('character', RENAMED);
  // The total of three could hide a swapped row, so the loser's picture is also looked up by its
  // id.
  const carried = survivor.some(({ id }) => id === ofLoser.id);
  ok(
    "8. AC-3 a MERGE moves the loser's images onto the survivor, losing none",
    survivor.length === 3 && carried,
    `survivor=${survivor.length} carriedLoser=${carried}`,
  );
}

async function checkBesideTheBible({ ok, work, add }: PictureCheck, first: EntityImage): Promise<void> {
  // Catches index rows of type image as well as rows of another type whose text mentions a
  // thumbnail name.
  const indexed = rowsOf('search_index').filter(
    ({ entity_type, title, body }) => entity_type === 'image' || `${title} ${body}`.includes('thumb-'),
  ).length;
  ok(
    '9. AC-5 adding images mints NO bible_fact and NO search_index row',
    countFacts() === 0 && indexed === 0,
    `facts=${countFacts()} indexed=${indexed}`,
  );
  const ofTool = await add('prop', REVOLVER, 'portrait', { addedBy: 'tool' });
  // The first portrait now belongs to the renamed character, but its id is unchanged, so it can
  // still be read directly.
  const [tool, human] = [ofTool, first].map(({ id }) => getEntityImage(id)?.addedBy);
  ok(
    "10. AC-5 addedBy is recorded as stated — a tool image never reads as the author's own",
    tool === 'tool' && human === 'human',
    `tool=${tool} human=${human}`,
  );

  // The series open here lives in memory and has no folder to lie beside, so mediaRootFor must
  // throw. That is also why the checks pass the media folder explicitly.
  const open = currentDatabasePath();
  const memoryThrew = refusalOf(() => mediaRootFor(open)) !== '';
  // The path is only put together here. For a database at series/ombrevale-trilogy/taleweft.db the
  // media root must be series/ombrevale-trilogy/media.
  const series = join(work, 'series', 'ombrevale-trilogy');
  const derived = mediaRootFor(join(series, 'taleweft.db'));
  ok(
    '11. AC-6 the media root is BESIDE the database (so purgeSeries sweeps it) and throws for :memory:',
    memoryThrew && derived === join(series, 'media') && open === ':memory:',
    `memoryThrew=${memoryThrew} derived=${derived} open=${open}`,
  );
}

async function checkEveryKind({ ok, media, add }: PictureCheck): Promise<void> {
  const results: [kind: string, holds: boolean][] = [];
  for (const kind of KINDS) {
    const ref = `Round-trip ${kind}`;
    const { id } = await add(kind, ref, 'other');
    const isShown = countPictures(kind, ref) === 1 && primaryImageFor(kind, ref)?.id === id;
    // The order of the operands matters: the removal runs only if the picture was shown, and the
    // count is taken after it. A kind passes when its picture appeared, was removed and left no
    // row.
    results.push([kind, isShown && removeEntityImage(id, media) && countPictures(kind, ref) === 0]);
  }
  ok(
    '12. AC-1 ★ character, location AND prop all round-trip through ONE code path',
    results.every(([, holds]) => holds),
    `results=[${results.map((result) => result.join(':')).join(', ')}]`,
  );
}

/**
 * A staged file has no row yet, so what protects a file from deletion is a reference, either from
 * a picture row or from a saved version of a record. Both halves of the check turn on that.
 */
async function checkStaging({ ok, work, media, add, onDisk }: PictureCheck, first: EntityImage): Promise<void> {
  const before = countRowsOf('entity_images');
  const staged = await stageImageFile(media, await paintPicture(work, SOURCES.staged));
  // Read before the discard below, since afterwards the staged file should be gone.
  const [existed, after] = [onDisk(staged.fileName), countRowsOf('entity_images')];
  // Two names are handed over but only one file may go: the staged picture has no row, while the
  // first portrait's file is still in use. Hence the expected result of 1.
  const discarded = discardStagedImages([staged.fileName, first.fileName], media);
  ok(
    '13. 75-01 staging copies the file and writes NO row; discarding removes it and leaves a file a row uses',
    existed && after === before && discarded === 1 && !onDisk(staged.fileName) && onDisk(first.fileName),
    `onDisk=${existed} rows ${before}→${after} discarded=${discarded}`,
  );

  const { id, fileName } = await add('prop', 'The lamp', 'staged');
  // The save must exist before the row is removed, because from then on it is the only thing that
  // still names the file.
  insertRecordSave({
    subjectKind: 'prop',
    subjectRef: 'The lamp',
    snapshot: { name: 'The lamp', images: [{ fileName, caption: '', sourceNote: '' }] },
    changedFields: ['images'],
    source: 'yours',
  });
  removeEntityImage(id, media);
  // A discard is the second way to lose the bytes, and it has to respect the save just as the
  // removal did.
  discardStagedImages([fileName], media);
  ok(
    '14. 75-01 ★ I1: removing the last row of a file a SAVE names keeps the bytes (and a discard keeps them too)',
    onDisk(fileName) && countPictures('prop', 'The lamp') === 0,
    `bytes=${onDisk(fileName)}`,
  );
}

async function checkPictures({ ok }: Recorder, work: string): Promise<void> {
  const media = join(work, 'media');
  const check: PictureCheck = {
    ok,
    work,
    media,
    // Paints the source afresh for each call. The caller's values are spread last, so an addedBy
    // of "tool" replaces the default "human".
    add: async (kind, ref, source, given) =>
      addEntityImage(
        { kind, ref, sourcePath: await paintPicture(work, SOURCES[source]), addedBy: 'human', ...given },
        media,
      ),
    // The name goes through resolveMediaPath first, so a name that leaves the media folder throws
    // here instead of reading as absent.
    onDisk: (fileName) => existsSync(resolveMediaPath(media, fileName)),
  };
  // From here the order is fixed: the shared-file check needs a nearly empty folder, the rename
  // needs the picture added by checkOrder, and the later checks still use the first portrait's id
  // and file.
  checkNoPictureFields(check);
  const first = await check.add('character', VARNES, 'portrait', { caption: 'the only portrait' });
  await checkSharedFile(check, first);
  checkConfinement(check, first);
  await checkOrder(check, first);
  await checkRenameAndMerge(check);
  await checkBesideTheBible(check, first);
  await checkEveryKind(check);
  await checkStaging(check, first);
}

const counts = ({ passed, failed }: Outcome): string => `\n${passed} passed, ${failed} failed`;

/**
 * With 16 passed and 0 failed the closing text is "16 passed, 0 failed" and then "ENTITY_IMAGES_OK
 * 16". An error that escapes the checks goes to stderr instead, formatted together with its cause.
 */
const OPTIONS: SelfCheckOptions = {
  name: 'ENTITY_IMAGES',
  banner: 'ENTITY_IMAGES smoke — ONE image mechanism, three domains (25-03)',
  closing: {
    passed: (outcome) => `${counts(outcome)}\n${outcome.name}_OK ${outcome.passed}`,
    failed: (outcome) => `${counts(outcome)}\nFAILED: ${outcome.labels.join(' | ')}`,
    escaped: { line: (failure, { name }) => format(`${name} smoke threw:`, failure), onStderr: true },
  },
};

/** Proves that characters, locations and props share one store of pictures, which lies beside the bible. */
export const runEntityImagesSmoke = (): Promise<0 | 1> =>
  selfCheck(OPTIONS, (recorder) => withEmptySeries(() => withTemporaryFolder((work) => checkPictures(recorder, work))));
