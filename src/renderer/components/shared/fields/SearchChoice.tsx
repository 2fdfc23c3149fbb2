import { Check, ChevronDown } from 'lucide-react';
import { Popover } from 'radix-ui';
import { type KeyboardEvent, useId, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { groupBy } from '../../../../shared/common/groupBy';
import { filterList, type ListNoun, listFilterSentence } from '../../../../shared/common/listSearch';
import { POPUP } from '../buttons/Menu';
import { rowAfterKey } from '../lists/rowMoves';
import { useRowsInView } from '../lists/useRowsInView';
import type { ChoiceProps, Option } from './Choice';
import { CONTROL_BOX, Labelled } from './Labelled';

type Grouped = Option & { group?: string };

/** `Choice` for thousands of names: the author types a few letters and picks from what is left. */
export function SearchChoice<Value extends string>({
  value,
  options,
  onChange,
  noun,
  placeholder = 'Choose…',
  wide = false,
  ...labelled
}: ChoiceProps<Value, { group?: string }> & {
  noun: ListNoun /** Stands there while nothing is chosen. */;
  placeholder?: string;
  /** As wide as a `Field`. */
  wide?: boolean;
}) {
  /** Null while it is closed. */
  const [query, setQuery] = useState<string | null>(null);
  const chosen = options.find((option) => option.value === value);

  function openByKey(event: KeyboardEvent): void {
    const isLetter = /^\S$/u.test(event.key) && !event.ctrlKey && !event.metaKey;
    if (!isLetter && event.key !== 'ArrowDown') return;
    event.preventDefault();
    setQuery((typed) => (typed ?? '') + (isLetter ? event.key : ''));
  }

  function choose(option: Option): void {
    setQuery(null);
    if (option.value !== value) onChange(option.value as Value);
  }

  return (
    <Labelled {...labelled}>
      {(control) => (
        // Inside a dialog only a modal popover may scroll.
        <Popover.Root modal open={query !== null} onOpenChange={(open) => setQuery(open ? '' : null)}>
          <Popover.Trigger
            {...control}
            role="combobox"
            onKeyDown={openByKey}
            className={`${CONTROL_BOX} flex ${wide ? 'w-full' : 'w-80'} max-w-full items-center justify-between gap-2 pr-2 text-left`}
          >
            <span className={`truncate ${value ? 'font-serif' : chosen ? '' : 'text-muted'}`}>
              {chosen?.label ?? (value ? `${value} (not in list)` : placeholder)}
            </span>
            <ChevronDown className="text-sm text-muted" />
          </Popover.Trigger>
          <Popover.Portal>
            <Popover.Content
              align="start"
              sideOffset={4}
              collisionPadding={8}
              aria-labelledby={control['aria-labelledby']}
              onOpenAutoFocus={goOnTyping}
              className={`${POPUP} flex h-[min(19rem,var(--radix-popover-content-available-height))] w-(--radix-popover-trigger-width) min-w-64 flex-col gap-1.5`}
            >
              <Search {...{ options, value, noun }} query={query ?? ''} onQuery={setQuery} onChoose={choose} />
            </Popover.Content>
          </Popover.Portal>
        </Popover.Root>
      )}
    </Labelled>
  );
}

/** The popover by itself would mark the letter that opened it, and the next one would replace it. */
function goOnTyping(event: Event): void {
  event.preventDefault();
  const box = (event.target as HTMLElement).querySelector('input');
  box?.focus({ preventScroll: true });
  box?.setSelectionRange(box.value.length, box.value.length);
}

/** Where Enter would land: on the name typed in full, although "Anna" stands below "Annabel"; else on what is chosen. */
function firstOffered(rows: readonly Option[], query: string, value: string): number {
  const typed = query.trim().toLowerCase();
  const best = rows.findIndex((row) => (typed === '' ? row.value === value : row.label.toLowerCase() === typed));
  return Math.max(0, best);
}

function Search({
  options,
  value,
  noun,
  query,
  onQuery,
  onChoose,
}: {
  options: readonly Grouped[];
  value: string;
  noun: ListNoun;
  query: string;
  onQuery(query: string): void;
  onChoose(option: Option): void;
}) {
  const id = useId();
  const list = useRef<HTMLDivElement>(null);
  const inGroups = useMemo(() => [...groupBy(options, ({ group }) => group ?? '').values()].flat(), [options]);
  const slice = useMemo(() => filterList(inGroups, query, ({ label }) => [label]), [inGroups, query]);
  const { rows } = slice;
  const keys = useMemo(() => rows.map((row) => row.value), [rows]);

  const [moved, setMoved] = useState<{ query: string; index: number } | null>(null);
  const firstIndex = useMemo(() => firstOffered(rows, query, value), [rows, query, value]);
  const current = moved?.query === query ? Math.min(moved.index, rows.length - 1) : firstIndex;
  const view = useRowsInView(list, keys, current);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new current row scrolls, not every drawing
  useLayoutEffect(() => {
    // The popover finds its place and height a moment after it appears.
    const frame = requestAnimationFrame(() => view.reveal(current));
    return () => cancelAnimationFrame(frame);
  }, [current, query]);

  function choose(option: Option | undefined): void {
    if (option && !option.disabled) onChoose(option);
  }

  function press(event: KeyboardEvent): void {
    // Home and End belong to the text as long as there is one.
    if (event.nativeEvent.isComposing || (query !== '' && ['Home', 'End'].includes(event.key))) return;
    const index = rowAfterKey(event.key, current, rows.length, view.rowsPerPage);
    if (index !== undefined) setMoved({ query, index });
    else if (event.key === 'Enter') choose(rows[current]);
    else return;
    event.preventDefault();
    event.stopPropagation();
  }

  return (
    <>
      <input
        type="search"
        role="combobox"
        autoComplete="off"
        spellCheck={false}
        aria-label={`Search ${noun.many}`}
        aria-expanded={rows.length > 0}
        aria-controls={id}
        aria-autocomplete="list"
        aria-activedescendant={rows[current] && `${id}-${current}`}
        placeholder={`Search ${noun.many}…`}
        value={query}
        onChange={(event) => onQuery(event.target.value)}
        onKeyDown={press}
        className={`${CONTROL_BOX} w-full shrink-0`}
      />
      <p role="status" className="px-2 text-sm text-muted empty:hidden">
        {rows.length === 0 && listFilterSentence(options.length === 0 ? { ...slice, reason: 'empty' } : slice, noun)}
      </p>
      <div id={id} role="listbox" aria-label={noun.many} hidden={rows.length === 0} className="min-h-0 overflow-y-auto">
        <div ref={list} style={view.style} className="flow-root">
          {view.drawn.map(({ index, marginTop }) => {
            const option = rows[index] as Grouped;
            return (
              <div key={option.value} ref={view.measure} data-index={index} style={{ marginTop }}>
                {option.group && option.group !== rows[index - 1]?.group && (
                  <p aria-hidden="true" className="px-2 pt-2 pb-0.5 text-xs font-semibold text-muted">
                    {option.group}
                  </p>
                )}
                {/* biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/useFocusableInteractive: the keys stay with the search box */}
                <div
                  id={`${id}-${index}`}
                  role="option"
                  aria-selected={index === current}
                  aria-disabled={option.disabled}
                  aria-description={option.group}
                  aria-posinset={index + 1}
                  aria-setsize={rows.length}
                  onMouseDown={(event) => event.preventDefault()}
                  onClick={() => choose(option)}
                  className={`${option.value && 'font-serif'} flex cursor-pointer items-center justify-between gap-2 rounded-sm px-2 py-1 wrap-anywhere text-text-strong hover:bg-border/40 aria-disabled:opacity-45 aria-selected:bg-border`}
                >
                  {option.label}
                  {option.value === value && <Check className="text-sm text-accent" />}
                </div>
              </div>
            );
          })}
        </div>
      </div>
    </>
  );
}
