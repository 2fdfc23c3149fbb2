import type { LucideIcon } from 'lucide-react';
import { DropdownMenu } from 'radix-ui';
import { type ReactElement, useRef } from 'react';

export interface MenuItem {
  label: string;
  onChoose(): void;
  icon?: LucideIcon;
  danger?: boolean;
  disabled?: boolean;
}

/** The look of whatever drops down from a button. */
export const POPUP = 'z-popup rounded-md border border-border bg-surface-raised p-1.5 shadow-raised outline-none';

/**
 * What was chosen in a popup happens once that is gone and the focus is back on its button, to which a dialog then
 * returns. `closed` is for the popup's `onCloseAutoFocus`.
 */
export function useAfterClosing(): { choose(act: () => void): void; closed(): void } {
  const chosen = useRef<(() => void) | null>(null);
  return {
    choose(act) {
      chosen.current = act;
    },
    closed() {
      if (chosen.current) setTimeout(chosen.current);
      chosen.current = null;
    },
  };
}

/** What is done seldom, behind the button that is its child. */
export function Menu({ items, children }: { items: MenuItem[]; children: ReactElement }) {
  const { choose, closed } = useAfterClosing();
  return (
    <DropdownMenu.Root modal={false}>
      <DropdownMenu.Trigger asChild>{children}</DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          align="end"
          sideOffset={6}
          collisionPadding={8}
          onCloseAutoFocus={closed}
          className={`${POPUP} max-h-(--radix-dropdown-menu-content-available-height) max-w-[90vw] min-w-44 overflow-y-auto`}
        >
          {items.map(({ label, onChoose, icon: Icon, danger, disabled }) => (
            <DropdownMenu.Item
              key={label}
              disabled={disabled}
              onSelect={() => choose(onChoose)}
              className={`flex cursor-pointer items-center gap-2 rounded-sm px-2.5 py-1.5 text-sm outline-none data-disabled:cursor-default data-disabled:opacity-45 data-highlighted:bg-border/60 ${danger ? 'text-danger-text' : 'text-text-strong'}`}
            >
              {Icon && <Icon />}
              {label}
            </DropdownMenu.Item>
          ))}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  );
}
