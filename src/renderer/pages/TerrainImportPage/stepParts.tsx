import type { ReactNode } from 'react';
import { groupBy } from '../../../shared/common/groupBy';
import { Card } from '../../components/shared/layout/Card';
import { Callout } from '../../components/shared/status/Callout';

export const SectionCard = ({ step, title, children }: { step: number; title: string; children: ReactNode }) => (
  <Card title={`${step}. ${title}`}>{children}</Card>
);

/** A generated world has dozens of markers of one name, and a warning for each. */
const toldOnce = (warnings: readonly string[]): string[] =>
  Array.from(
    groupBy(warnings, (warning) => warning),
    ([warning, { length }]) => (length > 1 ? `${warning} (${length} times)` : warning),
  );

export const WarningBlock = ({ warnings }: { warnings: readonly string[] }) =>
  warnings.length > 0 && (
    <Callout tone="warning" role="status">
      <p className="max-h-48 overflow-y-auto pr-3">{toldOnce(warnings).join('\n')}</p>
    </Callout>
  );

/** A step's button, with what is to be said about it. */
export const StepAction = ({ children }: { children: ReactNode }) => (
  <div className="flex flex-wrap items-center gap-3">{children}</div>
);
