const STEP = 10;
const THREAD = 6;
/** A thread leaves this much clear on both sides of the one it dives under. */
const CLEAR = 1;
const GAP = THREAD + 2 * CLEAR;
const COLUMNS = 56;
const ROWS = 4;

const upTo = (count: number): number[] => [...Array(count).keys()];

/** Every other thread dives under a step later. */
const woven = (place: number) => ({
  strokeWidth: THREAD,
  strokeDasharray: `${2 * STEP - GAP} ${GAP}`,
  strokeDashoffset: (place % 2) * STEP - GAP / 2,
});

/** Cloth on the loom, with the last thread half-way through. */
export function Weave() {
  const width = COLUMNS * STEP;
  const height = (ROWS + 1) * STEP;
  return (
    <svg aria-hidden="true" viewBox={`${CLEAR} ${CLEAR} ${width - 2 * CLEAR} ${height - 2 * CLEAR}`}>
      {upTo(COLUMNS).map((column) => (
        <path
          key={column}
          d={`M${(column + 0.5) * STEP} ${-STEP / 2}v${height + STEP / 2}`}
          {...woven(column + 1)}
          className="stroke-border"
        />
      ))}
      {upTo(ROWS).map((row) => (
        <path
          key={row}
          d={`M${-STEP / 2} ${(row + 0.5) * STEP}h${row === ROWS - 1 ? width * 0.4 : width + STEP}`}
          {...woven(row)}
          className={row === ROWS - 1 ? 'stroke-accent' : 'stroke-border'}
        />
      ))}
    </svg>
  );
}
