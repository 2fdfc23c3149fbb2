import type { ComponentProps } from 'react';

/** What stands closer together than the parts of a card do: a control and the lines about it. */
export const Stack = (props: Omit<ComponentProps<'div'>, 'className'>) => (
  <div {...props} className="space-y-2 empty:hidden" />
);
