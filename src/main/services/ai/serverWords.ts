import { asText, parseJson, valueAt } from '../../../shared/common/unknownValues';

/** A service may quote the key that it refuses. A very short one is no secret, and would match within words. */
export const withoutKey = (words: string, key: string | null): string =>
  key && key.length >= 8 ? words.replaceAll(key, '…') : words;

/** What a provider's server says of a failure, without the JSON around it. The markup of a proxy's page says nothing. */
export function serverWords(body: string): string {
  const error = valueAt(parseJson(body), 'error');
  const words = asText(valueAt(error, 'message')) || asText(error) || body.trim();
  return words.startsWith('<') ? '' : words;
}
