import type { ComponentProps } from 'react';
import { Tooltip } from '../../shared/status/Tooltip';

/** A button of the playback bar, which is lit in a tint while it is the one in force. */
export function TintedButton({
  tint,
  hint,
  className = '',
  ...buttonProps
}: ComponentProps<'button'> & { tint: string | false; hint: string }) {
  const look = tint ? `${tint} border-current/50 bg-current/8` : 'border-transparent text-muted hover:text-text-strong';
  return (
    <Tooltip text={hint}>
      <button
        type="button"
        {...buttonProps}
        className={`min-h-7 shrink-0 rounded-sm border px-2 text-sm font-medium whitespace-nowrap tabular-nums transition-colors disabled:opacity-45 ${look} ${className}`}
      />
    </Tooltip>
  );
}
