/*
 * Checks that family ties are stored once, without gender, and worded only when shown. The run
 * first opens a database in an older table shape, then moves to a series file and a graph, writes
 * a cast with different genders, and tests wording, folding of implied ties and the vocabularies.
 * The file is then opened again to see what start-up repairs. Near the end the word table is
 * emptied, to prove that the earlier answers came from data. Several checks lean on what the ones
 * before them left behind.
 */
import { join } from 'node:path';
import Database from 'better-sqlite3';
import {
  collapseImplied,
  type KinshipTermMap,
  kinshipTerm,
  relationshipTypeFor,
  vocabToken,
} from '../../../shared/records/kinship';
import type { RelationshipType } from '../../../shared/types/records/vocabulary';
import { closeDatabase, getRawDatabase, initDatabase, switchDatabase } from '../../db/database';
import { upsertCharacterProfile } from '../../db/queries/records/characters/characterProfiles';
import {
  addGender,
  addPronounSet,
  genderExists,
  getRelationshipType,
  kinshipTermMap,
  listGenders,
  listRelationshipTypes,
  pronounSetExists,
  relationshipTypeExists,
  removeGender,
} from '../../db/queries/records/vocabularies';
import type { GraphClient } from '../../services/graph/GraphClient';
import {
  addCharacterRelationship,
  dropUnregisteredIdentityTokens,
} from '../../services/records/characters/characterGraph';
import { CLOSINGS } from '../kit/closings';
import { withGraph } from '../kit/graph';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { withSeriesFile, withTemporaryFolder } from '../kit/series';

/** A tie is stored without a gender and worded with one. */

const OLD_SHAPE = `
  CREATE TABLE relationship_types (
    type TEXT PRIMARY KEY,
    label TEXT NOT NULL,
    builtin INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL DEFAULT (datetime('now')),
    updated_at TEXT NOT NULL DEFAULT (datetime('now'))
  );
  CREATE TABLE character_relationships (
    from_ref TEXT NOT NULL,
    to_ref TEXT NOT NULL,
    rel_type TEXT NOT NULL,
    relation TEXT NOT NULL DEFAULT '',
    since TEXT NOT NULL DEFAULT '',
    history TEXT NOT NULL DEFAULT '',
    dynamic TEXT NOT NULL DEFAULT '',
    speaks_to_them TEXT NOT NULL DEFAULT '',
    reason TEXT NOT NULL DEFAULT '',
    created_at TEXT NOT NULL DEFAULT (datetime('now')),
    updated_at TEXT NOT NULL DEFAULT (datetime('now')),
    PRIMARY KEY (from_ref, to_ref, rel_type)
  );
  INSERT INTO relationship_types (type, label, builtin) VALUES ('FAMILY_OF', 'Family', 1);
  INSERT INTO character_relationships (from_ref, to_ref, rel_type, relation)
    VALUES ('Aldric Varnes', 'Mycroft Varnes', 'FAMILY_OF', 'brother')`;

/**
 * The genders cover the cases that wording must handle: ones with gendered words, NON_BINARY
 * without them, a blank, and STARBORN, which writeCast registers as an author's addition.
 */
const CAST = {
  'Mary Morstan': 'FEMALE',
  'Dr. John H. Watson': 'MALE',
  'Alex Rivers': 'NON_BINARY',
  'Chris Vale': '',
  'Sam Ito': 'STARBORN',
  'Aldric Varnes': 'MALE',
  'Mrs. Hudson': 'FEMALE',
};

const columnsOf = (table: string): string[] =>
  getRawDatabase().prepare('SELECT name FROM pragma_table_info(?)').pluck().all(table) as string[];

/**
 * A snapshot keyed by type token. The run takes it once and goes on using it after the database
 * has been opened again.
 */
const semanticsMap = (): Map<string, RelationshipType> =>
  new Map(listRelationshipTypes().map((type) => [type.type, type]));

function throws(job: () => void): boolean {
  try {
    job();
    return false;
  } catch {
    return true;
  }
}

/**
 * Builds the old tables with a bare connection and closes it, so that initDatabase meets the file
 * as it would meet any existing one. What is checked afterwards is the result of that opening
 * alone.
 */
function checkOldShape(folder: string, { ok }: Recorder): void {
  const dbPath = join(folder, 'oldshape.db');
  new Database(dbPath).exec(OLD_SHAPE).close();
  initDatabase(dbPath);
  const columns = columnsOf('relationship_types');
  ok(
    '0. ★ an OLD-SHAPE database ALTERs to the semantic shape on open (no table rebuild)',
    ['category', 'symmetric', 'inverse_type', 'implies'].every((column) => columns.includes(column)),
    columns.join(', '),
  );
  const [gender, pronouns] = ['gender', 'pronouns'].map((column) => columnsOf('character_profiles').includes(column));
  ok(
    '0b. …and character_profiles gains gender + pronouns',
    gender === true && pronouns === true,
    `gender=${gender} pronouns=${pronouns}`,
  );
  // The keys come out in the order of the SELECT, which the comparison of JSON text below depends
  // on. The relation "brother" shows that the tie was changed in place and kept its details.
  const ties = getRawDatabase().prepare('SELECT rel_type AS type, relation FROM character_relationships').all();
  ok(
    '0c. ★ THE RETIRED TYPE IS REMAPPED, NOT DROPPED: the tie survives as RELATIVE_OF with its properties',
    JSON.stringify(ties) === '[{"type":"RELATIVE_OF","relation":"brother"}]',
    ties,
  );
  ok(
    '0d. …and FAMILY_OF is gone from the vocabulary while RELATIVE_OF is present',
    !relationshipTypeExists('FAMILY_OF') && relationshipTypeExists('RELATIVE_OF'),
  );
  // The database has to be closed before the temporary folder goes away and the next part opens
  // its own file.
  closeDatabase();
}

/**
 * Reads three seeded types that differ in kind: SPOUSE_OF reads the same from both ends, CHILD_OF
 * has a different type as its inverse, and LOVES has neither property.
 */
function checkSemantics({ ok }: Recorder): void {
  const [spouse, child, loves] = ['SPOUSE_OF', 'CHILD_OF', 'LOVES'].map(getRelationshipType);
  ok(
    '1. a kinship type carries its own semantics (hand-computed from the seed)',
    spouse?.symmetric === true && spouse.category === 'kinship' && spouse.implies === 'RELATIVE_OF',
    `symmetric=${spouse?.symmetric} category=${spouse?.category} implies=${spouse?.implies}`,
  );
  const readings = (type?: RelationshipType | null) => `inverse=${type?.inverseType} symmetric=${type?.symmetric}`;
  ok(
    '1b. ★ CHILD_OF declares PARENT_OF as its inverse — ONE stored edge, two readings',
    child?.inverseType === 'PARENT_OF' && !child.symmetric,
    readings(child),
  );
  ok(
    '1c. ★ LOVES is ASYMMETRIC — unrequited love is a plot engine, not a modelling error',
    loves?.symmetric === false && loves.inverseType === null,
    `symmetric=${loves?.symmetric} inverse=${loves?.inverseType}`,
  );
  // A gendered type would store the same fact in a second form, so such types must be absent from
  // the vocabulary.
  ok(
    '1d. there is NO WIFE_OF and NO DAUGHTER_OF — kinship is stored ungendered',
    !relationshipTypeExists('WIFE_OF') && !relationshipTypeExists('DAUGHTER_OF'),
  );
}

/**
 * The profile holds the gender and the graph node is what the relationships attach to, so a
 * character needs both under the same name. MERGE leaves a node alone if it is already there.
 */
async function writeCast(graph: GraphClient): Promise<void> {
  addGender('Starborn');
  for (const [name, gender] of Object.entries(CAST)) {
    upsertCharacterProfile({ name, gender });
    await graph.writeTransaction('MERGE (:Character {name: $name})', { name });
  }
}

/**
 * Works on the tie written just before it, Mary Morstan CHILD_OF Dr. John H. Watson. The word for
 * Mary is returned so that checkEmptied can compare against it later.
 */
function checkWording(types: Map<string, RelationshipType>, terms: KinshipTermMap, { ok }: Recorder): string {
  // The neutral label is passed as the fallback, and the token itself stands in for a type that
  // has no label.
  const word = (type: string, gender: string) => kinshipTerm(type, gender, terms, types.get(type)?.label ?? type);
  // The from side keeps the stored type and the to side takes its inverse. Only then is a gender
  // applied, which makes the order of the two steps visible.
  const [from, to] = (['from', 'to'] as const).map((side) =>
    relationshipTypeFor(side, 'CHILD_OF', types.get('CHILD_OF')),
  );
  ok(
    '3. ★ direction resolves BEFORE gender: the target side inverts CHILD_OF → PARENT_OF',
    from === 'CHILD_OF' && to === 'PARENT_OF',
    `from=${from} to=${to}`,
  );
  // The same row gives CHILD_OF with FEMALE for Mary and PARENT_OF with MALE for Watson, hence
  // "Daughter" and "Father".
  const [daughter, father] = [word(from as string, 'FEMALE'), word(to as string, 'MALE')];
  ok(
    '3b. ★ ONE stored row reads "Daughter" from her side and "Father" from his',
    daughter === 'Daughter' && father === 'Father',
    `daughter=${daughter} father=${father}`,
  );
  // Applies Watson's gender to the stored type without turning it round first. The result "Son" is
  // wrong for him, so a reader that skips the inversion could not pass the check above.
  const unInverted = word('CHILD_OF', 'MALE');
  ok(
    '3c. …and the un-inverted read would have said "Son" of the FATHER — the trap is real, not theoretical',
    unInverted === 'Son' && unInverted !== father,
    `un-inverted=${unInverted}`,
  );

  // Three ways to have no gendered word: a seeded gender without an entry, no gender at all, and a
  // gender added by an author. Each must give the plain label.
  const [nonBinary, unknown, unmapped] = ['NON_BINARY', '', 'STARBORN'].map((gender) => word('SPOUSE_OF', gender));
  ok(
    '4. ★ an UNMAPPED gender falls back to the neutral label — never Wife, never Husband, never blank',
    [nonBinary, unknown, unmapped].every((neutral) => neutral === 'Spouse'),
    `nonBinary=${nonBinary} unknown=${unknown} unmapped=${unmapped}`,
  );
  ok(
    '4b. …while a MAPPED gender still resolves (the fallback is not swallowing everything)',
    word('SPOUSE_OF', 'FEMALE') === 'Wife',
  );
  ok(
    '4c. a type with NO gendered forms at all reads neutrally for a mapped gender too',
    word('CLIENT_OF', 'FEMALE') === 'Client of',
  );
  return daughter;
}

const ties = (...types: string[]) => types.map((type) => ({ type }));
/**
 * FRIEND_OF implies KNOWS, so these two fold into one. checkEmptied uses the pair again with the
 * implications removed.
 */
const PAIR = ties('FRIEND_OF', 'KNOWS');

/**
 * Folding happens only when ties are shown. The ties are also written to the store, so that a
 * query can prove the hidden one is still there.
 */
async function checkFolding(graph: GraphClient, types: Map<string, RelationshipType>, { ok }: Recorder): Promise<void> {
  await addCharacterRelationship(graph, 'Aldric Varnes', 'Dr. John H. Watson', 'FRIEND_OF', 'human');
  await addCharacterRelationship(graph, 'Aldric Varnes', 'Dr. John H. Watson', 'KNOWS', 'human');
  await addCharacterRelationship(graph, 'Aldric Varnes', 'Mrs. Hudson', 'KNOWS', 'human');
  const shown = (pair: { type: string }[]) => collapseImplied(pair, types).map(({ type }) => type);
  ok(
    '5. ★ a pair holding FRIEND_OF *and* KNOWS displays ONE tie — the implied KNOWS is folded away',
    shown(PAIR).join() === 'FRIEND_OF',
    shown(PAIR),
  );
  ok(
    '5b. ★ CONTROL: a pair holding ONLY KNOWS still shows it — nothing implies it, so nothing hides it',
    shown(ties('KNOWS')).join() === 'KNOWS',
    shown(ties('KNOWS')),
  );
  // CHILD_OF implies KNOWS only by way of RELATIVE_OF. Following a single step would not link the
  // first to the last.
  const chain = shown(ties('CHILD_OF', 'RELATIVE_OF', 'KNOWS'));
  ok(
    '5c. the implication chain is TRANSITIVE: CHILD_OF ⇒ RELATIVE_OF ⇒ KNOWS collapses to one',
    chain.join() === 'CHILD_OF',
    chain,
  );
  // Asks the table directly, because a reader that folds ties would hide the very row being looked
  // for.
  const rows = getRawDatabase()
    .prepare(
      "SELECT count(*) FROM character_relationships WHERE from_ref = 'Aldric Varnes' AND to_ref = 'Dr. John H. Watson' AND rel_type = 'KNOWS'",
    )
    .pluck()
    .get();
  ok(
    '5d. ★ …and the folded KNOWS ROW IS STILL IN SQLITE — the display hid it, nothing deleted it',
    rows === 1,
    `rows=${rows}`,
  );
  // Each type implies the other, so a simple rule would hide both. Folding must come to an end and
  // keep the two ties. It needs nothing but the implies value, so the entries carry no more than
  // that.
  const eachOther = new Map([
    ['A', { implies: 'B' }],
    ['B', { implies: 'A' }],
  ]);
  const both = collapseImplied(ties('A', 'B'), eachOther).length;
  ok(
    '5e. ★ an implication CYCLE terminates AND still shows the ties — the rule never collapses to nothing',
    both === 2,
    `${both} shown`,
  );
}

/**
 * Also prepares the next step: STARBORN is taken off the list while Sam Ito's profile keeps it,
 * which is the state that checkReopened expects to see repaired.
 */
function checkVocabularies({ ok }: Recorder): void {
  ok(
    '6. the gender vocabulary is seeded and inclusive, with no UNKNOWN row competing with ""',
    genderExists('NON_BINARY') && genderExists('PREFER_NOT_TO_SAY') && !genderExists('UNKNOWN'),
  );
  ok(
    '6b. INTERSEX and TWO_SPIRIT are deliberately NOT seeded (author-addable, not shipped as generic)',
    !genderExists('INTERSEX') && !genderExists('TWO_SPIRIT'),
  );
  // The second half matters as well, since a call could throw after it had already deleted the
  // row.
  ok('6c. a BUILT-IN gender refuses deletion', throws(() => removeGender('FEMALE')) && genderExists('FEMALE'));
  removeGender('STARBORN');
  // Read from the table itself, to see the stored text without any filtering by the vocabulary.
  const stored = getRawDatabase().prepare("SELECT gender FROM character_profiles WHERE name = 'Sam Ito'").pluck().get();
  const isOffered = genderExists('STARBORN');
  ok(
    '6d. ★ DELETING A GENDER LEAVES THE CHARACTER UNTOUCHED — the list is a menu, the row is the truth',
    stored === 'STARBORN' && !isOffered,
    `stored=${stored} inVocabulary=${isOffered}`,
  );
  // What is stored is the token form, so "Bondgender" comes back as BONDGENDER and is marked as
  // not built in.
  const { row } = addGender('Bondgender');
  ok(
    '6e. an author can ADD a gender, and it stores as the token they were shown',
    row.gender === 'BONDGENDER' && !row.builtin,
    `token=${row.gender}`,
  );
  ok(
    '6f. pronouns are their OWN vocabulary and NOTHING binds them to a gender',
    pronounSetExists('THEY_THEM') && pronounSetExists('SHE_HER'),
  );
}

/**
 * Runs after switchDatabase has opened the same file a second time. The start-up work must bring
 * back STARBORN from the profile data and must not add the seeded rows twice.
 */
function checkReopened({ ok }: Recorder): void {
  ok('7. ★ re-opening REGISTERS a gender found in the data but absent from the vocabulary', genderExists('STARBORN'));
  // Marking it as built in would be wrong, because built-in genders refuse to be deleted and this
  // one came from an author.
  ok(
    '7b. …as an AUTHOR row, not a built-in',
    listGenders().find(({ gender }) => gender === 'STARBORN')?.builtin === false,
  );
  const female = listGenders().filter(({ gender }) => gender === 'FEMALE').length;
  ok('7c. re-seeding does not DUPLICATE a built-in', female === 1, female);
  const friend = getRelationshipType('FRIEND_OF');
  ok(
    '7d. ★ a 20-04-era built-in gains its semantics on re-open (INSERT OR IGNORE alone would not)',
    friend?.implies === 'KNOWS' && friend.symmetric,
    `implies=${friend?.implies} symmetric=${friend?.symmetric}`,
  );
}

/** What was read before must follow from the vocabularies, and not from words in the code. */
function checkEmptied(types: Map<string, RelationshipType>, daughter: string, { ok }: Recorder): void {
  // Nothing later in the run may need gendered words, since the table stays empty from here on.
  getRawDatabase().exec('DELETE FROM kinship_terms');
  // The terms are read again and are now empty, while the label comes from the earlier snapshot.
  // The same question that gave "Daughter" must therefore give "Child".
  const emptied = kinshipTerm('CHILD_OF', 'FEMALE', kinshipTermMap(), types.get('CHILD_OF')?.label ?? '');
  ok(
    '8. ★ NON-VACUITY: with the matrix EMPTIED, "Daughter" becomes "Child" — assertion 3b was live',
    emptied === 'Child' && emptied !== daughter,
    `emptied=${emptied} was=${daughter}`,
  );
  // Copies each type with its implication removed and leaves the shared snapshot as it was. If
  // both ties now appear, it was the implies value that hid one of them.
  const withoutImplied = new Map([...types].map(([token, type]) => [token, { ...type, implies: null }]));
  const shown = collapseImplied(PAIR, withoutImplied).length;
  ok(
    '8b. ★ NON-VACUITY: with `implies` stripped, the pair shows BOTH ties again — assertion 5 was live',
    shown === 2,
    `${shown} ties`,
  );
}

function checkTokens({ ok }: Recorder): void {
  // Surrounding spaces go, letters become capitals and the hyphen turns into an underscore, so
  // "non-binary" gives NON_BINARY.
  const tokens = ['female', ' Female ', 'non-binary'].map(vocabToken);
  ok(
    '9. case variants normalize to ONE token — female / Female / FEMALE cannot become three rows',
    tokens.join() === 'FEMALE,FEMALE,NON_BINARY',
    tokens.join(' / '),
  );
  // The writer decides how strict the filter is. A tool's value is normalized and must then be in
  // the vocabulary, while a human's value passes through as typed.
  const kept = dropUnregisteredIdentityTokens({ gender: 'female' }, 'tool');
  ok(
    '9b. ★ a TOOL write of a registered gender is normalized and KEPT',
    kept.fields.gender === 'FEMALE' && kept.dropped.length === 0,
    `stored=${kept.fields.gender}`,
  );
  // One letter away from a registered gender. It must be left out of the fields and reported with
  // its original text, not corrected to the nearest match.
  const { fields, dropped } = dropUnregisteredIdentityTokens({ gender: 'females' }, 'tool');
  ok(
    '9c. ★ a TOOL write of an UNREGISTERED gender is DROPPED and NAMED — not stemmed onto a neighbour',
    !('gender' in fields) && dropped.length === 1 && dropped[0]?.value === 'females',
    dropped,
  );
  // The capital S and small letters must come back unchanged, so this path does not even
  // normalize.
  const human = dropUnregisteredIdentityTokens({ gender: 'Starborn' }, 'human');
  ok(
    '9d. ★ a HUMAN write is NOT filtered — an author who just added a row is not second-guessed',
    human.fields.gender === 'Starborn' && human.dropped.length === 0,
    `stored=${human.fields.gender}`,
  );
  // Only the name of the set becomes a token, RHE_RHER. The forms are words meant for prose, so
  // their spelling and case must stay as given.
  const forms = { subject: 'rhe', object: 'rher', possessive: 'rhers', reflexive: 'rherself' };
  const { row } = addPronounSet('rhe/rher', forms);
  ok(
    '9e. ★ a sci-fi pronoun set stores its TOKEN normalized and its FORMS VERBATIM',
    row.set === 'RHE_RHER' && row.subject === 'rhe' && row.reflexive === 'rherself',
    `token=${row.set} subject=${row.subject} reflexive=${row.reflexive}`,
  );
}

const RUN: SelfCheckOptions = {
  name: 'KINSHIP_VOCABULARY',
  banner: '\nKINSHIP_VOCABULARY — stored ungendered, displayed gendered\n',
  lines: 'detailed',
  closing: CLOSINGS.allPassed,
};

export const runKinshipVocabularySmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, async (recorder) => {
    // Uses its own file in a temporary folder and is finished before the series file is opened,
    // because both work through the same current database.
    await withTemporaryFolder((folder) => checkOldShape(folder, recorder));
    // The series has to be a real file, since the run opens it a second time by its path.
    await withSeriesFile((dbPath) =>
      withGraph(async (graph) => {
        checkSemantics(recorder);
        await writeCast(graph);
        // The one tie that checkWording reads from both ends. It has to come after writeCast,
        // which creates the two characters.
        await addCharacterRelationship(graph, 'Mary Morstan', 'Dr. John H. Watson', 'CHILD_OF', 'human');
        const types = semanticsMap();
        const daughter = checkWording(types, kinshipTermMap(), recorder);
        await checkFolding(graph, types, recorder);
        checkVocabularies(recorder);
        // Opening the same path again runs the start-up work over data that already exists,
        // including the gender that checkVocabularies took off the list.
        switchDatabase(dbPath);
        checkReopened(recorder);
        // Comes after the checks that need the word table, because it empties it.
        checkEmptied(types, daughter, recorder);
        checkTokens(recorder);
      }),
    );
  });
