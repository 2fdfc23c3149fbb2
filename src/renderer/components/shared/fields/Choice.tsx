import { ChevronDown } from 'lucide-react';
import { groupBy } from '../../../../shared/common/groupBy';
import { CONTROL_BOX, Labelled, type LabelledProps } from './Labelled';

export interface Option<Value extends string = string> {
  value: Value;
  label: string;
  disabled?: boolean;
}

/** The options of a table of words. Not for keys that are numbers: a record puts those in an order of its own. */
export const optionsOf = <Value extends string>(words: Record<Value, string>): Option<Value>[] =>
  Object.entries<string>(words).map(([value, label]) => ({ value: value as Value, label }));

export interface ChoiceProps<Value extends string, Extra = unknown> extends LabelledProps {
  value: Value;
  options: readonly (Option<Value> & Extra)[];
  onChange(value: Value): void;
}

const QUIET_BOX = 'field-sizing-content min-h-8 rounded-sm bg-bg pl-2 font-serif text-text-strong hover:bg-surface';
const SMALL_BOX = 'min-h-7 rounded-sm border border-edge bg-bg pl-2 text-sm text-text-strong disabled:opacity-50';

/** One of some, in a list that drops down. Options of one `group` stand together under its name. */
export function Choice<Value extends string>({
  value,
  options,
  onChange,
  quiet = false,
  small = false,
  wide = false,
  ...labelled
}: ChoiceProps<Value, { group?: string }> & {
  /** Has no frame, and reads as the name of what is chosen. */
  quiet?: boolean;
  /** For a row of a list. */
  small?: boolean;
  /** As wide as a `Field`, whatever its options: for several that stand one under the other. */
  wide?: boolean;
}) {
  const look = quiet ? QUIET_BOX : small ? SMALL_BOX : CONTROL_BOX;
  return (
    <Labelled {...labelled}>
      {(control) => (
        <div className={`relative max-w-full ${wide ? 'grid grid-cols-1' : 'w-fit'}`}>
          <select
            {...control}
            autoComplete="off"
            value={value}
            onChange={(event) => onChange(event.target.value as Value)}
            className={`${look} ${small ? 'min-h-7! py-0! pl-2! text-sm!' : ''} block max-w-full appearance-none truncate pr-8`}
          >
            {/* The browser would show the first option in its place, as if that had been chosen. */}
            {!options.some((option) => option.value === value) && (
              <option value={value} disabled>
                {value && `${value} (not in list)`}
              </option>
            )}
            {[...groupBy(options, ({ group }) => group ?? '')].map(([group, members]) =>
              group === '' ? (
                members.map(drawOption)
              ) : (
                <optgroup key={group} label={group}>
                  {members.map(drawOption)}
                </optgroup>
              ),
            )}
          </select>
          <ChevronDown className="pointer-events-none absolute top-1/2 right-2 -translate-y-1/2 text-sm text-muted" />
        </div>
      )}
    </Labelled>
  );
}

const drawOption = ({ value, label, disabled }: Option) => (
  <option key={value} value={value} disabled={disabled}>
    {label}
  </option>
);
