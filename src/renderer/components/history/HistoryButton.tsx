import { History } from 'lucide-react';
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useWritingStore } from '../../stores/writingStore';
import { Button } from '../shared/buttons/Button';
import { ErrorBoundary } from '../shared/status/ErrorBoundary';
import { HistoryPanel } from './HistoryPanel';

/** Lays a record's History over the editor that the button stands in. What was typed there stays beneath it. */
export function HistoryButton({
  kind,
  subjectRef,
  name = subjectRef,
  onRestored,
}: {
  kind: string;
  subjectRef: string;
  name?: string;
  onRestored?(): void;
}) {
  const [opener, setOpener] = useState<HTMLElement | null>(null);
  const host = opener?.closest<HTMLElement>('[role=dialog]');

  function restored(): void {
    setOpener(null);
    void useWritingStore.getState().loadWorldData();
    onRestored?.();
  }

  return (
    <>
      <Button
        tone="quiet"
        icon={History}
        hint="Every save of this record since it was created"
        onClick={(event) => setOpener(event.currentTarget)}
      >
        History
      </Button>
      {opener && host && (
        <Overlay host={host} opener={opener} title={`History — ${name}`} onClose={() => setOpener(null)}>
          <HistoryPanel kind={kind} subjectRef={subjectRef} onRestored={restored} />
        </Overlay>
      )}
    </>
  );
}

function Overlay({
  host,
  opener,
  title,
  onClose,
  children,
}: {
  host: HTMLElement;
  opener: HTMLElement;
  title: string;
  onClose(): void;
  children: ReactNode;
}) {
  const backButton = useRef<HTMLButtonElement>(null);
  // The mark tells the editor that it is covered, and `page.css` to keep pointer and Tab key from what lies beneath.
  useLayoutEffect(() => {
    backButton.current?.focus();
    host.dataset.historyOpen = '1';
    return () => {
      delete host.dataset.historyOpen;
      // React gives the focus back to whatever had it before it drew.
      queueMicrotask(() => opener.focus());
    };
  }, [host, opener]);

  return createPortal(
    <section aria-label={title} data-history className="absolute inset-0 z-raised flex flex-col">
      <div className="flex items-center justify-between gap-4 border-b border-border px-6 py-4">
        <h2 className="truncate text-xl font-semibold text-text-strong">{title}</h2>
        <Button ref={backButton} onClick={onClose}>
          Back to editing
        </Button>
      </div>
      <div className="min-h-0 grow overflow-y-auto px-6 py-5">
        <ErrorBoundary name="This History">{children}</ErrorBoundary>
      </div>
    </section>,
    host,
  );
}
