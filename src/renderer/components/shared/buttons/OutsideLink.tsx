/** Opens an https address in the author's own browser, which isn't told where she came from. */
export const OutsideLink = ({ href, children }: { href: string; children: string }) => (
  <a
    href={href}
    target="_blank"
    rel="noreferrer"
    className="text-text-strong underline decoration-edge underline-offset-2 hover:decoration-accent"
  >
    {children}
  </a>
);
