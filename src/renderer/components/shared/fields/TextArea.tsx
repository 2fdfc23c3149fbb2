import { type ComponentProps, useImperativeHandle, useLayoutEffect, useRef } from 'react';

/**
 * A box of several lines. Given its text as a `value`, React would write that into the document at every key, and Ctrl+Z
 * would then take back one letter at a time. So the browser keeps what is typed, and hears only of a text from elsewhere.
 */
export function TextArea({ value, ref, ...boxProps }: ComponentProps<'textarea'> & { value: string }) {
  const box = useRef<HTMLTextAreaElement>(null);
  useImperativeHandle(ref, () => box.current as HTMLTextAreaElement, []);
  useLayoutEffect(() => {
    const { current } = box;
    if (!current || current.value === value) return;
    current.value = value;
    // The browser has put the caret behind the text, which is read from its beginning.
    if (current !== document.activeElement) current.setSelectionRange(0, 0);
  });
  return <textarea {...boxProps} ref={box} />;
}
