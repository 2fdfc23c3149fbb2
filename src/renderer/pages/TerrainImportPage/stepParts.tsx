import type { ReactNode } from 'react';
import { Card } from '../../components/shared/layout/Card';
import { Callout } from '../../components/shared/status/Callout';

export const SectionCard = ({ step, title, children }: { step: number; title: string; children: ReactNode }) => (
  <Card title={`${step}. ${title}`}>{children}</Card>
);

export const WarningBlock = ({ warnings }: { warnings: readonly string[] }) =>
  warnings.length > 0 && (
    <Callout tone="warning" role="status">
      {warnings.join('\n')}
    </Callout>
  );

/** A step's button, with what is to be said about it. */
export const StepAction = ({ children }: { children: ReactNode }) => (
  <div className="flex flex-wrap items-center gap-3">{children}</div>
);
