import { CircleAlert, CircleCheck, GitBranch, Info, type LucideIcon, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { TONE_TEXT, type Tone } from '../tones';
import { useArriving } from './useArriving';

const ICONS: Record<Tone, LucideIcon> = {
  muted: Info,
  accent: Info,
  info: Info,
  success: CircleCheck,
  warning: TriangleAlert,
  danger: CircleAlert,
  nonCanon: GitBranch,
};

/** Something that the author should know before she goes on, with what she can do about it. */
export function Callout({
  tone = 'info',
  title,
  actions,
  role,
  children,
}: {
  tone?: Tone;
  title?: string;
  actions?: ReactNode;
  /** For one that appears in answer to a press: a screen reader then says it. */
  role?: 'status' | 'alert';
  children: ReactNode;
}) {
  const Icon = ICONS[tone];
  const isArriving = useArriving(role);
  return (
    <div
      className={`flex flex-wrap items-center gap-x-4 gap-y-2 rounded-md border border-current/25 bg-current/6 px-3 py-2.5 text-sm ${TONE_TEXT[tone]}`}
    >
      <div className="flex min-w-0 grow basis-48 gap-2.5">
        <Icon className="mt-0.5" />
        <div role={role} className="min-w-0 wrap-anywhere whitespace-pre-line text-text">
          <div aria-hidden={isArriving} className="space-y-1">
            {title && <p className="font-semibold text-text-strong">{title}</p>}
            {children}
          </div>
        </div>
      </div>
      {actions && <div className="flex flex-wrap gap-2">{actions}</div>}
    </div>
  );
}
