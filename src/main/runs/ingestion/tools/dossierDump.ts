/*
 * Prints from a copy of the series how many characters have a dossier, why others were skipped and
 * which columns are most often empty. It then looks closely at one dossier, that of the subject
 * named in the environment or else the richest in the census. The outcome depends on that one
 * dossier: 1 if it cannot be built or its passages are not sound, otherwise 0.
 */
import {
  buildDossier,
  type CitedDossier,
  listCharacterNames,
  MIN_PASSAGES,
  type SkipReason,
} from '../../../services/ingestion/inference/inferenceDossier';
import { mostFirst, printLines, specimenOf, tally, withCopyOfSeries } from '../../kit/realSeries';

const fieldsOf = ({ inferableFields }: CitedDossier): string[] => inferableFields.map(({ field }) => field);

/** Answers the name of the character with the most passages. */
function printCensus(): string | undefined {
  // The failed outcomes are kept next to the built ones, because the skip counts and the total of
  // characters need them.
  const outcomes = listCharacterNames().map((name) => buildDossier('character', name));
  const built = outcomes.flatMap((outcome) => (outcome.ok ? outcome.dossier : []));
  const skipped = (reason: SkipReason) =>
    `${reason}=${outcomes.filter((outcome) => !outcome.ok && outcome.reason === reason).length}`;
  const passages = built.reduce((sum, dossier) => sum + dossier.passages.length, 0);
  // Sorts a copy, so the built list keeps its order. Subjects with equally many passages stay in
  // the order in which they were listed.
  const richest = built.toSorted((one, other) => other.passages.length - one.passages.length).slice(0, 5);
  printLines([
    `DOSSIER characters=${outcomes.length} built=${built.length} passages=${passages} (floor=${MIN_PASSAGES})`,
    `DOSSIER skipped ${skipped('thin-evidence')} ${skipped('nothing-to-infer')} ${skipped('no-subject')}`,
    "DOSSIER emptiest columns (the engine's target surface):",
    ...mostFirst(tally(built.flatMap(fieldsOf)))
      .slice(0, 12)
      .map(([field, count]) => `  ${field.padEnd(22)} empty in ${count}/${outcomes.length}`),
    'DOSSIER richest subjects:',
    ...richest.map(
      (one) => `  ${one.subjectRef.padEnd(24)} passages=${one.passages.length} inferable=${one.inferableFields.length}`,
    ),
  ]);
  // Undefined when no dossier could be built, and the caller has to allow for that.
  return richest[0]?.subjectRef;
}

/** A model cites passages by their numbers, so these have to be the positions in the list. */
function examine(dossier: CitedDossier): 0 | 1 {
  const { subjectRef, known, dialog, passages } = dossier;
  // Indices 0, 1, 2 pass; 0, 2, 3 fail at the second passage, where a cited number would no longer
  // lead to the right place in the list.
  const isContiguous = passages.every(({ index }, position) => index === position);
  // A passage is identified by its document and its bounds. If the same stretch occurs twice among
  // 8 passages, the set holds 7 and the dossier is not sound.
  const spans = new Set(passages.map(({ documentId, charStart, charEnd }) => `${documentId} ${charStart} ${charEnd}`));
  const isSound = isContiguous && spans.size === passages.length;
  printLines([
    `DOSSIER_SUBJECT "${subjectRef}" known=${Object.keys(known).length} dialog=${dialog.length} passages=${passages.length} inferable=${fieldsOf(dossier).join(', ')}`,
    `DOSSIER_INDICES contiguous0..n-1=${isContiguous} uniqueSpans=${spans.size}/${passages.length} ${isSound ? '✓' : '✗'}`,
    ...passages
      .slice(0, 3)
      .map((one) => `  [${one.index}] (${one.locator}, supports ${one.supports.join('+')}) ${specimenOf(one.quote)}`),
  ]);
  return isSound ? 0 : 1;
}

/** What inference would work on, and one character's dossier from close by. */
export const runDossierDump = (dbPath: string): Promise<0 | 1> =>
  withCopyOfSeries(dbPath, () => {
    const richest = printCensus();
    // An empty variable falls back to the richest subject, just as an unset one does. If there is
    // no such subject either, buildDossier is not called and the reason says that none was named.
    const subject = process.env.KELMO_DOSSIER_SUBJECT || richest || '';
    const outcome = subject ? buildDossier('character', subject) : ({ ok: false, reason: 'no subject named' } as const);
    if (outcome.ok) return examine(outcome.dossier);
    console.log(`DOSSIER_SUBJECT "${subject}" — no dossier: ${outcome.reason}`);
    return 1;
  });
