import type { ComponentProps } from 'react';

/** One line of the rail. The current one carries a brass thread, which in a group runs over the group's rule. */
export function RailRow({
  current,
  children,
  className = '',
  ...buttonProps
}: ComponentProps<'button'> & { current: boolean | 'page' }) {
  return (
    <button
      type="button"
      aria-current={current || undefined}
      {...buttonProps}
      className={`relative block w-full rounded-sm text-left text-sm hover:bg-border/40 hover:text-text-strong ${current ? 'font-semibold text-text-strong' : ''} ${className}`}
    >
      {current && <span className="absolute inset-y-0 -left-px w-[0.1875rem] bg-accent" />}
      <span className="flex items-baseline gap-2 py-1 pr-2 pl-3">{children}</span>
    </button>
  );
}
