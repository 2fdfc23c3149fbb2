/** What the page may load and do: its own files, inline styles, pictures of the series, and nothing else. */
const DIRECTIVES = [
  "default-src 'self'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: kelmo-media:",
  "connect-src 'self'",
  "font-src 'self'",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-src 'none'",
];

export const PACKAGED_CSP: readonly string[] = DIRECTIVES;

export const cspString = (directives: readonly string[]): string => directives.join('; ');

export const cspMetaTag = (directives: readonly string[]): string =>
  `<meta http-equiv="Content-Security-Policy" content="${cspString(directives)}">`;
