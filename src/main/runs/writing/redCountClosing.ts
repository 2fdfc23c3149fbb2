import { messageOf } from '../../../shared/common/unknownValues';
import type { Closing } from '../kit/closings';

/** `proved` stands under the last line of a run that passed. */
export const redCountClosing = (proved: string): Closing => ({
  passed: ({ name, count }) => `\n${name}_OK ${count}\n${proved}`,
  failed: ({ name, failed, count, labels }) =>
    [`\n${name} FAILED — ${failed} of ${count} assertions red`, ...labels.map((label) => `  ✗ ${label}`)].join('\n'),
  escaped: { line: (failure, { name }) => `${name} FAILED — threw: ${messageOf(failure)}` },
});
