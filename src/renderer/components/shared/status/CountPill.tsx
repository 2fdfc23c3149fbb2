/** How many wait somewhere; nothing waiting shows nothing. */
export function CountPill({ count = 0, title }: { count?: number; title?: string }) {
  if (count <= 0) return null;
  return (
    <span
      title={title}
      className="rounded-full bg-accent/10 px-2 text-xs leading-4 font-semibold text-accent tabular-nums"
    >
      {count.toLocaleString()}
    </span>
  );
}
