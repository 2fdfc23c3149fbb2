import type { ReactNode } from 'react';
import { IconButton } from '../buttons/Button';

/** Stands after an item that an editor holds and has not stored. */
export const UnsavedTag = () => (
  <span className="font-sans text-xs whitespace-nowrap text-muted italic">not saved yet</span>
);

/** An entry of a short list in an editor, with the "×" that takes it out. */
export function StagedRow({ name, onRemove, children }: { name: string; onRemove(): void; children: ReactNode }) {
  return (
    <div className="flex items-center gap-2 rounded-sm border border-border py-1 pr-1 pl-3">
      <div className="min-w-0 grow font-serif wrap-anywhere text-text-strong">{children}</div>
      <IconButton small icon="×" label={`Remove “${name}”`} onClick={onRemove} />
    </div>
  );
}

/** A stored item that the editor's Save will delete, and the way to keep it after all. */
export function RemovedRow({ text, picture, onRestore }: { text: string; picture?: ReactNode; onRestore(): void }) {
  return (
    <div className="flex items-center gap-3 rounded-sm border border-dashed border-edge/60 py-1 pr-1 pl-3 text-muted">
      {picture && <div className="shrink-0 opacity-50">{picture}</div>}
      <s className="min-w-0 font-serif wrap-anywhere">{text}</s>
      <span className="grow text-xs whitespace-nowrap italic">removed when you Save</span>
      <IconButton small icon="↺" label="Keep it" onClick={onRestore} />
    </div>
  );
}
