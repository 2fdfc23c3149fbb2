import { Tooltip as Primitive } from 'radix-ui';
import type { FocusEvent, ReactElement } from 'react';

// The focus also comes back to a button when its dialog closes; who works with the mouse hasn't asked for a hint then.
function skipUnlessByKeyboard(event: FocusEvent): void {
  if (!event.currentTarget.matches(':focus-visible')) event.preventDefault();
}

/** A few words about one element, under the pointer and at the focus. The element must be able to take the focus. */
export function Tooltip({ text, children }: { text: string | undefined; children: ReactElement }) {
  return (
    <Primitive.Provider delayDuration={400}>
      <Primitive.Root>
        <Primitive.Trigger asChild onFocus={skipUnlessByKeyboard}>
          {children}
        </Primitive.Trigger>
        {text && (
          <Primitive.Portal>
            <Primitive.Content
              sideOffset={6}
              collisionPadding={8}
              className="z-popup max-w-[22rem] rounded-sm bg-text-strong px-2.5 py-1.5 text-sm wrap-anywhere whitespace-pre-line text-bg shadow-raised"
            >
              {text}
            </Primitive.Content>
          </Primitive.Portal>
        )}
      </Primitive.Root>
    </Primitive.Provider>
  );
}
