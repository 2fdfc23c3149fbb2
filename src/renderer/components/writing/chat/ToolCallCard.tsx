import { useState } from 'react';
import { asRecord, asText } from '../../../../shared/common/unknownValues';
import type { ToolCallInfo } from '../../../../shared/types/writing/chat';
import { QUESTION_TOOL } from '../../../../shared/writing/conversation';
import { useWritingStore } from '../../../stores/writingStore';
import { Note } from '../../shared/status/Note';
import { TONE_TEXT } from '../../shared/tones';

const STATUS_STYLES: Record<ToolCallInfo['status'], { mark: string; look: string }> = {
  pending: { mark: '○', look: TONE_TEXT.muted },
  executing: { mark: '...', look: `${TONE_TEXT.warning} motion-safe:animate-pulse` },
  completed: { mark: '✓', look: TONE_TEXT.success },
  failed: { mark: '✗', look: TONE_TEXT.danger },
};

const JsonBox = ({ label, value }: { label: string; value: unknown }) => (
  <div>
    <Note>{label}</Note>
    <pre className="max-h-32 overflow-auto rounded-sm bg-border/40 p-2 font-mono text-xs">
      {JSON.stringify(value, null, 2)}
    </pre>
  </div>
);

/** Its buttons went with the ghostwriter who waited for them. */
function LeftQuestion({ toolCall: { input, error } }: { toolCall: ToolCallInfo }) {
  const { question, context } = asRecord(input);
  return (
    <div className="space-y-1 border-t border-border p-2 wrap-anywhere whitespace-pre-wrap">
      <p className="font-serif text-text-strong">{asText(question)}</p>
      {asText(context) !== '' && <Note>{asText(context)}</Note>}
      <Note>
        {error ?? 'This was left without an answer. Write yours as a message, and your ghostwriter carries on.'}
      </Note>
    </div>
  );
}

export function ToolCallCard({ toolCall }: { toolCall: ToolCallInfo }) {
  const { name, input, status, result, error, durationMs } = toolCall;
  const { mark, look } = STATUS_STYLES[status] ?? STATUS_STYLES.pending;
  // A question that was left by closing the application, or for another series, is to be read here alone.
  const isAsked = useWritingStore(({ writingApprovals, selectedChapterId }) =>
    writingApprovals.some(({ sceneId }) => sceneId === selectedChapterId),
  );
  const isLeft = name === QUESTION_TOOL && (status === 'pending' || status === 'failed') && !isAsked;
  const [open, setOpen] = useState(false);
  return (
    <div className="rounded-sm border border-border">
      <button
        type="button"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
        className="flex w-full items-baseline gap-2 px-2 py-1 text-left text-xs text-muted hover:bg-border/40"
      >
        <span role="img" aria-label={status} className={`w-3 shrink-0 ${look}`}>
          {mark}
        </span>
        <span className="min-w-0 grow font-mono wrap-anywhere text-text">{name}</span>
        {durationMs !== undefined && <span className="tabular-nums">{`${durationMs}ms`}</span>}
        <span aria-hidden="true">{open ? '▲' : '▼'}</span>
      </button>
      {isLeft && <LeftQuestion toolCall={toolCall} />}
      {open && (
        <div className="space-y-2 border-t border-border p-2">
          <JsonBox label="Input:" value={input} />
          {result !== undefined && <JsonBox label="Result:" value={result} />}
          {error && <Note tone="danger">{`Error: ${error}`}</Note>}
        </div>
      )}
    </div>
  );
}
