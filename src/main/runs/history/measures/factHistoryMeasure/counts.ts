/*
 * Prints read-only totals about the facts of the open series through `say` and returns the same
 * figures for the report. Simple totals come straight from SQL. Where the question is what a page
 * or tool would show, the application's own functions are called and their answers counted, so the
 * figures follow the same rules as the screens. The one deleting function among them is called as
 * a dry run. The steps share no state and can run in any order, but each describes the database as
 * it stands at that moment.
 */
import { totalsBy } from '../../../../../shared/common/totalsBy';
import { RETIRED_RELATIONSHIP_TYPES } from '../../../../../shared/records/vocabularySeeds';
import { listFactsForSubject } from '../../../../db/queries/facts/bibleFacts';
import { rollbackInferredFacts } from '../../../../db/queries/facts/inferredRollback';
import { assembleRatificationQueue } from '../../../../services/facts/bibleFacts';
import { assembleRetconLedger } from '../../../../services/facts/retconLedger';
import { countIn, selectRows, type Transcript } from '../../../kit/realSeries';
import { listOrphanedFacts, orphansAmong } from '../orphans';
import { readTally } from './door';

/** The steps that only count. */

export function countWhatIsThere(say: Transcript['say']) {
  const tally = readTally();
  const byKind = selectRows(
    `SELECT subject_kind AS kind, origin, ratified, in_canon AS canon, count(*) AS n FROM bible_facts
     GROUP BY 1, 2, 3, 4 ORDER BY 1, 2, 3, 4`,
  );
  const archiveBy = selectRows('SELECT superseded_by AS who, count(*) AS n FROM superseded_records GROUP BY 1');
  // The condition is pasted into the SQL as it stands, so it must be a complete expression. A fact
  // whose `ratified` is NULL would be counted by neither `ratified` nor `NOT ratified`.
  const facts = (condition: string) => countIn(`bible_facts WHERE ${condition}`);
  say('\n── what is there');
  say(`   ${JSON.stringify(tally)}`);
  say(`   facts by kind × origin × ratified × canon: ${JSON.stringify(byKind)}`);
  say(`   archive rows by who: ${JSON.stringify(archiveBy)}`);
  say(
    `   facts with a ratifier ${facts('ratified_by IS NOT NULL')} · with a canon setter ${facts('canon_set_by IS NOT NULL')} · ratified ${facts('ratified')} · unratified ${facts('NOT ratified')}`,
  );
  return { tally, byKind, archiveBy };
}

/** The facts that no door of the window reaches, but a migration or a repair run does. */
export function countToolsOnly(say: Transcript['say']) {
  // A tie holds its type in a column, while a fact about a tie holds it at the end of its
  // reference. The pattern for a type `rival` is `*|rival`, which matches `Ann|Ben|rival` but not
  // `Ann|Ben|rivalry`.
  const retired = RETIRED_RELATIONSHIP_TYPES.map(({ from }) => ({
    from,
    ties: countIn('character_relationships WHERE rel_type = ?', from),
    facts: countIn("bible_facts WHERE subject_kind = 'relationship' AND subject_ref GLOB ?", `*|${from}`),
  }));
  // The dry run must stay: the steps after this one still need the facts that would be deleted.
  const inferRollback = rollbackInferredFacts('1970-01-01', { dryRun: true }).factsTargeted.length;
  const containment = countIn("bible_facts WHERE subject_kind = 'containment'");
  say(`\n── the boot migration (retired relationship types): ${JSON.stringify(retired)}`);
  say(
    `── KELMO_INFER_ROLLBACK (dry run, since 1970): would delete ${inferRollback} inferred character facts · KELMO_CONTAINMENT_REPROMOTE would delete ${containment} containment facts`,
  );
  return { retired, inferRollback, containment };
}

export function countOrphans(say: Transcript['say']) {
  const orphans = listOrphanedFacts();
  const kinds = totalsBy(orphans, ({ subjectKind }) => subjectKind);
  // The high cap keeps the page's display limit from hiding orphans; with a low one, the number
  // would measure the limit.
  const queue = assembleRatificationQueue({ ratifiedState: 'all' }, { displayCap: 1_000_000 });
  const ratificationPage = orphansAmong(queue.rows).length;
  const { rows, total } = assembleRetconLedger();
  const ledger = { orphans: orphansAmong(rows).length, total };
  // A length of 0 is falsy, so an orphan stays in this list just when the lookup by its kind and
  // reference still finds at least one fact.
  const stillRead = orphans.filter(
    ({ subjectKind, subjectRef }) => listFactsForSubject(subjectKind, subjectRef).length,
  );
  // `instr` gives 0 when the text is not found, which SQLite takes as false. A trigger is
  // therefore listed when its SQL names the table anywhere, in its body too.
  const triggers = selectRows<{ name: string }>(
    "SELECT name FROM sqlite_master WHERE type = 'trigger' AND instr(sql, 'bible_facts')",
  ).map(({ name }) => name);
  say(`\n── facts whose subject is gone, after the sites: ${orphans.length} ${JSON.stringify(kinds)}`);
  say(
    `   the Ratification page (all, uncapped) lists ${ratificationPage} of them · the Retcon Ledger lists ${ledger.orphans} archive rows whose subject is gone (of ${total}) · the provenance panel's read returns ${stillRead.length} (but only if a record by that name is opened) · triggers on bible_facts: ${JSON.stringify(triggers)}`,
  );
  return { facts: orphans.length, kinds, ratificationPage, ledger, triggers };
}
