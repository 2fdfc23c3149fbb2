import { stripComments } from '../kit/gateSource';
import { findModule } from '../kit/sourceText';

/** The settings page with all its sections as one text, comments blanked. */
export const settingsPageCode = (): string =>
  stripComments(['SettingsPage', 'components/settings'].map((name) => findModule(name).text).join('\n'));

/** The code that leads up to some words; empty when they aren't there. */
export function codeBefore(code: string, words: string, length: number): string {
  const at = code.indexOf(words);
  return at < 0 ? '' : code.slice(Math.max(0, at - length), at);
}
