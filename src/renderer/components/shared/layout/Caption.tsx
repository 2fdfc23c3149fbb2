/** Names a group inside a panel or a card, where a `Section` would be too much. */
export const Caption = ({ children }: { children: string }) => (
  <h3 className="text-sm font-semibold text-text-strong">{children}</h3>
);
