import type { HealthCheckResult, HealthStatus } from '../types/app/support';

export const HEALTH_STATUS_WORDS: Record<HealthStatus, string> = {
  ok: 'Working',
  attention: 'Needs attention',
  failing: 'Not working',
  info: 'For your information',
};

export const needsAttention = ({ status }: HealthCheckResult): boolean =>
  status === 'attention' || status === 'failing';

const oneLine = (text: string): string => text.replace(/[\t\r\n]+/g, ' ').trim();

/** The rows for a terminal. Scripts read them a line at a time. */
export const formatHealthChecksText = (rows: readonly HealthCheckResult[]): string[] =>
  rows.flatMap(({ status, label, found, fix }) => [
    `DOCTOR ${HEALTH_STATUS_WORDS[status]} · ${oneLine(label)} · ${oneLine(found)}`,
    ...(fix ? [`DOCTOR_FIX ${oneLine(fix.say)}`] : []),
    ...(fix?.commands ?? []).map((command) => `DOCTOR_FIX $ ${oneLine(command)}`),
  ]);
