import { Search, X } from 'lucide-react';
import { useRef } from 'react';
import { isInertQuery } from '../../../../shared/common/listSearch';
import { IconButton } from '../buttons/Button';
import { CONTROL_BOX } from '../fields/Labelled';

/** The search box above a list, with what the search hides beneath it: `<ListSearch {...useListSearch(…).box} />`. */
export function ListSearch({
  label,
  placeholder,
  value,
  onChange,
  summary,
  tone = 'normal',
}: {
  label: string;
  placeholder: string;
  value: string;
  onChange(value: string): void;
  summary?: string | null;
  tone?: 'normal' | 'empty';
}) {
  const box = useRef<HTMLInputElement>(null);
  const isSearching = !isInertQuery(value);
  function clear(): void {
    onChange('');
    box.current?.focus();
  }
  return (
    <div className="min-w-0 grow">
      <div className="relative flex items-center">
        <Search className="pointer-events-none absolute left-2.5 text-sm text-muted" />
        <input
          ref={box}
          type="search"
          autoComplete="off"
          spellCheck={false}
          aria-label={label}
          placeholder={placeholder}
          value={value}
          onChange={(event) => onChange(event.target.value)}
          className={`${CONTROL_BOX} w-full pl-8 text-ellipsis ${value ? 'pr-9' : ''}`}
        />
        {isSearching && <IconButton small icon={X} label="Clear search" onClick={clear} className="absolute right-1" />}
      </div>
      <p role="status" className={`text-sm not-empty:pt-1.5 ${tone === 'empty' ? 'text-warning-text' : 'text-muted'}`}>
        {isSearching && summary}
      </p>
    </div>
  );
}
