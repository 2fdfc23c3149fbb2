import { RadioGroup } from 'radix-ui';
import type { ReactNode } from 'react';
import type { ChoiceProps } from './Choice';
import { Labelled } from './Labelled';

const FILE_ROW = 'w-full px-3 wrap-anywhere hover:bg-border/40 aria-checked:bg-accent/10';

/** One of a few that each need a sentence, one under the other. */
export function Radios<Value extends string>({
  value,
  options,
  onChange,
  files = false,
  ...labelled
}: ChoiceProps<Value, { note?: ReactNode }> & {
  /** The options are files: each is a whole row with its name in the monospace, and the chosen row is tinted. */
  files?: boolean;
}) {
  return (
    <Labelled {...labelled}>
      {(control) => (
        <RadioGroup.Root {...control} value={value} onValueChange={(chosen) => onChange(chosen as Value)}>
          {options.map((option) => (
            <RadioGroup.Item
              key={option.value}
              value={option.value}
              disabled={option.disabled}
              className={`flex items-start gap-3 rounded-sm py-1.5 text-left text-sm disabled:opacity-50 ${files ? FILE_ROW : ''}`}
            >
              <span className="mt-0.5 grid size-4 shrink-0 place-items-center rounded-full border border-edge">
                <RadioGroup.Indicator className="size-2 rounded-full bg-accent" />
              </span>
              <span>
                <span className={`block font-medium ${files ? 'font-mono' : ''}`}>{option.label}</span>
                {option.note && <span className="block text-muted">{option.note}</span>}
              </span>
            </RadioGroup.Item>
          ))}
        </RadioGroup.Root>
      )}
    </Labelled>
  );
}
