import type { ReactNode } from 'react';
import { Caption } from '../../shared/layout/Caption';

/** A part of a dialog that is only read, under a small heading. */
export const Titled = ({ title, children }: { title: string; children: ReactNode }) => (
  <div className="space-y-1">
    <Caption>{title}</Caption>
    {children}
  </div>
);

export const Bullets = ({ lines }: { lines: readonly string[] }) => (
  <ul className="list-disc space-y-1 pl-5 text-sm wrap-anywhere">
    {[...new Set(lines)].map((line) => (
      <li key={line}>{line}</li>
    ))}
  </ul>
);
