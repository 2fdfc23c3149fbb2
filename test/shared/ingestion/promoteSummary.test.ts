import { expect, test } from 'vitest';
import { promoteSummarySentence } from '../../../src/shared/ingestion/promoteSummary';
import type { BibleSubjectKind } from '../../../src/shared/types/facts/bible';
import type { DeclinedCandidate, PromotionSummary, SkippedFact } from '../../../src/shared/types/ingestion/promotion';

const failed = (candidateType: string, message: string) => ({ id: message, candidateType, message });

const held = (label: string, detail?: string): DeclinedCandidate => ({
  id: label,
  candidateType: 'skill',
  subjectKind: 'skill',
  label,
  reason: 'uncitable',
  detail,
});

const unread: SkippedFact = { candidateId: 'c', field: 'aliases', reason: 'not-provenanceable' };
const yielded = (
  subjectKind: BibleSubjectKind,
  subjectRef: string,
  field: string,
  proposedValue: string,
): SkippedFact => ({
  candidateId: 'c',
  field,
  reason: 'author-held',
  yielded: { subjectKind, subjectRef, field, canonValue: 'May', proposedValue },
});
const long = (first: string) => `Series bible · Logline: “May”, not “${first}${'o'.repeat(59)}…”`;

test.each<[Partial<PromotionSummary>, string]>([
  [{}, 'Nothing to promote — no approved candidate is waiting.'],
  [{ batchSize: 3, promoted: 3 }, 'Promoted all 3.'],
  [
    {
      batchSize: 9,
      promoted: 1,
      declined: [held('Mara|rowing')],
      skippedByType: { dialog: 2, poem: 1 },
      skippedReasons: { dialog: 'no row' },
      errors: [failed('role', 'first'), failed('prop', 'nameless'), failed('role', 'second'), failed('role', 'third')],
      errorsByType: { role: 3 },
    },
    'Promoted 1 of 9. 3 can never promote: dialog (2) — no row; poem (1) — no adapter is registered for this type. These will not change on a re-run. 4 failed (retryable): role (3) — first; prop (1) — nameless. 1 held back. Mara|rowing — uncitable.',
  ],
  [
    { batchSize: 7, declined: [...'ABCDEFG'].map((label) => held(label, `${label}.`)) },
    "Promoted 0 of 7. 7 held back. A. B. C. D. E. (and 2 more — this run's log lists them.)",
  ],
  [
    {
      batchSize: 4,
      promoted: 1,
      declined: [held('Mara|Ivo', 'no type'), held('Ivo|Mara', 'no type'), held('Mara|Ada', 'no Ada')],
      factsSkipped: Array(2).fill(yielded('character', 'Mara', 'birthday', 'June')),
    },
    'Promoted 1 of 4. 3 held back. no type. no Ada. 1 value stays as you settled it, though the text says otherwise. Mara · Birthday: “May”, not “June”',
  ],
  [
    {
      batchSize: 1,
      promoted: 1,
      ruledBefore: (['approved', 'taken out of canon', 'ratified'] as const).map((ruling) => {
        return { subjectKind: 'character', subjectRef: 'Mara', field: 'role', value: ruling, ruling };
      }),
    },
    'Promoted all 1. 1 value that you had ratified was replaced, and Retcons keeps what was there. Mara · Role: “ratified”. 1 value that you had taken out of canon was replaced, and Retcons keeps what was there. Mara · Role: “taken out of canon”. 1 value that you had approved was replaced, and Retcons keeps what was there. Mara · Role: “approved”',
  ],
  [
    {
      batchSize: 1,
      promoted: 1,
      ruledBefore: [
        { subjectKind: 'character', subjectRef: 'Mara', field: 'pronouns', value: 'HE_HIM', ruling: 'ratified' },
      ],
    },
    'Promoted all 1. 1 value that you had ratified was replaced, and Retcons keeps what was there. Mara · Pronouns: “he/him”',
  ],
  [
    { batchSize: 3, promoted: 1 },
    'Promoted 1 of 3. 2 were not written and were not skipped — the adapter declined them; they stay approved and can promote on a later run.',
  ],
  [
    { batchSize: 1, promoted: 1, factsSkipped: [unread, yielded('relationship', 'Mara|Ivo|KNOWS', 'since', 'June')] },
    'Promoted all 1. 1 value stays as you settled it, though the text says otherwise. Mara → Ivo (knows) · Since: “May”, not “June”',
  ],
  [
    {
      batchSize: 1,
      promoted: 1,
      factsSkipped: [...'ABCDEF'].map((first) =>
        yielded('series_bible', 'singleton', 'logline', `${first}${'o'.repeat(70)}`),
      ),
    },
    `Promoted all 1. 6 values stay as you settled them, though the text says otherwise. ${[...'ABCDE'].map(long).join('; ')} (and 1 more — this run's log lists them.)`,
  ],
])('the sentence of a promotion, case %#', (summary, sentence) => {
  expect(promoteSummarySentence(summary)).toBe(sentence);
});
