const STEPS = [
  { key: 'planning', label: 'Planning' },
  { key: 'concept', label: 'Concept' },
  { key: 'outline', label: 'Outline' },
  { key: 'drafting', label: 'Drafting' },
  { key: 'revision', label: 'Revision' },
  { key: 'final', label: 'Final' },
];

/** Where a chapter stands among the steps of its writing. */
export function ChapterStatusBar({ currentStatus }: { currentStatus: string }) {
  const current = STEPS.findIndex(({ key }) => key === currentStatus);
  const highlight = `bg-current/12 font-semibold ${currentStatus === 'planning' ? 'text-info-text' : 'text-accent'}`;
  const lookOf = (index: number) => (index === current ? highlight : index < current ? 'text-accent' : 'text-muted');
  return (
    <ol aria-label="Writing steps" className="flex flex-wrap items-center gap-y-1 text-xs">
      {STEPS.map(({ key, label }, index) => (
        <li key={key} aria-current={index === current ? 'step' : undefined} className="flex items-center">
          <span className={`rounded-sm px-1 py-1 ${lookOf(index)}`}>{label}</span>
          {index < STEPS.length - 1 && (
            <span className={`h-px w-2 ${index < current - 1 ? 'bg-accent' : 'bg-border'}`} />
          )}
        </li>
      ))}
    </ol>
  );
}
