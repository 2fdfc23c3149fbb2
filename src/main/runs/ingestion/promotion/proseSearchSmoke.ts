/*
 * Checks that a document's prose becomes searchable only once a candidate drawn from it has been
 * promoted. Two files are read in the same way, but just one has its candidate stamped before the
 * index is filled. The searches then look for a marker word peculiar to each document, and also
 * test that a quoted phrase demands adjacent words. The stamp has to come before the fill, because
 * the fill decides by it which chunks to take in.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { backfillProseSearchIndex, getRawDatabase } from '../../../db/database';
import { getDocument } from '../../../db/queries/facts/documents';
import { markCandidatePromoted } from '../../../db/queries/ingestion/candidates';
import { insertChunks, listChunksByDocument } from '../../../db/queries/ingestion/ingestionChunks';
import { searchAll } from '../../../db/queries/knowledge/search';
import { chunkDocument } from '../../../services/ingestion/intake/chunker';
import { ingestSourceFile } from '../../../services/ingestion/intake/intake';
import { CLOSINGS } from '../../kit/closings';
import { must, selfCheck } from '../../kit/selfCheck';
import { withEmptySeries, withTemporaryFolder } from '../../kit/series';
import { countOf } from '../../kit/verdicts';
import { seedCandidate } from '../kit';

// The last line fills a chunk of twenty tokens to the letter.
const PROMOTED = `# The Chronicle of Promotedvale

The first families came over the pass in a wet spring and
named the place Promotedvale, for no reason that anyone recalls.

They built a mill and a wall, and within ten years the market
of Promotedvale drew carts from every farm along the river.

A single azure lantern swung above the marble and also the bronze gate at dusk.
`;
/**
 * Shares neither marker word with the other text, so a hit for `quarantinemoor` can only come from
 * this document or its candidate.
 */
const WAITING = `# Notes on Quarantinemoor

Nothing grows on Quarantinemoor but heather and thin grass,
and the wind has never been known to drop for a whole day.

The shepherds of Quarantinemoor keep to the high paths.
`;

/** Reads a file in, cuts it small, and proposes a character from it. */
function readIn(folder: string, fileName: string, text: string, name: string) {
  writeFileSync(join(folder, fileName), text);
  const document = getDocument(ingestSourceFile(join(folder, fileName)).documentId);
  if (!document) throw new Error(`document row not created for ${fileName}`);
  insertChunks(document.id, chunkDocument(document.content, { maxTokens: 20, overlapTokens: 5 }));
  const chunkIds = listChunksByDocument(document.id).map(({ id }) => id);
  // With a single chunk, indexing the whole document and indexing only the cited chunk would look
  // the same.
  must(chunkIds.length > 1, `expected >1 chunk for ${fileName}`);
  // The candidate cites just the first chunk. The row count checked later still expects all of the
  // document's chunks, so one promoted candidate opens the whole document.
  const source = { documentId: document.id, sourceChunkId: chunkIds[0] };
  return { chunkIds, candidateId: seedCandidate('character', name, { name }, { ...source, status: 'pending' }) };
}

function checkSearch(folder: string): string {
  const { chunkIds, candidateId } = readIn(folder, 'kelmo-prose-smoke-a.md', PROMOTED, 'A Promotedvale Founder');
  // Sets the stamp without running a promotion, so no character profile is written. That is why
  // every hit for the marker must be prose, although the candidate's name holds the word too.
  markCandidatePromoted(candidateId);
  const waiting = readIn(folder, 'kelmo-prose-smoke-b.md', WAITING, 'A Quarantinemoor Shepherd');
  // Must follow both readings and the stamp, so that one document qualifies and the other is
  // passed over within the same fill.
  backfillProseSearchIndex(getRawDatabase());

  const hits = searchAll('promotedvale');
  must(hits.length > 0, 'promoted prose is not searchable');
  for (const { entityType, entityKey } of hits) {
    must(entityType === 'prose', `promoted hit had entityType ${entityType}, expected 'prose'`);
    must(chunkIds.includes(entityKey), 'promoted hit entityKey is not a chunk of the promoted doc');
  }
  must(searchAll('quarantinemoor').length === 0, 'firewall breach: un-promoted (quarantine) prose is searchable');
  // Counts prose over the whole index, which is why the run needs an empty series: chunks from any
  // other promoted document would raise the number.
  const rows = countOf("search_index WHERE entity_type = 'prose'");
  must(
    rows === chunkIds.length,
    `prose row count ${rows} !== promoted doc chunk count ${chunkIds.length} (expected every promoted chunk indexed and no un-promoted chunk)`,
  );
  // A missing hit or snippet becomes an empty string and fails the pattern, which needs at least
  // one character between the marks.
  must(/«.+»/.test(hits[0]?.snippet ?? ''), 'prose snippet is missing the «…» highlight delimiters');

  const phrase = searchAll('"azure lantern"');
  must(phrase.length > 0, 'quoted phrase "azure lantern" did not match a contiguous occurrence');
  must(
    phrase.every(({ entityType }) => entityType === 'prose'),
    'phrase hit was not prose',
  );
  // The two words share a chunk but are parted by `and also the`. Without quotes they must match,
  // and in quotes they must not; the first search proves that the second isn't empty merely
  // because the words are missing.
  must(searchAll('marble bronze').length > 0, 'unquoted AND of two same-chunk words unexpectedly returned nothing');
  must(
    searchAll('"marble bronze"').length === 0,
    'quoted phrase matched two words that are not contiguous — phrase collapsed to AND',
  );
  return `promoted doc: ${chunkIds.length} chunks indexed as prose, ${hits.length} hit(s) for the marker; un-promoted doc: ${waiting.chunkIds.length} chunks, 0 indexed; phrase "azure lantern" ${phrase.length} hit(s), phrase≠AND held; firewall intact`;
}

/** A manuscript's prose can be searched once something read from it is in the bible, and not before. */
export const runProseSearchSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'PROSE_SEARCH_SMOKE', closing: CLOSINGS.summary }, () =>
    withEmptySeries(() => withTemporaryFolder(checkSearch)),
  );
