/*
 * Shows one health result: a sign, the label, the status in words, what was found and, where there
 * is one, the fix with its commands. It keeps no state and is used for the doctor's checks as well
 * as for a model server in the key settings.
 */
import { CircleAlert, CircleCheck, Info, type LucideIcon, TriangleAlert } from 'lucide-react';
import { HEALTH_STATUS_WORDS } from '../../../../shared/support/healthWords';
import type { HealthCheckResult, HealthStatus } from '../../../../shared/types/app/support';
import { CopyButton } from '../../shared/buttons/CopyButton';
import { Code, Note } from '../../shared/status/Note';
import { TONE_TEXT, type Tone } from '../../shared/tones';

/**
 * Typed as a Record over HealthStatus, so a new status does not compile until it has a sign and a
 * tone here.
 */
const MARK: Record<HealthStatus, { Sign: LucideIcon; tone: Tone }> = {
  ok: { Sign: CircleCheck, tone: 'success' },
  attention: { Sign: TriangleAlert, tone: 'warning' },
  failing: { Sign: CircleAlert, tone: 'danger' },
  info: { Sign: Info, tone: 'muted' },
};

/**
 * The sign is hidden from screen readers, as the status words beside it say the same. A fix may
 * come without commands. Each command is its own key, so one fix should not list the same command
 * twice.
 */
export function HealthRow({ result: { label, status, found: detail, fix } }: { result: HealthCheckResult }) {
  const { Sign, tone } = MARK[status];
  return (
    <div className="flex gap-2.5">
      <Sign aria-hidden className={`mt-1 shrink-0 ${TONE_TEXT[tone]}`} />
      <div className="min-w-0 grow space-y-1">
        <p className="flex flex-wrap items-baseline gap-x-3">
          <span className="font-semibold text-text-strong">{label}</span>
          <span className={`text-sm ${TONE_TEXT[tone]}`}>{HEALTH_STATUS_WORDS[status]}</span>
        </p>
        <Note>{detail}</Note>
        {fix && <Note tone="plain">{fix.say}</Note>}
        {fix?.commands?.map((command) => (
          <CopyCommand key={command} command={command} />
        ))}
      </div>
    </div>
  );
}

/**
 * The text shown and the text copied are the same string.
 */
const CopyCommand = ({ command }: { command: string }) => (
  <div className="flex items-center justify-between gap-3 rounded-sm border border-border bg-bg py-1 pr-1 pl-3">
    <Code>{command}</Code>
    <CopyButton small text={command} />
  </div>
);
