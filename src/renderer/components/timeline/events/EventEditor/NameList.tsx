import { memo, useLayoutEffect, useRef } from 'react';
import { Choice } from '../../../shared/fields/Choice';

interface NameListProps {
  label: string;
  /** The first entry, whose value is the empty text. */
  none: string;
  names: readonly string[];
  value: string;
}

const List = memo(({ label, none, names, value, onChange }: NameListProps & { onChange(name: string): void }) => (
  <div title={value || undefined} className="min-w-0">
    <Choice
      wide
      hideLabel
      label={label}
      value={value}
      options={[{ value: '', label: none }, ...names.map((name) => ({ value: name, label: name }))]}
      onChange={onChange}
    />
  </div>
));

/** The drop-down under a search box. It may hold thousands, so a letter typed elsewhere in the form doesn't draw it again. */
export function NameList({ onChange, ...list }: NameListProps & { onChange(name: string): void }) {
  const latest = useRef(onChange);
  useLayoutEffect(() => {
    latest.current = onChange;
  });
  const pick = useRef((name: string) => latest.current(name));
  return <List {...list} onChange={pick.current} />;
}
