/*
 * Draws two rows of joined options: one where a single option is chosen, and one where several can
 * be on at once. Both take the chosen state from the caller and hand each change back, so nothing
 * is remembered here. `Labelled` passes its child function the props that tie the label to the
 * control, and these are spread on the Radix root. Both rows draw their options with the same base
 * classes and the same label-and-count pair.
 */
import { RadioGroup, ToggleGroup } from 'radix-ui';
import { Tooltip } from '../status/Tooltip';
import type { ChoiceProps, Option } from './Choice';
import { Labelled, type LabelledProps } from './Labelled';

type Counted = { count?: number };

/**
 * The base look of one option. Where a row needs another padding or weight, its class ends in `!`,
 * as `px-2.5!` does against `px-3` here: the order of names in a class attribute doesn't decide
 * which wins.
 */
const SEGMENT =
  'inline-flex items-center justify-center gap-2 rounded-sm px-3 text-sm font-medium text-muted tabular-nums hover:text-text-strong disabled:opacity-45';

/**
 * A count of 0 is shown; only an undefined one is left out. The space before the number keeps the
 * two apart when read as text, since the gap between them is only visual.
 */
const Words = ({ label, count }: Option & Counted) => (
  <>
    {label}
    {count !== undefined && <span className="text-xs font-normal">{` ${count.toLocaleString()}`}</span>}
  </>
);

/** One of a few that all stand side by side, each with its count where it has one. */
export function Segments<Value extends string>({
  value,
  options,
  onChange,
  quiet = false,
  ...labelled
}: ChoiceProps<Value, Counted & { hint?: string }> & {
  /** For many over a list, which they must not outweigh. */
  quiet?: boolean;
}) {
  return (
    <Labelled {...labelled}>
      {(control) => (
        <RadioGroup.Root
          {...control}
          orientation="horizontal"
          value={value}
          onValueChange={(chosen) => onChange(chosen as Value)}
          className={`flex w-fit flex-wrap ${quiet ? '' : 'rounded-sm border border-edge/60'}`}
        >
          {options.map((option) => (
            <Tooltip key={option.value} text={option.hint}>
              <RadioGroup.Item
                value={option.value}
                disabled={option.disabled}
                className={`${SEGMENT} ${quiet ? 'min-h-7 px-2.5! font-normal!' : 'min-h-8.5 min-w-14'} rounded-b-none border-y-[0.125rem] border-transparent aria-checked:border-b-accent aria-checked:bg-border/60 aria-checked:text-text-strong`}
              >
                <Words {...option} />
              </RadioGroup.Item>
            </Tooltip>
          ))}
        </RadioGroup.Root>
      )}
    </Labelled>
  );
}

/** Any of a few that all stand side by side: the filters over a list. */
export function Toggles<Value extends string>({
  values,
  options,
  onChange,
  small = false,
  ...labelled
}: LabelledProps & {
  /** For many in a narrow pane. */
  small?: boolean;
  values: readonly Value[];
  options: readonly (Option<Value> & Counted)[];
  /**
   * Gets the whole new list, not the option that was pressed. With `['a']` on, pressing b gives
   * `['a', 'b']`, and pressing a gives `[]`.
   */
  onChange(values: Value[]): void;
}) {
  return (
    <Labelled {...labelled}>
      {(control) => (
        <ToggleGroup.Root
          {...control}
          type="multiple"
          value={[...values]}
          onValueChange={(chosen) => onChange(chosen as Value[])}
          className={`flex flex-wrap ${small ? 'gap-1' : 'gap-2'}`}
        >
          {options.map((option) => (
            <ToggleGroup.Item
              key={option.value}
              value={option.value}
              disabled={option.disabled}
              className={`${SEGMENT} ${small ? 'min-h-6 gap-1! px-2! text-xs! font-normal! aria-pressed:border-transparent' : 'min-h-9'} border border-dashed border-edge/60 aria-pressed:border-solid aria-pressed:bg-border/60 aria-pressed:text-text-strong`}
            >
              <Words {...option} />
            </ToggleGroup.Item>
          ))}
        </ToggleGroup.Root>
      )}
    </Labelled>
  );
}
