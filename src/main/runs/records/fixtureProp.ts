/*
 * Builds a prop whose values are derived from its field names, so that mixed-up fields show, and
 * supplies the closing texts for a run.
 */
import { format } from 'node:util';
import { PROP_FIELDS } from '../../../shared/facts/bibleFields';
import type { PropProfile } from '../../../shared/types/records/records';
import type { Closing } from '../kit/closings';

/** A prop with a value of its own in every field. */
export const fixtureProp = (name: string): PropProfile =>
  Object.assign(
    { name },
    ...PROP_FIELDS.map(({ field, kind }) => ({
      [field]: kind === 'array' ? [`${field}-a`, `${field}-b`] : `${field}-value`,
    })),
  );

/**
 * For a name P and a count of 3, a passing run ends with "P_OK 3".
 */
export const PROP_CLOSING: Closing = {
  passed: ({ name, count }) => `\n${count} passed, 0 failed\n${name}_OK ${count}`,
  failed: ({ passed, failed, labels }) => `\n${passed} passed, ${failed} failed\nFAILED: ${labels.join(' | ')}`,
  escaped: { line: (failure, { name }) => format(`${name} smoke threw:`, failure), onStderr: true },
};
