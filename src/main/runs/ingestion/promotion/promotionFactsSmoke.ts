/*
 * Checks that promotion writes facts along with the rows, each tied to the passage it came from.
 * `seed` stores a short document and three candidates whose provenance covers quotes found whole,
 * quotes broken across lines, a quote that isn't in the text, a field missing from the payload,
 * and a candidate with no source at all. A single promotion run then feeds all the checks, which
 * read the facts back and compare places, quotes and skip reasons. The hand edit comes last
 * because it makes one of those facts stale.
 */
import { eq } from 'drizzle-orm';
import { getDatabase, schema } from '../../../db/database';
import { getChunk } from '../../../db/queries/ingestion/ingestionChunks';
import { getCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { assembleBibleFacts } from '../../../services/facts/bibleFacts';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { runPromotion } from '../../../services/ingestion/promotion';
import { CLOSINGS } from '../../kit/closings';
import { pairs, type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import {
  chunkHolding,
  fp,
  onOneLine,
  revealed,
  seedCandidate,
  seedDocument,
  slicesBack,
  withSeriesAndGraph,
} from '../kit';
import { factOf } from './sources';

/**
 * The line breaks are part of the test. They fall inside two of the quotes below, after `able` and
 * after `rest of you`, so those can't be found by plain string comparison.
 */
const DOC_TEXT = `Chapter One

Mara came down to the water before the lamps were out. She had never once been able
to refuse a burden, and the whole town knew it and loaded her accordingly; that was
how she had become a courier of the Hollow Reach.

She said nothing for a long while. "I carry what the rest of you
are afraid to carry," she told them at last.
`;

const Q_OCCUPATION = 'a courier of the Hollow Reach';
const Q_FLAW = 'She had never once been able to refuse a burden';
const Q_MOTIVE = 'I carry what the rest of you are afraid to carry,';
/**
 * Stands nowhere in the text, so no exact place can be found for it.
 */
const Q_ABSENT = 'The open sea frightened her more than any grave.';

/**
 * Sets up the numbers checked later. Mara has five provenance entries, of which four become facts;
 * the fifth and the ghost's only entry are skipped. The location adds a third promoted row but no
 * facts.
 */
function seed() {
  const documentId = seedDocument('The Courier of Hollow Reach', DOC_TEXT);
  // One chunk serves as the source for Mara and the location. It also gives the span that the
  // unlocatable quote falls back to.
  const source = { documentId, sourceChunkId: chunkHolding(documentId, Q_OCCUPATION) };
  const payload = {
    name: 'Mara',
    occupation: 'courier',
    fatalFlaw: 'cannot refuse a burden',
    coreMotivation: 'to carry what others are afraid to carry',
    greatestFear: 'stagnation',
  };
  const reasoning = 'She refuses to explain herself, but names the burden she carries for others.';
  // `psychology` is attested here with a quote that does exist, but the payload has no such field.
  // Its skip is therefore due to the missing value and not to the quote.
  const mara = seedCandidate('character', 'Mara', payload, {
    ...source,
    fieldProvenance: [
      revealed('occupation', Q_OCCUPATION),
      fp('fatalFlaw', 'revealed', 'medium', { quote: Q_FLAW }),
      fp('coreMotivation', 'inferred', 'medium', { quote: Q_MOTIVE, reasoning }),
      fp('greatestFear', 'revealed', 'low', { quote: Q_ABSENT }),
      revealed('psychology', Q_OCCUPATION),
    ],
  });
  // No document or chunk goes with this candidate, so there is nothing its quote could be looked
  // up in.
  const fieldProvenance = [revealed('occupation', 'words that no book holds')];
  const ghost = seedCandidate(
    'character',
    'Ghostwritten',
    { name: 'Ghostwritten', occupation: 'unknown' },
    { fieldProvenance },
  );
  seedCandidate('location', 'Hollow Reach', { name: 'Hollow Reach', description: 'A fog-bound marsh.' }, source);
  return { ...source, mara, ghost };
}

/**
 * Looks the fact up afresh each time, so a call after a change to the row sees the current state.
 */
const ofMara = (field: string) => factOf('character', 'Mara', field);

/**
 * Takes three of Mara's facts as the three cases of finding a quote: whole on one line, broken
 * across two, and not found.
 */
function checkPassages({ ok }: Recorder, { documentId, sourceChunkId }: ReturnType<typeof seed>): void {
  const [occupation, flaw, fear] = ['occupation', 'fatalFlaw', 'greatestFear'].map(ofMara);
  ok(
    "1b. assertedValue is the value ON THE ROW, not the extractor's claim",
    occupation?.assertedValue === 'courier' && flaw?.assertedValue === 'cannot refuse a burden',
    pairs({ occupation: occupation?.assertedValue, fatalFlaw: flaw?.assertedValue }),
  );
  // The fear quote is read from `context` and not from `evidence`, because a passage that couldn't
  // be located is kept but doesn't support the fact.
  const [whole, broken, claim] = [occupation?.evidence[0], flaw?.evidence[0], fear?.context[0]];
  ok(
    '2. AC-2 CITATION RESOLVES: slice(charStart,charEnd) of the document === the stored quote, locator=exact',
    whole?.documentId === documentId && whole.locator === 'exact' && slicesBack(whole) && whole.quote === Q_OCCUPATION,
    whole,
  );
  // The stored quote must be the document's own text, line break included. Only when put on one
  // line does it equal the quote the candidate gave.
  ok(
    '3. AC-2 NEWLINE-SPANNING quote still resolves EXACTLY (the whitespace-normalization path)',
    broken?.locator === 'exact' &&
      slicesBack(broken) &&
      broken.quote.includes('\n') &&
      onOneLine(broken.quote) === Q_FLAW,
    broken,
  );
  // The fallback has to equal this chunk's span exactly, start and end, so a reader is led to the
  // right region even though the words weren't found.
  const chunk = getChunk(sourceChunkId);
  ok(
    '4. AC-3 TAGGED: an unlocatable quote takes the CHUNK span as `human_review` (not exact, not chunk)',
    claim?.locator === 'human_review' &&
      claim.chunkId === chunk?.id &&
      claim.charStart === chunk.charStart &&
      claim.charEnd === chunk.charEnd,
    claim,
  );
  ok(
    '4b. AC-3 ★ 30-05: …and it is NOT a citation — the fact shows ZERO supporting passages',
    fear?.evidence.length === 0 && fear.context.length === 1 && fear.origin === 'revealed',
    fear,
  );
  ok(
    "4c. AC-3 30-05: the model's claim is kept byte-for-byte (`classify-not-rewrite`)",
    claim?.quote === Q_ABSENT,
    pairs({ quote: claim?.quote }),
  );
}

/**
 * Changes the row behind the fact's back. The fact still asserts `courier` while the row says
 * `harbourmaster`, so exactly one fact must turn stale, and it must be the occupation.
 */
function checkHandEdit({ ok }: Recorder): void {
  const { characterProfiles } = schema;
  getDatabase()
    .update(characterProfiles)
    .set({ occupation: 'harbourmaster' })
    .where(eq(characterProfiles.name, 'Mara'))
    .run();
  const { facts, staleCount } = assembleBibleFacts('character', 'Mara');
  ok(
    '9. CONTROL: hand-edit the row and the citation goes STALE (proves assertion 1 is not vacuously true)',
    staleCount === 1 && facts.find(({ stale }) => stale)?.field === 'occupation',
    pairs({ stale: staleCount }),
  );
}

async function check(recorder: Recorder, graph: GraphClient): Promise<string> {
  const { ok } = recorder;
  const seeded = seed();
  const { promoted, errors, factsWritten, factsSkipped: skipped, byType } = await runPromotion(graph);
  // Matches on candidate and field together, since both Mara and the ghost have an `occupation`
  // entry and only the ghost's is skipped.
  const whySkipped = (id: string, field: string) =>
    skipped.find((skip) => skip.candidateId === id && skip.field === field)?.reason;
  // The sums are 4 facts from Mara, and 2 skips, `psychology` and the ghost's `occupation`.
  // Neither skip may turn into an error or hold back its row.
  ok(
    '0. all three rows promoted; 4 facts written, 2 provenance entries skipped (hand-computed)',
    promoted === 3 && errors.length === 0 && factsWritten === 4 && skipped.length === 2,
    pairs({ promoted, facts: factsWritten, skipped, errors }),
  );
  // Assembled before the hand edit; the closing count of cited facts uses this same list.
  const { facts, staleCount, uncheckableCount, unratifiedCount, byOrigin } = assembleBibleFacts('character', 'Mara');
  ok(
    '1. AC-1 BORN FRESH: 4 facts on Mara and staleCount=0 — the row and its provenance were written together',
    facts.length === 4 && staleCount === 0 && uncheckableCount === 0,
    pairs({ n: facts.length, stale: staleCount, uncheckable: uncheckableCount }),
  );
  checkPassages(recorder, seeded);
  // All three parts are needed: the row exists, it has no facts, and the skip gives the reason.
  // Any one alone could hold for a candidate that was simply lost.
  ok(
    '5. AC-3 HONEST GAP: no document/chunk → no fabricated citation, counted "uncitable", row STILL promoted',
    assembleBibleFacts('character', 'Ghostwritten').facts.length === 0 &&
      !!getCharacterProfile('Ghostwritten') &&
      whySkipped(seeded.ghost, 'occupation') === 'uncitable',
    pairs({ skipped }),
  );
  ok(
    '6. AC-4 STRUCTURAL: "psychology" was attested but never persisted → no fact, counted "not-on-row"',
    !ofMara('psychology') && whySkipped(seeded.mara, 'psychology') === 'not-on-row',
    pairs({ skipped }),
  );
  const motive = ofMara('coreMotivation');
  ok(
    '7. INFERRED lands with its reasoning, origin=inferred, ratified=false (provisional-until-confirm)',
    motive?.origin === 'inferred' && !motive.ratified && motive.reasoning !== '' && motive.evidence.length === 1,
    motive,
  );
  // The three revealed facts are occupation, flaw and fear; the motive is the inferred one. The
  // fear counts as revealed although its quote was never found, as its origin is left as claimed.
  ok(
    '7b. every extracted fact is PROVISIONAL — nothing promoted itself to canon',
    unratifiedCount === 4 && byOrigin.revealed === 3 && byOrigin.inferred === 1,
    pairs({ unratified: unratifiedCount, byOrigin }),
  );
  ok(
    '8. AC-5 ADDITIVE: a candidate with NO provenance promotes and produces ZERO facts (pre-17-02 behavior)',
    assembleBibleFacts('location', 'Hollow Reach').facts.length === 0 && byType.location === 1,
    pairs({ byType }),
  );
  checkHandEdit(recorder);
  // Counts facts with at least one exact passage. The fear has no evidence, so it stays out of
  // this number.
  const cited = facts.filter(({ evidence }) => evidence.some(({ locator }) => locator === 'exact'));
  return `PROMOTE_FACTS ${factsWritten} ${cited.length} — all assertions PASS`;
}

const OPTIONS: SelfCheckOptions = {
  name: 'PROMOTE_FACTS',
  banner: 'PROMOTE_FACTS smoke — promotion preserves the evidence chain (17-02)',
  closing: CLOSINGS.ownLine,
};

/** A fact cites the book's own words, and a quote that the book doesn't hold is never made a citation. */
export const runPromotionFactsSmoke = (): Promise<0 | 1> =>
  selfCheck(OPTIONS, (recorder) => withSeriesAndGraph((graph) => check(recorder, graph)));
