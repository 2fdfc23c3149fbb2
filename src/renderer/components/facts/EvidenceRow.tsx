import { useState } from 'react';
import { inQuotes } from '../../../shared/common/inQuotes';
import { isVerbatim } from '../../../shared/facts/evidence';
import type { EvidenceContext } from '../../../shared/types/facts/citation';
import type { FactEvidence } from '../../../shared/types/facts/facts';
import { useAction } from '../../hooks/useAction';
import { Button } from '../shared/buttons/Button';
import { CopyButton } from '../shared/buttons/CopyButton';
import { Badge } from '../shared/status/Chip';
import { Failure } from '../shared/status/Failure';
import { Note } from '../shared/status/Note';

/** One passage that supports a fact, and on request the text around it. */
export function EvidenceRow({ evidence, onUseQuote }: { evidence: FactEvidence; onUseQuote?(quote: string): void }) {
  const { id, quote, locator, charStart, charEnd } = evidence;
  const [open, setOpen] = useState(false);
  const [context, setContext] = useState<EvidenceContext | null>(null);
  const resolve = useAction(async () => setContext(await taleweft.bible.evidenceContext(id)));

  function toggle(): void {
    setOpen(!open);
    if (!open && !context) void resolve.run();
  }

  return (
    <div className="space-y-1.5 border-l-2 border-border pl-3">
      <p className="font-serif wrap-anywhere italic">{inQuotes(quote)}</p>
      <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
        {isVerbatim(locator) ? (
          <Badge tone="success" hint="The quote itself was located in the source: this span pins the passage.">
            exact
          </Badge>
        ) : (
          <Badge
            tone="warning"
            hint="The quote could NOT be located, so this points at the surrounding passage (~2000 characters), not the sentence."
          >
            approximate — surrounding passage, not the sentence
          </Badge>
        )}
        {charStart !== null && charEnd !== null && (
          <span className="text-xs text-muted tabular-nums">{`${charStart}–${charEnd}`}</span>
        )}
        <span className="ml-auto flex flex-wrap">
          <Button small tone="quiet" aria-expanded={open} onClick={toggle}>
            {open ? 'Hide source' : 'Show in source ▸'}
          </Button>
          <CopyButton small tone="quiet" text={quote} />
          {onUseQuote && (
            <Button small tone="accent" onClick={() => onUseQuote(quote)}>
              Use in my note
            </Button>
          )}
        </span>
      </div>
      {open && <Failure sentence={resolve.failure} onRetry={() => resolve.run()} />}
      {open && !resolve.failure && (
        <div className="space-y-1.5 rounded-sm bg-bg p-3">
          {context ? <Source context={context} claimed={quote} /> : <Note>Resolving…</Note>}
        </div>
      )}
    </div>
  );
}

function Source({ context, claimed }: { context: EvidenceContext; claimed: string }) {
  if (!context.resolved) {
    return (
      <>
        <Note tone="warning">⚠ Could not verify this citation.</Note>
        <Note tone="plain">{context.unresolvedReason}</Note>
        <Note>
          What was claimed: <span className="font-serif">{inQuotes(claimed)}</span>
        </Note>
      </>
    );
  }
  return (
    <>
      {context.documentTitle && <Note>{context.documentTitle}</Note>}
      <p className="font-mono text-xs leading-relaxed wrap-anywhere whitespace-pre-wrap">
        …{context.before}
        <mark className="bg-accent/30 text-text-strong">{context.quote}</mark>
        {context.after}…
      </p>
    </>
  );
}
