import { RadioGroup } from 'radix-ui';
import { useId } from 'react';
import type { ChoiceProps } from './Choice';

/** One of a few that all stand side by side, with the name of the question above. */
export function Segments<Value extends string>({ label, value, options, onChange }: ChoiceProps<Value>) {
  const id = useId();
  return (
    <div className="space-y-1.5">
      <p id={id} className="text-sm font-medium">
        {label}
      </p>
      <RadioGroup.Root
        aria-labelledby={id}
        orientation="horizontal"
        value={value}
        onValueChange={(chosen) => onChange(chosen as Value)}
        className="flex w-fit flex-wrap rounded-sm border border-edge/60"
      >
        {Object.entries<string>(options).map(([option, words]) => (
          <RadioGroup.Item
            key={option}
            value={option}
            className="min-h-9 min-w-16 border-b-[0.125rem] border-transparent px-3 text-sm font-medium text-muted tabular-nums hover:text-text-strong data-[state=checked]:border-accent data-[state=checked]:bg-border/60 data-[state=checked]:text-text-strong"
          >
            {words}
          </RadioGroup.Item>
        ))}
      </RadioGroup.Root>
    </div>
  );
}
