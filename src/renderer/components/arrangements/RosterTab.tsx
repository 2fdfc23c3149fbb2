import { NOT_IN_ARRANGEMENT_LABEL } from '../../../shared/types/arrangement';
import { type RosterEntry, SECTION_NOUN_PLURAL, sectionOriginLabel } from '../../../shared/types/section';
import { Button } from '../shared/Button';

/** Every chapter and variant of the book, in an order that no arrangement moves, with its place in this one. */
export function RosterTab({
  roster,
  addable,
  onAdd,
}: {
  roster: RosterEntry[];
  addable: Set<string>;
  onAdd(chapterId: string): void;
}) {
  if (roster.length === 0)
    return <p className="text-muted">{`There are no ${SECTION_NOUN_PLURAL.toLowerCase()} here yet.`}</p>;
  return (
    <ul>
      {roster.map((entry) => {
        const { chapterId, title, position, depth, branchReason, origin } = entry;
        return (
          <li
            key={chapterId}
            style={{ paddingLeft: `${depth * 1.25}rem` }}
            className="flex min-h-12 items-center gap-3 border-b border-border py-1.5"
          >
            <span className="w-6 shrink-0 text-right text-sm text-muted tabular-nums">{position ?? '—'}</span>
            <span className="min-w-0 grow">
              <span
                className={`block truncate font-serif ${position === null ? '' : 'text-text-strong'}`}
                title={title}
              >
                {title}
              </span>
              <span className="block text-xs text-muted">
                {[
                  branchReason === '' ? sectionOriginLabel(origin) : `variant — ${branchReason}`,
                  ...(position === null ? [NOT_IN_ARRANGEMENT_LABEL] : []),
                ].join(' · ')}
              </span>
            </span>
            {addable.has(chapterId) && <Button onClick={() => onAdd(chapterId)}>Add</Button>}
          </li>
        );
      })}
    </ul>
  );
}
