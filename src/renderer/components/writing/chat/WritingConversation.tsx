import { type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react';
import { scrollBehaviour } from '../../../appearance';
import { useAction } from '../../../hooks/useAction';
import { idOfOpenSeries } from '../../../stores/seriesStore';
import { messageBox, returnUnsentText, useUnsentText } from '../../../stores/unsentTexts';
import { useWritingStore } from '../../../stores/writingStore';
import { Button } from '../../shared/buttons/Button';
import { Field } from '../../shared/fields/Field';
import { Stack } from '../../shared/layout/Stack';
import { Failure } from '../../shared/status/Failure';
import { Empty } from '../../shared/status/Loaded';
import { Loading } from '../../shared/status/Loading';
import { Note } from '../../shared/status/Note';
import { ApprovalCard } from './ApprovalCard';
import { MessageBubble } from './MessageBubble';

interface WritingConversationProps {
  chapterId: string;
  isPlanning: boolean;
  /** What a chapter in planning shows until its first message. */
  planningPanel?: ReactNode;
}

export function WritingConversation({ chapterId, isPlanning, planningPanel }: WritingConversationProps) {
  const { writingMessages, writingApprovals, isWriting, isThinking, historyLoading, historyFailure, ...store } =
    useWritingStore();
  const area = useRef<HTMLDivElement>(null);
  const hasContent = writingMessages.length + writingApprovals.length > 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever arrives is brought into view
  useEffect(() => {
    if (!hasContent) return;
    area.current?.parentElement?.scrollIntoView({ block: 'nearest' });
    area.current?.scrollTo({ top: area.current.scrollHeight, behavior: scrollBehaviour() });
  }, [writingMessages, writingApprovals]);

  // A note of what went wrong with the first message begins no conversation.
  const isEmpty = !writingMessages.some(({ role }) => role === 'user') && !historyLoading && historyFailure === null;
  return (
    <section aria-label="Conversation" className="scroll-mb-6 space-y-3">
      <header className="flex items-baseline justify-between gap-3">
        <h2 className="font-semibold text-text-strong">Writer's Room</h2>
        <span role="status" className="text-sm text-accent motion-safe:animate-pulse">
          {isThinking && 'Writing...'}
        </span>
      </header>
      <div
        ref={area}
        role="log"
        className={`relative space-y-3 ${hasContent ? 'max-h-[55dvh] overflow-y-auto pr-2' : ''}`}
      >
        {historyLoading && <Loading />}
        <Failure sentence={historyFailure} onRetry={() => store.loadHistory(chapterId)} />
        {isEmpty && ((isPlanning && planningPanel) || <Invitation isPlanning={isPlanning} />)}
        {writingMessages.map((message) => (
          <MessageBubble key={message.id} message={message} />
        ))}
        {writingApprovals.map((approval) => (
          <Stack key={approval.id}>
            {approval.sceneId !== chapterId && (
              <Note tone="info">
                Asked in another chapter.{' '}
                <Button tone="link" onClick={() => store.loadHistory(approval.sceneId)}>
                  Show that conversation
                </Button>
              </Note>
            )}
            <ApprovalCard approval={approval} onRespond={store.approveRequest} />
          </Stack>
        ))}
      </div>
      <SendForm chapterId={chapterId} isWriting={isWriting} onSend={(text) => store.sendMessage(chapterId, text)} />
    </section>
  );
}

function Invitation({ isPlanning }: { isPlanning: boolean }) {
  const [line, hint] = isPlanning
    ? ['Chapter Creator', 'Your ghostwriter is reading the story bible to suggest ideas for this chapter…']
    : [
        'Start writing with your ghostwriter.',
        'Try: "Outline this chapter from my notes, then draft the opening scene"',
      ];
  return (
    <Empty>
      <p className="text-text">{line}</p>
      <Note>{hint}</Note>
    </Empty>
  );
}

function SendForm({
  chapterId,
  isWriting,
  onSend,
}: {
  chapterId: string;
  isWriting: boolean;
  /** Answers whether the text was sent. */
  onSend(text: string): Promise<boolean>;
}) {
  const unsent = { box: messageBox(chapterId), name: 'Your message to the ghostwriter' };
  const [text, setText] = useUnsentText(unsent.box, unsent.name);
  const box = useRef<HTMLInputElement & HTMLTextAreaElement>(null);
  const sending = useAction(async (message: string) => {
    const seriesId = idOfOpenSeries();
    let isSent = false;
    try {
      isSent = await onSend(message);
    } finally {
      if (!isSent) putBack(message, seriesId);
    }
    return isSent;
  });
  const canSend = !isWriting && !sending.busy && text.trim() !== '';

  /** In front of what she has typed meanwhile, and without taking her from the place where she types on. */
  function putBack(message: string, seriesId: string): void {
    if (box.current?.value) box.current.setRangeText(`${message}\n`, 0, 0, 'preserve');
    returnUnsentText(seriesId, { ...unsent, text: message });
  }
  function send(event: { preventDefault(): void }): void {
    event.preventDefault();
    if (!canSend) return;
    setText('');
    // The button that she pressed is disabled now.
    box.current?.focus();
    void sending.run(text.trim());
  }
  function sendOnEnter(event: KeyboardEvent): void {
    if (event.key === 'Enter' && !event.shiftKey && !event.nativeEvent.isComposing) send(event);
  }
  return (
    <form onSubmit={send} onKeyDown={sendOnEnter} className="space-y-2">
      <div className="flex items-end gap-3">
        <div className="min-w-0 grow">
          <Field
            hideLabel
            ref={box}
            label="Message"
            lines={2}
            placeholder="Write with your ghostwriter…"
            value={text}
            onChange={setText}
          />
        </div>
        <Button type="submit" tone="primary" disabled={!canSend}>
          Send
        </Button>
      </div>
      <Failure sentence={sending.failure} />
    </form>
  );
}
