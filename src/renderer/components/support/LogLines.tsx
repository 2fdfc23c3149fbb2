import { useMemo } from 'react';
import { inGroupsOf } from '../../../shared/common/inGroupsOf';

const LINES_PER_BLOCK = 200;

/** The text of a log or a report. It may run to megabytes, so only the blocks in view are laid out. */
export function LogLines({ text }: { text: string }) {
  const blocks = useMemo(() => inGroupsOf(text.split('\n'), LINES_PER_BLOCK), [text]);
  return (
    <div className="font-mono text-xs leading-relaxed">
      {blocks.map((lines, at) => (
        <pre
          // biome-ignore lint/suspicious/noArrayIndexKey: a block is nothing but its place in the text
          key={at}
          style={{
            contentVisibility: at < blocks.length - 2 ? 'auto' : 'visible',
            containIntrinsicHeight: `auto ${lines.length}lh`,
          }}
          className="wrap-anywhere whitespace-pre-wrap"
        >
          {`${lines.join('\n')}\n`}
        </pre>
      ))}
    </div>
  );
}
