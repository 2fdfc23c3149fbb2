/*
 * Reports where two merged records disagree on a column, once for merges already made and once for
 * pairs that are only proposed. The first report formats a finished census and writes through a
 * print function supplied by its caller. The second takes groups of names, keeps those that have a
 * row and grades each pair in both directions with gradePair, which plans the conflicts and
 * classifies them. Both treat body columns separately from the rest.
 */
import { inNameOrder } from '../../../../../shared/common/collator';
import { classifyContest, emptyClassCounts } from '../../../../../shared/identity/fieldContest';
import {
  BODY_COLUMNS,
  type ContestedScalars,
  censusGroup,
  type GenuineConflict,
  type NameGroups,
  todayInUtc,
} from '../../../../services/identity/aliasCensus';
import { planColumnConflicts } from '../../../../services/identity/identityPlan';
import { classTally, orNone, say, tally } from '../censusKit';

function linesOf(conflict: GenuineConflict): string[] {
  const { column, losingRef, canonicalRef, subjectKind, canonicalValue, losingValue } = conflict;
  // When both refs are equal a single name is shown; otherwise the losing one points to the one
  // kept.
  const names = losingRef === canonicalRef ? canonicalRef : `${losingRef} → ${canonicalRef}`;
  return [
    `      ${column.padEnd(22)} [${names}]${subjectKind === 'character' ? '' : ` (${subjectKind})`}`,
    `        kept:  "${canonicalValue}"`,
    `        lost:  "${losingValue}"`,
  ];
}

/**
 * The cap applies only to the final list. Body disagreements are printed in full before it, so one
 * of them may appear in both lists.
 */
export function reportContestedScalars(census: ContestedScalars, print: (line: string) => void, cap = 25): void {
  const { genuine, genuineInBody, genuineElsewhere, genuineInNonContent } = census;
  print(
    `  contested scalars in the AUTHOR'S OWN merges: ${census.merges} ledger rows, ${census.mergesWithConflicts} carrying conflicts, ${census.unparseablePayloads} unreadable payloads`,
  );
  print(`    ${census.conflicts} conflicts by class: ${orNone(classTally(census.byClass))}`);
  print(
    `    of the genuine ones: ${genuineInBody.length} in a BODY column (the persona axis's own subject) · ${genuineElsewhere.length} elsewhere (age belongs to the LIFESPAN axis by ruling 1)`,
  );
  if (genuine.length === 0) {
    print("    no genuine disagreement is banked — the door's question does not arise on this corpus");
    return;
  }
  // Sorts by count, highest first, and settles equal counts by name. Counts of 3, 5 and 3 give the
  // 5 first and then the two threes in name order.
  const byColumn = Object.entries(census.genuineByColumn).sort((a, b) => b[1] - a[1] || inNameOrder(a[0], b[0]));
  print(`    genuine BY COLUMN (complete, uncapped): ${tally(byColumn)}`);
  // There is no second sort key here, so kinds with equal counts keep the order they have in the
  // census object.
  print(
    `    genuine BY SUBJECT KIND: ${orNone(tally(Object.entries(census.genuineByKind).sort((a, b) => b[1] - a[1])))}`,
  );
  if (genuineInNonContent.length > 0) {
    // Several conflicts can share a column, so the set names each column once while the count
    // before it still covers every conflict.
    const columns = [...new Set(genuineInNonContent.map(({ column }) => column))].sort().join(' ');
    print(
      `    🔴 ${genuineInNonContent.length} of those are in a NON-CONTENT column (${columns}) — bookkeeping offered to the author as a story disagreement`,
    );
  }
  if (genuineInBody.length > 0)
    print("    ★ every BODY disagreement, in full and never capped — the door's actual subject:");
  for (const line of genuineInBody.flatMap(linesOf)) print(line);
  print("    every genuine disagreement, verbatim — the judgement is the author's, not a classifier's:");
  for (const line of genuine.slice(0, cap).flatMap(linesOf)) print(line);
  if (genuine.length > cap)
    print(`      …and ${genuine.length - cap} more genuine disagreements not printed (cap ${cap})`);
}

/** What the author would be asked if `losing` were merged into `canonical`. */
export function gradePair(canonical: string, losing: string) {
  // The planner takes the losing name before the canonical one, the reverse of this function's own
  // order. Both are strings, so the type checker would not notice a swap, and the kept and lost
  // values would change places.
  const conflicts = planColumnConflicts('character', losing, canonical);
  const classCounts = emptyClassCounts();
  const genuine: string[] = [];
  for (const { column, canonicalValue, losingValue } of conflicts) {
    const { klass } = classifyContest([canonicalValue, losingValue]);
    classCounts[klass] += 1;
    if (klass === 'genuine') genuine.push(column);
  }
  // The visible figure counts conflicts of every class, whereas genuine and inBody list columns.
  // Four conflicts, two of them genuine and one of those in a body column, give 4, two names and
  // one name.
  return {
    visible: conflicts.length,
    classCounts,
    genuine,
    inBody: genuine.filter((column) => BODY_COLUMNS.includes(column)),
  };
}

function reportPair(canonical: string, losing: string): void {
  const { visible, classCounts, genuine, inBody } = gradePair(canonical, losing);
  say(6, `${canonical} ↔ ${losing}: planner-visible ${visible} · ${orNone(classTally(classCounts))}`);
  say(8, `genuine (${genuine.length}): ${orNone(genuine.join(', '))}`);
  say(8, `🔴 genuine in a BODY column (${inBody.length} of ${BODY_COLUMNS.length}): ${orNone(inBody.join(', '))}`);
}

export function reportGradedPairs(dbPath: string, groups: NameGroups): void {
  // Without any groups even the heading is left out.
  if (groups.size === 0) return;
  say(0, '');
  say(2, `GRADED PAIR REPORT — ${dbPath}`);
  say(2, 'The grades come through planColumnConflicts and classifyContest, as those of a real merge do.');
  say(2, 'HYPOTHETICAL: none of these pairs has been merged, so none has a banked conflict.');
  say(2, `Read ${todayInUtc()} — a figure carries its date.`);
  for (const [label, names] of groups) {
    const { present, absent } = censusGroup(label, names, []);
    const rowless = absent.length > 0 ? `, ${absent.length} NAMED BUT ROWLESS: ${absent.join(', ')}` : '';
    say(0, '');
    say(4, `${label}: ${present.length} member(s) with a row${rowless}`);
    // This is only a note and does not end the round: with fewer than two rows the loops below
    // find no pair.
    if (present.length < 2) say(6, '(fewer than two rows — no pair to contest)');
    // Each pair is graded both ways, since either name could be the one kept. Three members with
    // rows therefore give six reports, and the number grows as n × (n − 1).
    for (const canonical of present) {
      for (const losing of present) if (losing !== canonical) reportPair(canonical, losing);
    }
  }
}
