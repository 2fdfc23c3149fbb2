/** A content security policy: the sources of each directive. Its text keeps both orders. */
export type Policy = Readonly<Record<string, readonly string[]>>;

/** What the page may load and do: its own files, inline styles, pictures of the series, and nothing else. */
export const PACKAGED_CSP: Policy = {
  'default-src': ["'self'"],
  'script-src': ["'self'"],
  'style-src': ["'self'", "'unsafe-inline'"],
  'img-src': ["'self'", 'data:', 'kelmo-media:'],
  'connect-src': ["'self'"],
  'font-src': ["'self'"],
  'object-src': ["'none'"],
  'base-uri': ["'none'"],
  'form-action': ["'none'"],
  'frame-src': ["'none'"],
};

/** The sources that only a development build may add. No file that ships may so much as name it. */
export const DEV_ONLY_RELAXED_CSP: Policy = {};

export function withRelaxation(base: Policy, relax: Policy): Policy {
  const names = Object.keys({ ...base, ...relax });
  return Object.fromEntries(names.map((name) => [name, [...new Set([...(base[name] ?? []), ...(relax[name] ?? [])])]]));
}

export const cspString = (policy: Policy): string =>
  Object.entries(policy)
    .map(([name, sources]) => `${name} ${sources.join(' ')}`)
    .join('; ');

export const cspMetaTag = (policy: Policy): string =>
  `<meta http-equiv="Content-Security-Policy" content="${cspString(policy)}" />`;
