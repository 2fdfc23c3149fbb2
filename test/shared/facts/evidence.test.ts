import { expect, test } from 'vitest';
import {
  isCitation,
  isPendingCitation,
  isTerminalForIngest,
  restsOnNoCitation,
  supportsFactPersistence,
} from '../../../src/shared/facts/evidence';
import { parseSubjectQueueId, subjectQueueId } from '../../../src/shared/facts/subjectQueueId';
import { EVIDENCE_LOCATORS } from '../../../src/shared/types/facts/bible';

test('what each kind of passage is worth', () => {
  const passing = (predicate: (locator: (typeof EVIDENCE_LOCATORS)[number]) => boolean) =>
    EVIDENCE_LOCATORS.filter(predicate);
  expect(passing(isCitation)).toEqual(['exact', 'chunk', 'recovered']);
  expect(passing(isPendingCitation)).toEqual(['human_review']);
  expect(passing(supportsFactPersistence)).toEqual(['exact', 'chunk', 'recovered', 'human_review']);
  expect(passing(isTerminalForIngest)).toEqual(['human_review']);
});

test.each([
  { evidence: 0, context: 1, rests: true },
  { evidence: 1, context: 1, rests: false },
  { evidence: 0, context: 0, rests: false },
])('$evidence citations and $context other passages: rests on none is $rests', ({ evidence, context, rests }) => {
  expect(restsOnNoCitation({ evidence: Array(evidence), context: Array(context) })).toBe(rests);
});

test('a subject whose name holds a bar is found again by its queue id', () => {
  expect(parseSubjectQueueId(subjectQueueId('prop', 'Key | Lock'))).toEqual({ kind: 'prop', name: 'Key | Lock' });
  expect(parseSubjectQueueId('prop')).toBeNull();
});
