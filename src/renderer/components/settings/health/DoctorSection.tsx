/*
 * Runs the health checks on request and lists what they found under a summary. Nothing runs when
 * the section appears: the button starts the checks, and its label changes once there are results.
 */
import { useState } from 'react';
import { needsAttention } from '../../../../shared/support/healthWords';
import type { HealthCheckResult } from '../../../../shared/types/app/support';
import { useAction } from '../../../hooks/useAction';
import { Button } from '../../shared/buttons/Button';
import { Card } from '../../shared/layout/Card';
import { Section } from '../../shared/layout/Section';
import { Callout } from '../../shared/status/Callout';
import { Failure } from '../../shared/status/Failure';
import { HealthRow } from './HealthRow';

export function DoctorSection() {
  // Null means that no run has finished yet, and keeps the card away. Earlier results stay on
  // screen during a new run, and also when that run fails.
  const [results, setResults] = useState<HealthCheckResult[] | null>(null);
  // A failure here means that the run itself broke off. A check that found a problem is an
  // ordinary result and is shown as a row.
  const check = useAction(
    async () => setResults(await taleweft.doctor.run()),
    (sentence) => `The checks could not run: ${sentence}`,
  );
  return (
    <Section
      title="Doctor"
      note="Checks what Taleweft needs from this computer. No text is sent anywhere and no AI is used."
      actions={
        <Button busy={check.busy && 'Checking…'} onClick={() => check.run()}>
          {results ? 'Run the checks again' : 'Run the checks'}
        </Button>
      }
    >
      <Failure sentence={check.failure} />
      {results && (
        <Card>
          <Summary problems={results.filter(needsAttention).length} />
          {results.map((result) => (
            <HealthRow key={result.id} result={result} />
          ))}
        </Card>
      )}
    </Section>
  );
}

/**
 * Exactly one sentence appears, since the conditions exclude each other. Out of five results with
 * two that need attention, problems is 2 and the tone is a warning.
 */
const Summary = ({ problems }: { problems: number }) => (
  <Callout role="status" tone={problems === 0 ? 'success' : 'warning'}>
    {problems === 0 && 'Everything Taleweft needs is working on this computer.'}
    {problems === 1 && '1 thing needs your attention.'}
    {problems > 1 && `${problems} things need your attention.`}
  </Callout>
);
