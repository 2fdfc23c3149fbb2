import { memo } from 'react';
import { logWhenLabel } from '../../../../shared/support/logWords';
import type { ConversationMessage } from '../../../../shared/types/writing/chat';
import { senderOf } from '../../../../shared/writing/conversation';
import { ChooseProviderAction } from '../../shared/ChooseProviderAction';
import { ToolCallCard } from './ToolCallCard';

/** What a model writes is shown as it is, and never becomes markup. */
export const MessageBubble = memo(({ message }: { message: ConversationMessage }) => {
  const { role, content, timestamp, modelId, toolCalls = [] } = message;
  const side = role === 'user' ? 'ml-auto border-transparent bg-accent/10' : 'border-border bg-surface-raised';
  return (
    <article className={`w-fit max-w-[85%] space-y-2 rounded-md border px-3 py-2 ${side}`}>
      <p className="flex flex-wrap gap-x-2 text-xs text-muted">
        <span className="font-medium">{senderOf(message)}</span>
        <time dateTime={timestamp}>{logWhenLabel(timestamp, Date.now())}</time>
      </p>
      {content !== '' && <p className="font-serif wrap-anywhere whitespace-pre-wrap text-text-strong">{content}</p>}
      {toolCalls.map((toolCall) => (
        <ToolCallCard key={toolCall.id} toolCall={toolCall} />
      ))}
      {role === 'assistant' && !modelId && <ChooseProviderAction message={content} />}
    </article>
  );
});
