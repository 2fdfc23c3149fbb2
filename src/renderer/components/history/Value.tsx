import { listChanges, shownValue } from '../../../shared/history/savedValues';
import { TONE_TEXT } from '../shared/tones';

/** Stands where a value or a passage would. */
export const Absent = ({ children = 'empty' }: { children?: string }) => (
  <span className="font-sans text-sm text-muted italic">{children}</span>
);

/** What the author wrote, with its line breaks. */
export const ValueText = ({ text }: { text: string }) => (
  <p className="font-serif wrap-anywhere whitespace-pre-wrap text-text-strong">{text || <Absent />}</p>
);

/** One field of a saved record. */
export function Value({ v, selfName, field }: { v: unknown; selfName: string; field?: string }) {
  const display = shownValue(v, selfName, field);
  if (display.kind !== 'list') return <ValueText text={display.kind === 'text' ? display.text : ''} />;
  return <Bullets items={display.items} className="font-serif text-text-strong" />;
}

export const Bullets = ({ items, className }: { items: string[]; className: string }) => (
  <ul className={`list-disc pl-4 wrap-anywhere marker:text-muted ${className}`}>
    {items.map((item, at) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: two items may read the same, and none ever moves
      <li key={at}>{item}</li>
    ))}
  </ul>
);

/** What a save did to a list. */
export function ListDiff({ from, to, selfName }: { from: unknown; to: unknown; selfName: string }) {
  const { added = [], removed = [], changed = [] } = listChanges(from, to, selfName) ?? {};
  const lines = [
    ...added.map((text) => ({ look: TONE_TEXT.success, words: `+ Added: ${text}` })),
    ...removed.map((text) => ({ look: TONE_TEXT.danger, words: `− Removed: ${text}` })),
    ...changed.map((pair) => ({
      look: '',
      words: (
        <>
          ~ Changed: {pair.before} <span className="text-muted">→</span> {pair.after}
        </>
      ),
    })),
  ];
  if (lines.length === 0) return null;
  return (
    <ul className="mt-1 text-sm wrap-anywhere">
      {lines.map(({ look, words }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two lines may read the same, and none ever moves
        <li key={at} className={look}>
          {words}
        </li>
      ))}
    </ul>
  );
}
