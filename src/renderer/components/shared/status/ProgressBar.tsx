/** How far something has come. Without a total there is nothing to show. */
export function ProgressBar({ label, done, total }: { label: string; done: number; total: number }) {
  if (!(total > 0)) return null;
  const percent = Math.min(100, Math.max(0, Math.round((done / total) * 100)));
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuenow={percent}
      aria-valuemin={0}
      aria-valuemax={100}
      className="h-1 overflow-hidden rounded-full bg-border"
    >
      <div style={{ width: `${percent}%` }} className="h-full bg-accent transition-[width]" />
    </div>
  );
}
