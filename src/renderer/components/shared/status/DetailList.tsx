import { Fragment, type ReactNode } from 'react';

/** What is known of one thing, each under its name. A detail without a value is left out; 0 is a value. */
export function DetailList({ details }: { details: { label: string; value: ReactNode }[] }) {
  return (
    <dl className="grid grid-cols-[fit-content(40%)_minmax(0,1fr)] items-baseline gap-x-5 gap-y-1.5 text-sm @max-lg:gap-x-3">
      {details
        .filter(({ value }) => Boolean(value) || value === 0)
        .map(({ label, value }) => (
          <Fragment key={label}>
            <dt className="min-w-28 text-muted @max-lg:min-w-0">{label}</dt>
            <dd className="wrap-anywhere whitespace-pre-line text-text-strong">{value}</dd>
          </Fragment>
        ))}
    </dl>
  );
}
