/*
 * Runs repair, promotion, rollback and probe tools against a seeded series and checks what they
 * print and what they leave in the database. An entry's prepare changes the data, its variables
 * choose the tool and hand it a database path, and says, code and check state the outcome. Entries
 * under next continue with the data the earlier run left, so their order matters: a dry run comes
 * before the real one, and a rollback after the write it takes back. The helpers above the table
 * plant candidates for promotion and list those that were left waiting.
 */
import { expect } from 'vitest';
import { listDocuments } from '../../../../src/main/db/queries/facts/documents';
import { upsertSecretProfile } from '../../../../src/main/db/queries/records/secretProfiles';
import { inferAll, revealed, seedCandidate } from '../../../../src/main/runs/ingestion/kit';
import { withOpenedSeries } from '../../../../src/main/runs/kit/realSeries';
import { citeMaraOften } from './fixtures';
import { changeSeries, rowsOf, type Scratch, testRuns } from './harness';
import { QUOTES } from './installation';

/**
 * Lies far enough back that rows written during a test fall after it, so a rollback bounded by
 * this time takes them in.
 */
const SINCE = '2001-01-01T00:00:00Z';

/**
 * The occupation is marked as revealed by the pilot's quote whatever its value is, so a cook or a
 * diver cites the same sentence. Call it inside withOpenedSeries, as the callers here do, because
 * listDocuments is given no database. With no document in the series, documentId is undefined.
 */
const addCharacter = (name: string, values: object, status: 'approved' | 'pending' = 'approved') => {
  const payload = { name, ...values };
  const fieldProvenance = inferAll(payload, [revealed('occupation', QUOTES.pilot)]);
  seedCandidate('character', name, payload, { status, fieldProvenance, documentId: listDocuments()[0]?.id });
};
/**
 * Leaves three approved or seeded candidates that nothing has promoted yet. Tests use them to show
 * that a narrow repair does not sweep up its neighbours.
 */
const addWaiting = (at: Scratch) =>
  withOpenedSeries(at.main, () => {
    // An object where Jon has a plain string. The payload repair at the end of the table promotes
    // Ines for this and leaves Jon waiting.
    addCharacter('Ines', { occupation: { trade: 'diver' } });
    addCharacter('Jon', { occupation: 'cook' });
    seedCandidate('dialog', 'A line', {});
  });
/**
 * Compares the whole list, so one candidate too many fails just like one too few. The query sorts
 * by title, so titles must be passed in that order.
 */
const stillWaiting = async (at: Scratch, titles: string[]) =>
  expect(
    await rowsOf(
      at.main,
      "SELECT title FROM ingestion_candidates WHERE status = 'approved' AND promoted_at IS NULL ORDER BY 1",
    ),
  ).toEqual(titles.map((title) => ({ title })));

/**
 * The path and the time bound go together: the run below that passes the path alone is expected to
 * end with CHAPTERS_ROLLBACK ABORT.
 */
const chaptersRollback = (at: Scratch) => ({ KELMO_CHAPTERS_ROLLBACK: at.main, KELMO_CHAPTERS_ROLLBACK_SINCE: SINCE });
const inferRollback = (at: Scratch) => ({ KELMO_INFER_ROLLBACK: at.main, KELMO_INFER_ROLLBACK_SINCE: SINCE });

testRuns([
  {
    name: 'persona candidates',
    // The content names both people, and the profile's name, One face, comes back in the report as
    // the source of the pair.
    prepare: (at) =>
      withOpenedSeries(at.second, () =>
        upsertSecretProfile({ name: 'One face', secretType: 'hidden identity', content: 'Mara Voss is Tomas Voss.' }),
      ),
    variables: (at) => ({ KELMO_PERSONA_CANDIDATES: at.second }),
    says: [/Mara Voss .* ↔ {2}Tomas Voss .*\n +said by: One face/, '1 === 1 ✅', 'PERSONA_CANDIDATES_OK'],
  },
  {
    name: 'containments are judged by their text, and promoted again without the others that wait',
    // The inserted row makes the 2 containments that the dump counts. Moving the tower quote's
    // start to 0 makes its stored position disagree with the text, so the dump reports 0
    // verified-exact and 1 unresolved.
    async prepare(at) {
      await addWaiting(at);
      await changeSeries(
        at.main,
        "INSERT INTO location_containments (child_ref, parent_ref) VALUES ('Halloway', 'Nowhere')",
        `UPDATE bible_fact_evidence SET char_start = 0 WHERE quote = '${QUOTES.tower}'`,
      );
    },
    variables: (at) => ({ KELMO_CONTAINMENT_DUMP: at.main }),
    code: 1,
    says: ['location_containments = 2', 'verified-exact 0  chunk 0  unresolved 1'],
    next: [
      {
        // Re-promotion ends with one containment row out of two, and the dump after it finds the
        // quote verified again. The three candidates of addWaiting are parked meanwhile and must
        // come out still approved and unpromoted.
        variables: (at) => ({ KELMO_CONTAINMENT_REPROMOTE: at.main }),
        writes: true,
        says: ['parked 3 unrelated', 'after:  rows=1 facts=1 · promoted=1 errors=0', 'MUST be 0): 0'],
        check: (at) => stillWaiting(at, ['A line', 'Ines', 'Jon']),
      },
      { variables: (at) => ({ KELMO_CONTAINMENT_DUMP: at.main }), says: 'verified-exact 1  chunk 0  unresolved 0' },
    ],
  },
  {
    name: 'a whole series is promoted, and its detected chapters are rolled back',
    async prepare(at) {
      // Pending, so the run has to approve Jon before it can promote him: first 'approved 1
      // pending', then 'promoted 1'.
      await withOpenedSeries(at.main, () => addCharacter('Jon', { occupation: 'cook' }, 'pending'));
    },
    variables: (at) => ({ KELMO_PROMOTE_SERIES: at.main }),
    writes: true,
    says: ['withSpine=1 created=2', 'approved 1 pending', 'promoted 1 (skipped 0, errors 0, facts 1)'],
    next: [
      { variables: (at) => ({ KELMO_CHAPTERS_ROLLBACK: at.main }), code: 1, says: 'CHAPTERS_ROLLBACK ABORT' },
      {
        // The dry run must target the same 2 chapters that the promotion created and that the next
        // run deletes.
        variables: (at) => ({ ...chaptersRollback(at), KELMO_CHAPTERS_ROLLBACK_DRYRUN: '1' }),
        says: ['targeting 2 detected chapter(s)', 'CHAPTERS_ROLLBACK DRY RUN'],
      },
      { variables: chaptersRollback, writes: true, says: 'deleted 2 chapter(s)', restores: ['chapters', 'books'] },
    ],
  },
  {
    name: 'the inference probe writes what the inference rollback takes back',
    prepare: citeMaraOften,
    variables: (at) => ({ KELMO_DOSSIER_DUMP: at.main }),
    says: ['built=1 passages=5', 'DOSSIER_SUBJECT "Mara Voss"', 'uniqueSpans=5/5 ✓'],
    next: [
      {
        // Tomas has too little evidence for a dossier, and asking for him alone fails. The probe
        // below is asked for both, reports him as thin-evidence and still writes facts for Mara.
        variables: (at) => ({ KELMO_DOSSIER_DUMP: at.main, KELMO_DOSSIER_SUBJECT: 'Tomas Voss' }),
        code: 1,
        says: 'no dossier: thin-evidence',
      },
      {
        variables: (at) => ({ KELMO_INFER_PROBE: at.main, KELMO_INFER_PROBE_SUBJECTS: 'Mara Voss|Tomas Voss' }),
        writes: true,
        says: ['MISSING FROM GRAPH=0', '"Tomas Voss" — no dossier (thin-evidence)', /"factsWritten": [1-9]/],
      },
      {
        // The spread has to come first: the later KELMO_INFER_ROLLBACK_SINCE replaces the valid
        // time it brings along, and 'noon' is what the tool must refuse.
        variables: (at) => ({
          ...inferRollback(at),
          KELMO_INFER_ROLLBACK_DRYRUN: '1',
          KELMO_INFER_ROLLBACK_SINCE: 'noon',
        }),
        code: 1,
        says: '"noon" is not a time',
      },
      {
        variables: inferRollback,
        writes: true,
        says: /cleared ([1-9]\d*) column\(s\), deleted \1 fact/,
        restores: ['bible_facts', 'bible_fact_evidence'],
        // The \1 in the pattern above demands as many deleted facts as cleared columns. The
        // restores list names the two fact tables, so this looks at the profiles themselves for
        // leftover PROBE values.
        check: async (at) =>
          expect(JSON.stringify(await rowsOf(at.main, 'SELECT * FROM character_profiles'))).not.toContain('PROBE'),
      },
    ],
  },
  {
    name: 'promoting again fills what is empty',
    // One emptied column leaves one gap to fill, in line with the expected Δ +1, although six
    // candidates are promoted again.
    prepare: (at) => changeSeries(at.main, "UPDATE character_profiles SET occupation = '' WHERE name = 'Mara Voss'"),
    variables: (at) => ({ KELMO_REPROMOTE_DUMP: at.main }),
    writes: true,
    says: ['re-promoted 6 (skipped 0, errors 0', '(Δ +1)', 'REPROMOTE_BARE_FACTS 0'],
  },
  {
    name: 'the route probe sends a character of a text that is not canon to a variant',
    prepare: (at) => withOpenedSeries(at.main, () => addCharacter('Mara Voss', { occupation: 'smuggler' }, 'pending')),
    variables: (at) => ({ KELMO_ROUTE_PROBE: at.main }),
    code: 1,
    says: /no document matching ""\. Available:\n.*The Salt Ledger/,
    next: [
      {
        // Part of the title in lower case is enough to find The Salt Ledger. The run before it
        // named no document and got the list of available ones.
        variables: (at) => ({ KELMO_ROUTE_PROBE: at.main, KELMO_ROUTE_DOC: 'salt' }),
        writes: true,
        says: ['queue=1 (1 from this document)', 'ROUTED (1)', 'roll-up: 1 figure(s)'],
      },
    ],
  },
  {
    name: 'the payload repair promotes only what an object held back',
    async prepare(at) {
      await addWaiting(at);
      // json() makes SQLite store {"years":40} as an object; without it json_set would store a
      // quoted string. The profile gets the text that JavaScript produces when such an object is
      // turned into a string.
      await changeSeries(
        at.main,
        `UPDATE ingestion_candidates SET payload = json_set(payload, '$.age', json('{"years":40}')) WHERE title = 'Mara Voss'`,
        "UPDATE character_profiles SET age = '[object Object]' WHERE name = 'Mara Voss'",
      );
    },
    // With both variables set the dry run wins: the run after it, with KELMO_PAYLOAD_REPAIR alone,
    // still finds its 1 candidate to promote.
    variables: (at) => ({ KELMO_PAYLOAD_REPAIR_DRYRUN: at.main, KELMO_PAYLOAD_REPAIR: at.main }),
    says: [
      'ONLY targets): 1  [character=1]',
      '[dialog=1]',
      'character/Mara Voss/age = "[object Object]"',
      '✓ IDENTICAL',
    ],
    next: [
      {
        variables: (at) => ({ KELMO_PAYLOAD_REPAIR: at.main }),
        writes: true,
        says: ['_snapshots-20-01', 'PROMOTED 1 (skipped 0, errors 0', 'NO COUNT DECREASED: ✓'],
        check: (at) => stillWaiting(at, ['A line', 'Jon']),
      },
    ],
  },
]);
