/*
 * Checks how a typed character name is resolved and that a relationship is stored only for a name
 * that exists exactly. Profiles are seeded first, then the resolver is checked, then the writer,
 * and last a profile that was there from the start. The groups share one series file and build on
 * each other: the resolver must run before the writer adds a new character, and row counts are
 * compared with a baseline taken before the first attempt.
 */
import { normalizeName } from '../../../shared/identity/names';
import { getRawDatabase } from '../../db/database';
import {
  getCharacterProfile,
  listCharacterNames,
  upsertCharacterProfile,
} from '../../db/queries/records/characters/characterProfiles';
import { characterRefExists, resolveCharacterRef } from '../../db/queries/records/characters/characterRefs';
import { countCharacterRelationships } from '../../db/queries/records/characters/characterRelationships';
import type { GraphClient } from '../../services/graph/GraphClient';
import { addCharacterRelationship, createCharacter } from '../../services/records/characters/characterGraph';
import { CLOSINGS, type Closing, withList } from '../kit/closings';
import { withGraph } from '../kit/graph';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { withSeriesFile } from '../kit/series';

/** A typed name is matched and offered, never corrected: a tie points at a character who exists. */

const WATSONS = ['Dr. John H. Watson', 'Dr. John Watson', 'Dr. Watson', 'Mrs. Watson', 'Watson'];
const ALDRIC = { name: 'Aldric Varnes', occupation: 'consulting detective', fatalFlaw: 'contempt for sentiment' };
/**
 * Shares a surname with Aldric but is not seeded, so check 2e also shows that one common word is
 * no match.
 */
const MYCROFT = 'Mycroft Varnes';

/**
 * Only reads, and relies on the five Watsons being seeded.
 */
function checkMatches({ ok }: Recorder): void {
  const punctuated = normalizeName('Dr. John H. Watson');
  ok(
    '1. the comparison form ignores punctuation and case',
    normalizeName('Dr John H Watson') === punctuated,
    punctuated,
  );
  const near = resolveCharacterRef('Dr John H Watson');
  ok(
    "1b. ★ 20-02's EXACT defect string resolves to the punctuated character",
    near.autoSelectable === 'Dr. John H. Watson',
    `autoSelectable=${near.autoSelectable}`,
  );
  const isOffered = near.candidates.some(
    ({ name, matchClass }) => name === 'Dr. John H. Watson' && matchClass === 'normalized',
  );
  ok(
    '1c. …and it is offered as `normalized`, a near-miss the author ACCEPTS — not a silent correction',
    isOffered,
    near.candidates,
  );
  // An empty candidate list would pass here, but 1c has already required at least one.
  ok(
    '1d. the STORED form is returned, never the typed text (that is what gets persisted)',
    near.candidates.every(({ name }) => listCharacterNames().includes(name)),
  );

  // The candidates are sorted before the comparison, so WATSONS itself must stay in sorted order.
  const watson = resolveCharacterRef('Watson');
  const offered = watson.candidates.map(({ name }) => name).sort();
  ok('2. ★ "Watson" offers ALL FIVE — the author must SEE the ambiguity', offered.join() === WATSONS.join(), offered);
  ok(
    '2b. exactly ONE of them is the exact match, and it is the only pre-selectable one',
    watson.autoSelectable === 'Watson',
    `autoSelectable=${watson.autoSelectable}`,
  );

  // 'Wats' occurs in all five names, so there are candidates but none may be picked in advance.
  const { autoSelectable, candidates } = resolveCharacterRef('Wats');
  const found = `autoSelectable=${autoSelectable}, candidates=${candidates.length}`;
  ok(
    '2c. ★ A PARTIAL MATCH PRE-SELECTS NOTHING — the property 19-09 died on, checked BY VALUE',
    autoSelectable === null && candidates.length === 5,
    found,
  );
  ok(
    '2d. …and every one of them is reported `partial`, so the UI cannot mistake one for certain',
    candidates.every(({ matchClass }) => matchClass === 'partial'),
  );
  const nobody = resolveCharacterRef(MYCROFT);
  ok(
    '2e. a name in no form at all reports `none` with zero candidates',
    nobody.matchClass === 'none' && nobody.candidates.length === 0 && nobody.autoSelectable === null,
  );
}

/**
 * With pluck the query gives the bare count instead of a row object, so two readings can be
 * compared directly.
 */
const countTieFacts = (): unknown =>
  getRawDatabase().prepare("SELECT count(*) FROM bible_facts WHERE subject_kind = 'relationship'").pluck().get();

async function checkWriter(graph: GraphClient, { ok }: Recorder): Promise<void> {
  // Turns a rejection into false, so a refusal can be checked as a value. Any other error would
  // look the same, which is why the row counts are checked as well.
  const tie = (to: string, type: string, relation?: string): Promise<boolean> =>
    addCharacterRelationship(graph, ALDRIC.name, to, type, 'human', { relation }).then(
      () => true,
      () => false,
    );
  // Taken before the first attempt; the later checks measure against these two numbers.
  const [rows, facts] = [countCharacterRelationships(), countTieFacts()];
  const chronicler = 'closest friend and chronicler';
  // The resolver accepts this same text in 1b. The writer does not, so a caller must pass on the
  // stored form.
  ok(
    '3. ★ the writer REFUSES an unresolvable ref, however it is called',
    !(await tie('Dr John H Watson', 'FRIEND_OF', chronicler)),
  );
  ok(
    '3b. ★ …and wrote NO durable row — the refusal is BEFORE the write, not after it',
    countCharacterRelationships() === rows,
    `${rows} → ${countCharacterRelationships()}`,
  );
  ok(
    '3c. ★ …and NO provenance either (18-05 shipped a refusal that still left the row)',
    countTieFacts() === facts,
    `${facts} → ${countTieFacts()}`,
  );
  ok(
    '3d. ★ the writer does NOT auto-resolve a normalized near-miss — it refuses that too',
    !(await tie('dr watson', 'KNOWS')),
  );
  // The outcome is read from the table rather than from the returned value: exactly one row more
  // than the baseline.
  await tie('Dr. John H. Watson', 'FRIEND_OF', chronicler);
  ok('3e. …while the SELECTED (exact) ref is written normally', countCharacterRelationships() === rows + 1);

  const names = listCharacterNames().length;
  // The character has to exist before the tie, because the writer refuses a name it can not find.
  await createCharacter(graph, { name: MYCROFT });
  await tie(MYCROFT, 'RELATIVE_OF');
  const namesAfter = listCharacterNames().length;
  const rowsAfter = countCharacterRelationships();
  // Two rows above the baseline: one from 3e and one from this tie.
  ok(
    '4. create-and-link adds exactly ONE character and ONE edge',
    namesAfter === names + 1 && rowsAfter === rows + 2,
    `names ${names}→${namesAfter}, rels ${rowsAfter}`,
  );
  ok('4b. …and the new name now resolves exactly', characterRefExists(MYCROFT));
}

/**
 * Runs after the writer has stored ties that start at Aldric, so it also shows that those writes
 * left his profile alone.
 */
function checkExisting({ ok }: Recorder): void {
  const { matchClass, autoSelectable } = resolveCharacterRef('aldric varnes');
  ok(
    '5. a name that RESOLVES is never a create — the UI offers Create only on `none`',
    matchClass !== 'none' && autoSelectable === ALDRIC.name,
    `matchClass=${matchClass}`,
  );
  // The fallback to {} turns a missing profile into a failed check instead of an exception.
  const { occupation, fatalFlaw } = getCharacterProfile(ALDRIC.name) ?? {};
  ok(
    '5b. ★ the existing profile still holds its fields (nothing blanked them)',
    occupation === ALDRIC.occupation && fatalFlaw === ALDRIC.fatalFlaw,
    { occupation, fatalFlaw },
  );
}

/**
 * The failed entry comes after the spread so that it replaces the shared one; the other closings
 * stay as they are.
 */
const closing: Partial<Closing> = {
  ...CLOSINGS.allPassed,
  failed: ({ name, failed, labels }) => withList(`\n${name}: ${failed} FAILED of ~17`, labels),
};

const RUN: SelfCheckOptions = {
  name: 'NAME_PICKER',
  banner: 'NAME_PICKER smoke — the edge points at something (20-03)\n',
  closing,
};

export const runNamePickerSmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, (recorder) =>
    withSeriesFile(async () => {
      // Seeds profiles only. The graph is opened later, for the writer alone.
      for (const name of WATSONS) upsertCharacterProfile({ name });
      upsertCharacterProfile(ALDRIC);
      checkMatches(recorder);
      await withGraph((graph) => checkWriter(graph, recorder));
      checkExisting(recorder);
    }),
  );
