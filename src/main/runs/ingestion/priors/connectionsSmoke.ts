/*
 * Checks the connection prior, which lists the character ties already recorded and the pairs that
 * share passages without one. A build on an empty series is checked first, then a small cast, two
 * ties and nine passages are seeded, and one prior built from them is passed through the remaining
 * checks. Those look at its two lists, at its rendered text and at further builds over the same
 * data. The seeded series is shared state, so the cold build has to come before seeding.
 */
import { codePointCount } from '../../../../shared/common/codePoints';
import { messageOf } from '../../../../shared/common/unknownValues';
import type { DocumentChunk } from '../../../../shared/types/ingestion/chunk';
import { insertChunks } from '../../../db/queries/ingestion/ingestionChunks';
import { listTies } from '../../../db/queries/ingestion/priorSources';
import { renderConnectionPrior } from '../../../services/ai/extractionPrompt/priors';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { buildConnectionPrior, type ScannedConnections } from '../../../services/ingestion/priors/connectionPrior';
import { createCharacter } from '../../../services/records/characters/characterGraph';
import { addCharacterRelationship } from '../../../services/records/characters/characterTies';
import { storeText } from '../../kit/citedText';
import type { Closing } from '../../kit/closings';
import { withGraph } from '../../kit/graph';
import { pairs, type Recorder, selfCheck } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';

/**
 * Gives each tie property its own made-up word, so a word found in the rendered block points to
 * the exact property that came through.
 */
const SENTINELS = {
  relation: 'SENTINELRELATION',
  since: 'SENTINELSINCE',
  history: 'SENTINELHISTORY',
  dynamic: 'SENTINELDYNAMIC',
  speaksToThem: 'SENTINELSPEAKS',
  reason: 'SENTINELREASON',
};

const DETECTIVE = 'Ambrose Brannock';
const COMPANION = 'Dr. Tobias R. Penhallow';
const SURNAME = 'Penhallow';
const INSPECTOR = 'Garrick';
const SINGER = 'Isadora Marchetti';
const BROTHER = 'Crispin Brannock';

/**
 * The ranking counts come from here: the detective shares three passages with Garrick and two with
 * the singer, while the singer and Garrick share one. The two tied pairs co-occur as well, twice
 * and once, so their absence from the targets is due to the tie and not to a lack of shared text.
 */
const PASSAGES = [
  `${DETECTIVE} handed the note to ${INSPECTOR}.`,
  `${INSPECTOR} had no answer for ${DETECTIVE}.`,
  `${DETECTIVE} let ${INSPECTOR} take the credit.`,
  `${DETECTIVE} heard ${SINGER} sing.`,
  `${SINGER} wished ${DETECTIVE} good night.`,
  `${SINGER} slipped past ${INSPECTOR}.`,
  `${DETECTIVE} woke ${COMPANION} at dawn.`,
  `${COMPANION} followed ${DETECTIVE} out.`,
  `${DETECTIVE} found ${BROTHER} at the Lantern Club.`,
];

function seedChunks(): void {
  const { id } = storeText('27-04 gate fixture', PASSAGES.join('\n\n'), 'hash-connections-fixture');
  const chunks: DocumentChunk[] = [];
  for (const [ordinal, text] of PASSAGES.entries()) {
    // Passages are joined by two newlines, so a chunk starts two past the previous end, and the
    // fallback of -2 brings the first to 0. The first passage is 44 code points long, giving 0 to
    // 44, and the next begins at 46.
    const charStart = (chunks.at(-1)?.charEnd ?? -2) + 2;
    const span = { ordinal, charStart, charEnd: charStart + codePointCount(text), text };
    const marks = { chunkHash: `chunk-hash-${ordinal}`, tokenEstimate: Math.ceil(text.length / 4) };
    chunks.push({ ...span, ...marks, segmentKind: 'prose', headerPath: '' });
  }
  insertChunks(id, chunks);
}

async function seedBible(graph: GraphClient): Promise<void> {
  for (const name of [DETECTIVE, COMPANION, SURNAME, INSPECTOR, SINGER, BROTHER])
    await createCharacter(graph, { name });
  await addCharacterRelationship(graph, DETECTIVE, COMPANION, 'FRIEND_OF', 'tool', SENTINELS);
  // Recorded from the detective to the brother only, which is what the one-direction check needs.
  // It carries no properties, so the sentinels belong to the tie above alone.
  await addCharacterRelationship(graph, DETECTIVE, BROTHER, 'RELATIVE_OF', 'tool', {});
  seedChunks();
}

/**
 * Sorting makes the key the same whichever way round the names come, so a target can be matched
 * without knowing which of the two the builder put first.
 */
const pairKey = (one: string, other: string): string => [one, other].sort().join('|');

function checkTargets({ ok }: Recorder, prior: ScannedConnections): void {
  const { tied, untied } = prior;
  const targets = untied.map(({ a, b }) => pairKey(a, b));
  const isTarget = (one: string, other: string): boolean => targets.includes(pairKey(one, other));
  ok(
    '1. an existing tie appears in `tied` and its pair is ABSENT from the target list',
    tied.some(({ from, to, relType }) => from === DETECTIVE && to === COMPANION && relType === 'FRIEND_OF') &&
      !isTarget(DETECTIVE, COMPANION),
    `tied=${tied.length}, brannock+penhallow targeted=${isTarget(DETECTIVE, COMPANION)}`,
  );
  const [top, second] = untied;
  ok(
    '2. un-tied co-occurring pairs are ranked by shared-chunk count, most first',
    targets[0] === pairKey(DETECTIVE, INSPECTOR) && top?.sharedChunks === 3 && second?.sharedChunks === 2,
    top ? `top=${top.a}+${top.b}@${top.sharedChunks}` : 'top=none',
  );
  const block = renderConnectionPrior(prior);
  const leaked = Object.entries(SENTINELS).flatMap(([property, value]) => (block.includes(value) ? property : []));
  ok(
    "3. ★★ NO VALUE LEAK — none of the tie's six property values reach the rendered block",
    leaked.length === 0,
    `LEAKED: ${leaked.join(', ')}`,
  );
  // The bare surname is a character of its own, yet the passages hold it only inside the
  // companion's full name. Plain substring matching would find it in two passages and pair it with
  // both the companion and the detective.
  ok(
    `4. the substring trap — "${SURNAME}" inside "${COMPANION}" is not a co-occurring pair`,
    !isTarget(SURNAME, COMPANION) && !isTarget(SURNAME, DETECTIVE),
    `pairs=${targets.join(' · ')}`,
  );
  ok(
    '5. a tie recorded in ONE direction still suppresses the pair as a target',
    !isTarget(DETECTIVE, BROTHER),
    `brannock+crispin targeted=${isTarget(DETECTIVE, BROTHER)}`,
  );
}

async function checkFurtherBuilds({ ok }: Recorder, prior: ScannedConnections): Promise<void> {
  // Counted after the first build has already run. The check below wants exactly 2, the number of
  // seeded ties, and not merely equal counts, so a row added by that first build would show up
  // too.
  const before = listTies().length;
  const again = await buildConnectionPrior();
  ok(
    '6. two builds render byte-identically (the 1h prompt cache depends on it)',
    renderConnectionPrior(again) === renderConnectionPrior(prior) && JSON.stringify(again) === JSON.stringify(prior),
  );
  const capped = await buildConnectionPrior({ cap: 1 });
  // Three untied pairs are seeded, so a cap of 1 keeps one and has to report 2, and the rendered
  // text must give the same figure.
  const omitted = capped.pairsOmitted;
  ok(
    '7. a cap that bites REPORTS what it dropped, in the prior and in the prompt',
    capped.untied.length === 1 &&
      omitted === prior.untied.length - 1 &&
      omitted > 0 &&
      renderConnectionPrior(capped).includes(`${omitted} further un-connected pairs`),
    pairs({ untied: capped.untied.length, omitted }),
  );
  // A cap of 5 is above the three untied pairs, so this adds a build where the cap does not bite
  // before the ties are counted again.
  await buildConnectionPrior({ cap: 5 });
  const after = listTies().length;
  ok(
    '9. ★ CO-OCCURRENCE WRITES NOTHING — building the prior leaves character_relationships untouched',
    before === 2 && after === 2,
    pairs({ before, after }),
  );
}

async function checkAll(recorder: Recorder, graph: GraphClient): Promise<void> {
  const cold = await buildConnectionPrior();
  recorder.ok(
    '8. COLD START — an empty bible yields an empty prior and renders NOTHING',
    cold.tied.length + cold.untied.length + cold.charactersScanned === 0 && renderConnectionPrior(cold) === '',
    pairs({ tied: cold.tied.length, untied: cold.untied.length, chars: cold.charactersScanned }),
  );
  await seedBible(graph);
  const prior = await buildConnectionPrior();
  checkTargets(recorder, prior);
  await checkFurtherBuilds(recorder, prior);
  const { charactersScanned, chunksScanned, tied, untied, pairsOmitted } = prior;
  console.log(
    `\n  fixture: ${charactersScanned} characters · ${chunksScanned} chunks · ${tied.length} tied · ${untied.length} targeted · ${pairsOmitted} omitted`,
  );
}

const closing: Closing = {
  passed: ({ name, count }) => `\n${name}_OK ${count}`,
  failed: ({ name, failed, labels }) => `\n${name}_FAIL ${failed}: ${labels.join(' | ')}`,
  escaped: { line: (failure, { name }) => `${name}_FAIL exception: ${messageOf(failure)}` },
};

export const runConnectionsSmoke = () =>
  selfCheck(
    {
      name: 'CONNECTIONS_SMOKE',
      banner: 'CONNECTIONS smoke — the second pass learns what the bible has NOT joined up (27-04)',
      closing,
    },
    (recorder) => withEmptySeries(() => withGraph((graph) => checkAll(recorder, graph))),
  );
