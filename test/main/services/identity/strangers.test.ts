import { expect, test } from 'vitest';
import { getRawDatabase } from '../../../../src/main/db/database';
import { listRecordSaves } from '../../../../src/main/db/queries/history/recordSaves';
import { listTexts, rowsOf, valuesOf } from '../../../../src/main/db/queries/identity/tableRows';
import { addFacts, addRows } from '../../../../src/main/runs/identity/seriesRows';
import { notedWrite } from '../../../../src/main/services/history/notedWrites';
import { listDeletedRecords } from '../../../../src/main/services/history/readHistory';
import { deletedWrite, savedWrite } from '../../../../src/main/services/history/savedWrites';
import { absorbSubject } from '../../../../src/main/services/identity/absorb';
import { disownSubject } from '../../../../src/main/services/identity/disown';
import { listIdentityDecisions, rollbackMerges } from '../../../../src/main/services/identity/identityMerge';
import { mergeSubject } from '../../../../src/main/services/identity/mergeSubject';
import { renameSaved } from '../../../../src/main/services/identity/rename';
import { createCharacterRows, deleteCharacterRows } from '../../../../src/main/services/records/characters/characters';
import { createLocationRows, deleteLocationRows } from '../../../../src/main/services/records/locationGraph';
import { bringBack } from '../../../../src/main/services/restore/bringBack';
import { emptySeriesForEachTest } from '../../emptySeries';
import { graphForAllTests } from '../../graphs';
import { type Dice, dice } from './tangledSeries';

const graph = graphForAllTests();
emptySeriesForEachTest();

const NAMES = ['Ann', 'Bo', 'Cy', 'Di', 'Ed'];
const KINDS = ['character', 'location'] as const;
type Kind = (typeof KINDS)[number];
const TABLE = { character: 'character_profiles', location: 'location_profiles' };
const recordsOf = (kind: Kind) => listTexts(TABLE[kind], 'name');

let made = 0;

/** Everything that a record brings along says whose it is. */
const make = (kind: Kind, name: string): Promise<void> =>
  savedWrite(kind, name, () => {
    const mark = `mark ${made++}`;
    if (kind === 'location') {
      createLocationRows(graph, { name, description: mark });
      addFacts([[`fact ${mark}`, kind, name, 'description', mark, `quote ${mark}`]]);
    } else {
      createCharacterRows(graph, { name, fullName: mark });
      addFacts([
        [`fact ${mark}`, kind, name, 'fullName', mark, `quote ${mark}`],
        [`skill ${mark}`, 'skill', `${name}|${mark}`, 'level', mark],
      ]);
      addRows('character_skills', 'char_ref skill_name level', [[name, mark, mark]]);
    }
  });

const REFUSED =
  /itself|Nothing has been undone|already|goes back as proposed|no (character|location) |exists|needs|cannot/;

/** Answers with what it was refused, which has to be one of the author's sentences; null when it was done. */
async function refusalOf(act: () => unknown): Promise<string | null> {
  try {
    await act();
    return null;
  } catch (refusal) {
    expect(String(refusal)).toMatch(REFUSED);
    return String(refusal);
  }
}

const MARK_FIELD = { character: 'fullName', location: 'description' };

/** Whether the History of another record is among its own. */
const holdsAnother = (kind: Kind, name: string): boolean =>
  new Set(listRecordSaves(kind, name).map(({ snapshot }) => snapshot[MARK_FIELD[kind]])).size > 1;

/** Not one that another was merged into: what belongs to both would have to wait with it. */
const remove = async (kind: Kind, name: string): Promise<unknown> =>
  holdsAnother(kind, name) ||
  deletedWrite(kind, name, () => (kind === 'character' ? deleteCharacterRows : deleteLocationRows)(graph, name));

/** A record holds nothing but its own, and nothing hangs in the air. */
function expectNoStranger(story: string): void {
  for (const { name = null, full_name: mark } of rowsOf(TABLE.character)) {
    if (holdsAnother('character', String(name))) continue;
    const held = [
      ...valuesOf('bible_facts', 'asserted_value', { subject_kind: 'character', subject_ref: name }),
      ...valuesOf('character_skills', 'skill_name', { char_ref: name }),
    ];
    expect(held, `${story}\ncharacter ${name}`).toEqual([mark, mark]);
  }
  for (const { name = null, description: mark } of rowsOf(TABLE.location)) {
    if (holdsAnother('location', String(name))) continue;
    const facts = valuesOf('bible_facts', 'asserted_value', { subject_kind: 'location', subject_ref: name });
    expect(facts, `${story}\nlocation ${name}`).toEqual([mark]);
  }
  const orphans = getRawDatabase()
    .prepare('SELECT id FROM bible_fact_evidence WHERE fact_id NOT IN (SELECT id FROM bible_facts)')
    .all();
  expect(orphans, story).toEqual([]);
}

function chooseAct({ pick }: Dice, kind: Kind): [string, () => unknown] {
  const [one, other, any] = [pick(recordsOf(kind)), pick(recordsOf(kind)), pick(NAMES)];
  if (!one || !other || !recordsOf(kind).includes(any)) return [`make ${any}`, () => make(kind, any)];
  const absorb = { keep: one, absorb: other, name: pick([one, other]) };
  return pick<[string, () => unknown]>([
    [`rename ${one} → ${any} II`, () => renameSaved(kind, one, `${any} II`)],
    [`merge ${one} → ${other}`, () => notedWrite('merge', () => mergeSubject(kind, one, other))],
    [`absorb ${JSON.stringify(absorb)}`, () => notedWrite('absorb', () => absorbSubject(kind, absorb))],
    [`disown ${one}`, () => notedWrite('disown', () => disownSubject(kind, { disown: one, reason: 'misread' }))],
    [`delete ${one}`, () => remove(kind, one)],
  ]);
}

test.each([1, 2, 3, 4, 5, 6, 7, 8])(
  'whatever is done and undone, every record ends with its own (%i)',
  async (seed) => {
    const chance = dice(seed);
    const story: string[] = [];
    async function tell(what: string, act: () => unknown): Promise<string | null> {
      const refusal = await refusalOf(act);
      if (refusal === null) story.push(what);
      return refusal;
    }
    made = 0;
    for (const kind of KINDS) for (const name of NAMES.slice(0, 3)) await make(kind, name);
    for (let step = 0; step < 14; step += 1) {
      const kind = chance.pick(KINDS);
      const [what, act] = chooseAct(chance, kind);
      await tell(`${kind}: ${what}`, act);
    }

    // A record in the way of one that returns is deleted, and comes back beside it in the end. A few undos stay refused.
    for (let round = 0; round < 60 && listIdentityDecisions().length > 0; round += 1) {
      const { runId, subjectKind } = chance.pick(listIdentityDecisions());
      const refusal = await tell(`undo ${runId}`, () => notedWrite('undo', () => rollbackMerges(runId)));
      const [, inTheWay] = refusal?.match(/"([^"]+)" \(run .*has that name now\. Rename/) ?? [];
      if (inTheWay) await tell(`delete ${subjectKind} ${inTheWay}`, () => remove(subjectKind as Kind, inTheWay));
    }
    for (const { kind, ref } of listDeletedRecords()) {
      await tell(`bring back ${kind} ${ref}`, () => bringBack(graph, kind, ref));
    }
    expectNoStranger(story.join('\n'));
  },
);
