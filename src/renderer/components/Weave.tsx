const STEP = 10;
const THREAD = 6;
const GAP = THREAD + 2;
const COLUMNS = 56;
const ROWS = 4;

/** Where a thread dives under its neighbours; every other one starts a step later. */
const woven = (at: number) => ({
  strokeWidth: THREAD,
  strokeDasharray: `${2 * STEP - GAP} ${GAP}`,
  strokeDashoffset: (at % 2) * STEP - GAP / 2,
});

/** Cloth on the loom, with the last thread half-way through. */
export function Weave() {
  return (
    <svg aria-hidden="true" className="w-full" viewBox={`0 0 ${COLUMNS * STEP} ${(ROWS + 1) * STEP}`}>
      {Array.from({ length: COLUMNS }, (_, at) => (
        <path
          key={at}
          d={`M${(at + 0.5) * STEP} ${-STEP / 2}v${(ROWS + 1.5) * STEP}`}
          {...woven(at + 1)}
          className="stroke-border"
        />
      ))}
      {Array.from({ length: ROWS }, (_, at) => (
        <path
          key={at}
          d={`M${-STEP / 2} ${(at + 0.5) * STEP}h${(at === ROWS - 1 ? COLUMNS * 0.4 : COLUMNS + 1) * STEP}`}
          {...woven(at)}
          className={at === ROWS - 1 ? 'stroke-accent' : 'stroke-border'}
        />
      ))}
    </svg>
  );
}
