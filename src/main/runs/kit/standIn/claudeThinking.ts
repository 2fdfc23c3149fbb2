import { asText } from '../../../../shared/common/unknownValues';
import { sha256 } from '../../../files/sha256';
import { Refusal, recordsOf } from './service';

/** What newer Claudes think on their way to an answer. The client has to hand it back as it came. */

type Block = Record<string, unknown>;

/** Out of the same budget as the answer. */
export const CLAUDE_THINKING_TOKENS = 600;

const isThinking = ({ type }: Block): boolean => type === 'thinking' || type === 'redacted_thinking';

/** Thinking is bound to the beginning of the conversation, and to the answer that it stood in. */
function signatureOf([first]: Block[], content: Block[]): { start: string; answer: string } {
  const blocks = content.map(({ type, id, text, input }) => [type, id, text, input]);
  const hash = (bound: unknown) => sha256(JSON.stringify(bound)).slice(0, 8);
  return { start: hash(first), answer: hash(blocks) };
}

/** Puts thinking before the answer and between its calls. */
export function withThinking(messages: Block[], content: Block[]): Block[] {
  const thought = () => ({ type: 'thinking', thinking: '', signature: '' });
  const isCall = (block?: Block) => block?.type === 'tool_use';
  const whole: Block[] = content.flatMap((block, index) =>
    index === 0 || (isCall(block) && isCall(content[index - 1])) ? [thought(), block] : [block],
  );
  const blocks = whole.length > 0 ? whole : [thought()];
  const { start, answer } = signatureOf(messages, blocks);
  return blocks.map((block) =>
    isThinking(block) ? { ...block, signature: `stand-in-signature.${start}.${answer}` } : block,
  );
}

export function checkThinking(messages: Block[]): void {
  for (const { content } of messages) {
    const blocks = recordsOf(content);
    const signed = asText(blocks.find(isThinking)?.signature);
    if (!signed) continue;
    const [, start, answer] = signed.split('.');
    const now = signatureOf(messages, blocks);
    if (answer !== now.answer) {
      throw new Refusal(400, '`thinking` blocks in the latest assistant message cannot be modified.');
    }
    if (start !== now.start) {
      throw new Refusal(400, 'Invalid signature in thinking block. Bound to a different conversation');
    }
  }
}
