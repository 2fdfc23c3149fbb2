/** Any point between two ends. The arrow keys move it by a hundredth of the way. */
export function Slider({
  label,
  min,
  max,
  value,
  onChange,
}: {
  /** Only a screen reader gets it. */
  label: string;
  min: number;
  max: number;
  value: number;
  onChange(value: number): void;
}) {
  return (
    <input
      type="range"
      aria-label={label}
      min={min}
      max={max}
      step="any"
      value={value}
      onChange={({ target }) => onChange(target.valueAsNumber)}
      className="h-7 w-full min-w-32 grow basis-32 cursor-pointer accent-accent"
    />
  );
}
