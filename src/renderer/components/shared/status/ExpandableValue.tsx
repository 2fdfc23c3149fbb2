import { useState } from 'react';
import { controlDisplay } from '../../../../shared/app/controlDisplay';
import { Tooltip } from './Tooltip';

/** A value in a row of controls, cut to a width so that it pushes none of them away. A click shows a long one whole. */
export function ExpandableValue({
  value,
  capRem,
  name,
  className = '',
}: {
  value: string;
  capRem: number;
  /** What the value is, for a screen reader. */
  name: string;
  className?: string;
}) {
  const [expanded, setExpanded] = useState(false);
  const { maxRem, mayExpand, full } = controlDisplay(value, capRem, expanded);
  const style = maxRem === null ? undefined : { maxWidth: `${maxRem}rem` };
  const look = `inline-block align-bottom ${expanded ? 'wrap-anywhere' : 'truncate'} ${className}`;
  if (!mayExpand) {
    return (
      <span title={full} style={style} className={look}>
        {full}
      </span>
    );
  }
  return (
    <Tooltip text={`${full} — ${expanded ? 'click to collapse' : 'click to show it all'}`}>
      <button
        type="button"
        aria-expanded={expanded}
        aria-label={`${name}: ${full}`}
        onClick={() => setExpanded(!expanded)}
        style={style}
        className={`${look} text-left underline decoration-muted decoration-dotted underline-offset-4 hover:decoration-text-strong`}
      >
        {full}
      </button>
    </Tooltip>
  );
}
