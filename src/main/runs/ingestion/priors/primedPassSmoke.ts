/*
 * Checks that an extraction can be steered by what the bible still lacks without being told what
 * it already holds. Rows, cited facts and one ratified fact are seeded, and the directory built
 * from them becomes the prior. That one object is examined directly, rendered to text, and finally
 * handed to an extraction run with a scripted extractor. The build on an empty series has to come
 * before seeding, and its checks use no graph.
 */
import type { BiblePrior, PriorEntry } from '../../../../shared/types/ingestion/extraction';
import { getDatabase, schema } from '../../../db/database';
import { setFactRatified, upsertFact } from '../../../db/queries/facts/bibleFacts';
import { listAllCandidates } from '../../../db/queries/ingestion/candidates';
import { renderBiblePrior } from '../../../services/ai/extractionPrompt/priors';
import { buildBibleDirectory } from '../../../services/ingestion/priors/bibleDirectory';
import { runExtraction } from '../../../services/ingestion/reading/extraction';
import { CLOSINGS, type Closing } from '../../kit/closings';
import { pairs, type Recorder, selfCheck } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';
import { phraseExtractor } from '../kit/engines';
import { item, revealed } from '../kit/items';
import { seedDocument } from '../kit/seeds';

/**
 * The odd prefix makes this value unmistakable, so finding it in the prior or the prompt can only
 * mean that the stored column was copied there.
 */
const OCCUPATION = 'ZZQ_OCCUPATION_SENTINEL consulting detective';
const PSYCHOLOGY = 'ZZQ_PSYCHOLOGY_SENTINEL a mind that rebels at stagnation';
const Q_MORAL = 'He would break a law to keep faith with a client, and never the reverse.';
/**
 * The repeat covers the whole four-line text, so the moral sentence, and with it the phrase that
 * triggers the scripted extractor, stands in the document six times.
 */
const CHUNK_TEXT = `Brannock had a horror of destroying documents, and kept every one that came to him.
He liked to say that he was his own police.
Once he let a blackmailer go for the sake of a woman.
${Q_MORAL}`.repeat(6);
const BOOK = { title: 'The Brannock Papers', logline: 'A consulting detective.' };

const DETECTIVE = 'Ambrose Brannock';
const COMPANION = 'Dr. Penhallow';
const LODGINGS = '14 Tallow Street';
const PROP = 'The Cabinet Photograph';
const PROP_ALIASES = ['the photograph', "Isadora's picture"] as const;

/** Answers the id of the document that the facts cite. */
function seedBible(): string {
  // Rows are inserted straight into the tables. The companion goes in before the detective, so the
  // ranking check cannot pass on insertion order alone.
  const series = getDatabase();
  const detective = { name: DETECTIVE, occupation: OCCUPATION, psychology: PSYCHOLOGY };
  series
    .insert(schema.characterProfiles)
    .values([{ name: COMPANION }, detective])
    .run();
  series.insert(schema.locationProfiles).values({ name: LODGINGS }).run();
  series
    .insert(schema.propProfiles)
    .values({ name: PROP, aliases: JSON.stringify(PROP_ALIASES) })
    .run();

  const documentId = seedDocument('The Watermark', CHUNK_TEXT, 'hash-primed-1');
  // The number of passages is what decides the ranking: 22 for the detective against 3 for the
  // companion.
  for (const [subjectRef, field, assertedValue, passages] of [
    [DETECTIVE, 'occupation', OCCUPATION, 22],
    [COMPANION, 'psychology', 'loyal', 3],
  ] as const) {
    // Each entry starts one character after the last, so 22 passages get the distinct starts 0 to
    // 21. The offsets only tell the entries apart and do not mark where the quote stands in the
    // text.
    const evidence = Array.from({ length: passages }, (_, charStart) => ({
      documentId,
      quote: Q_MORAL,
      charStart,
      charEnd: charStart + Q_MORAL.length,
    }));
    const how = { origin: 'revealed', confidence: 'high', evidence } as const;
    upsertFact({ subjectKind: 'character', subjectRef, field, assertedValue, ...how });
  }
  // The lodgings row was inserted with a name alone, so its atmosphere column is unfilled and
  // would normally be offered as a gap. Ratifying this fact is what has to keep the field off the
  // list.
  const leftEmpty = upsertFact({
    subjectKind: 'location',
    subjectRef: LODGINGS,
    field: 'atmosphere',
    assertedValue: '',
    origin: 'authored',
    confidence: 'high',
  });
  setFactRatified(leftEmpty.id, true, 'human');
  return documentId;
}

/**
 * A name that is not in the entries gives an empty set and not an error. Checks that a field is
 * absent would then pass by themselves, so they need a field that must be present beside them, as
 * moralCode and lighting are.
 */
const gapsOf = (entries: readonly PriorEntry[], name: string): Set<string> =>
  new Set(entries.find(({ title }) => title === name)?.missingFields.map(({ field }) => field));

function checkWhatTheModelIsTold({ ok }: Recorder, prior: BiblePrior): void {
  const gaps = gapsOf(prior.entries, DETECTIVE);
  ok(
    '1. the prior advertises the EMPTY fields (moralCode, greatestFear) and NOT the filled ones',
    gaps.has('moralCode') && gaps.has('greatestFear') && !gaps.has('occupation') && !gaps.has('psychology'),
    pairs({ moralCode: gaps.has('moralCode'), occupation: gaps.has('occupation') }),
  );
  // None of these four columns was filled when the detective was seeded, so being empty does not
  // explain their absence; only the kind of column does.
  ok(
    '2. missingFields excludes ARRAY and NUMBER columns (the factFields scalar gate holds)',
    !['sampleLines', 'speechPatterns', 'verbalTics', 'additionalLanguages'].some((field) => gaps.has(field)),
    pairs({ sampleLines: gaps.has('sampleLines'), speechPatterns: gaps.has('speechPatterns') }),
  );
  const block = renderBiblePrior(prior);
  // Tests the prior's own data as well as the rendered block, since a value could sit in the
  // object without being printed.
  const [inPrior, inBlock] = [JSON.stringify(prior), block].map(
    (text) => text.includes(OCCUPATION) || text.includes(PSYCHOLOGY),
  );
  ok(
    '3. 🔑 NO BIBLE VALUE reaches the model — not in the prior, not in the rendered prompt',
    !inPrior && !inBlock,
    pairs({ 'prior leaks': inPrior, 'render leaks': inBlock }),
  );
  const says = (...phrases: string[]): boolean => phrases.every((phrase) => block.includes(phrase));
  ok(
    '4. the rendered prompt carries canonical titles AND aliases (the resolution half)',
    says(DETECTIVE, PROP, `also called: ${PROP_ALIASES[0]}`, PROP_ALIASES[1]),
  );
  ok(
    '5. the rendered prompt names the HOLES and carries the anti-anchoring clause',
    says('the bible does not yet know', 'moralCode', 'NOT BEING SHOWN WHAT THE BIBLE ALREADY BELIEVES'),
  );
}

async function checkWhatIsLeftOut({ ok }: Recorder, { entries }: BiblePrior): Promise<void> {
  const titles = entries.map(({ title }) => title);
  // A missing title gives -1, so asking for exactly 0 and 1 proves that both figures are listed as
  // well as their order.
  const [brannock, penhallow] = [titles.indexOf(DETECTIVE), titles.indexOf(COMPANION)];
  ok(
    '6. RANKED by recorded-passage count — Brannock (22 passages) outranks Penhallow (3)',
    brannock === 0 && penhallow === 1,
    pairs({ brannock, penhallow }),
  );
  // Two characters, one location and one prop were seeded, so a cap of 2 leaves two entries and
  // must report the other two.
  const capped = await buildBibleDirectory(2);
  ok(
    '7. CAP: 4 entities, cap=2 → 2 entries and entitiesOmitted=2 (never a silent trim)',
    capped.entries.length === 2 && capped.entitiesOmitted === 2,
    pairs({ entries: capped.entries.length, omitted: capped.entitiesOmitted }),
  );
  const gaps = gapsOf(entries, LODGINGS);
  // Lighting is the control: it is just as unfilled as atmosphere but has no ratified fact, so it
  // must still be offered.
  ok(
    '9. a RATIFIED fact excludes its field even though the COLUMN IS EMPTY (the author outranks the tool)',
    !gaps.has('atmosphere') && gaps.has('lighting'),
    pairs({ 'atmosphere offered': gaps.has('atmosphere'), 'lighting offered': gaps.has('lighting') }),
  );
}

async function checkPrimedPass({ ok }: Recorder, documentId: string, prior: BiblePrior): Promise<void> {
  const payload = { moralCode: 'Will break a law to keep faith with a client, but never the reverse.' };
  // Answers with a moralCode item for text containing the phrase, which makes the outcome depend
  // on the run's plumbing and not on a model.
  const extractor = phraseExtractor({
    'keep faith with a client': [item('character', DETECTIVE, payload, [revealed('moralCode', Q_MORAL)])],
  });
  const { candidatesCreated: created } = await runExtraction(documentId, { extractor, book: BOOK, known: [], prior });
  // Compares identity, not content: the fourth argument of the first extractor call must be the
  // very object given to runExtraction.
  const sawPrior = extractor.inputs[0]?.[3] === prior;
  const moralCand = listAllCandidates().some(
    (candidate) => candidate.title === DETECTIVE && candidate.payload.moralCode === payload.moralCode,
  );
  ok(
    '10. a PRIMED pass fills a hole: the extractor saw the prior, and moralCode arrives as a candidate',
    sawPrior && created > 0 && moralCand,
    pairs({ sawPrior, created, moralCand }),
  );
}

const closing: Closing = {
  ...CLOSINGS.ownLine,
  // The summary is the string the run returns at its end, the number of entries in the prior, so
  // four listed entities print as "PRIMED 4".
  passed: ({ summary: entries, passed, count }) => `PRIMED ${entries} ${passed} — all ${count} assertions PASS`,
  failed: ({ failed, count, labels }) => `PRIMED FAILED (${failed}/${count}): ${labels.join(' | ')}`,
};

export const runPrimedPassSmoke = () =>
  selfCheck(
    { name: 'PRIMED', banner: 'PRIMED smoke — the bible teaches the next extraction (18-04)', closing },
    (recorder) =>
      withEmptySeries(async () => {
        const cold = await buildBibleDirectory();
        recorder.ok(
          '8. COLD START: an empty bible yields an EMPTY prior → the funnel steers by the quarantine, untouched',
          cold.entries.length === 0 && cold.entitiesOmitted === 0,
          `entries=${cold.entries.length}`,
        );
        const documentId = seedBible();
        const prior = await buildBibleDirectory();
        checkWhatTheModelIsTold(recorder, prior);
        await checkWhatIsLeftOut(recorder, prior);
        await checkPrimedPass(recorder, documentId, prior);
        return String(prior.entries.length);
      }),
  );
