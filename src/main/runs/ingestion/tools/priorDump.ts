/*
 * Builds the bible directory of a series, prints its size and its gaps, and checks that no sampled
 * bible value appears in it. The values come from the database rows of the characters that the
 * directory lists, and the search runs over the directory's JSON, whose byte size is reported too.
 * The work is done on a copy of the series, and the outcome of the check becomes the exit code.
 */
import { asText } from '../../../../shared/common/unknownValues';
import { BIBLE_FIELDS } from '../../../../shared/facts/bibleFields';
import type { PriorEntry } from '../../../../shared/types/ingestion/extraction';
import { listSubjectRows } from '../../../db/queries/ingestion/priorSources';
import { renderBiblePrior } from '../../../services/ai/extractionPrompt/priors';
import { buildBibleDirectory } from '../../../services/ingestion/priors/bibleDirectory';
import { withCopyOfSeries } from '../../kit/realSeries';

/**
 * Caps the sample, so the check speaks for at most four values and not for the whole bible.
 */
const VALUES_CHECKED = 4;

function entryLine({ candidateType, title, aliases, missingFields }: PriorEntry): string {
  // With six missing fields the line says missing=6 and names the first four. The ellipsis follows
  // whenever a field is named, so the count is the figure to rely on.
  const first = missingFields.slice(0, 4).map(({ field }) => field);
  const named = first.length > 0 ? ` [${first.join(', ')}…]` : '';
  return `  ${candidateType}/${title} — aliases=${aliases.length} missing=${missingFields.length}${named}`;
}

/** The longest things that the bible says of the listed characters: a short one could be a name by chance. */
function liveValues(entries: readonly PriorEntry[]): string[] {
  // Rows are matched by name against the titles of the entries, so characters that were omitted
  // from the directory aren't sampled.
  const listed = new Set(entries.map(({ title }) => title));
  const fields = BIBLE_FIELDS.character.filter(({ kind }) => kind === 'scalar');
  // The pattern asks for at least three words: "Phileas Fogg" drops out, "Phileas Fogg travels"
  // stays.
  return listSubjectRows('character')
    .filter((row) => listed.has(asText(row.name)))
    .flatMap((row) => fields.map(({ field }) => asText(row[field])))
    .filter((value) => /\S\s+\S+\s+\S/.test(value))
    .sort((one, other) => other.length - one.length)
    .slice(0, VALUES_CHECKED);
}

async function dumpPrior(): Promise<0 | 1> {
  const prior = await buildBibleDirectory();
  const { entries, entitiesOmitted } = prior;
  const holes = entries.map(({ missingFields }) => missingFields.length).filter((count) => count > 0);
  console.log(`PRIOR entries=${entries.length} omitted=${entitiesOmitted}`);
  console.log(`PRIOR entitiesWithHoles=${holes.length} totalHoles=${holes.reduce((sum, count) => sum + count, 0)}`);
  console.log(['PRIOR top 5 by evidence weight:', ...entries.slice(0, 5).map(entryLine)].join('\n'));

  const json = JSON.stringify(prior);
  const values = liveValues(entries);
  // Values are searched in their JSON form without the outer quotes. A value such as `say "go"
  // now` stands in the JSON with backslashes, and a search for the raw text would miss it.
  const leaked = values.filter((value) => json.includes(JSON.stringify(value).slice(1, -1)));
  console.log(
    leaked.length === 0
      ? `PRIOR_NO_VALUES ✓ — no bible VALUE leaked into the prior (checked ${values.length} live values)`
      : `PRIOR_VALUE_LEAK ✗ — ${leaked.length} leaked: ${leaked.join(' | ')}`,
  );
  console.log(`PRIOR_JSON_BYTES ${Buffer.byteLength(json)}`);
  console.log(`PRIOR_RENDERED_CHARS ${renderBiblePrior(prior).length}`);
  return leaked.length === 0 ? 0 : 1;
}

/** Measures what a second reading is told of a series' bible, and fails when that holds any of its values. */
export const runPriorDump = (dbPath: string): Promise<0 | 1> => withCopyOfSeries(dbPath, dumpPrior);
