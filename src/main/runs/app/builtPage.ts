import { cpSync, readFileSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { cspMetaTag, type Policy } from '../../../shared/app/csp';

/** The page and its bridge script as the build has left them in the working folder. */

export const builtPath = (...path: string[]): string => resolve('out', ...path);
export const builtEntryPage = (): string => builtPath('renderer', 'index.html');
export const builtBridgeScript = (): string => builtPath('preload', 'index.js');

/** Allows no inline style and no picture but the page's own: a walk under it has refusals to hear. */
export const STRICT_92: Policy = {
  'default-src': ["'self'"],
  'script-src': ["'self'"],
  'style-src': ["'self'"],
  'img-src': ["'self'"],
  'connect-src': ["'self'"],
  'font-src': ["'self'"],
  'object-src': ["'none'"],
  'base-uri': ["'self'"],
  'form-action': ["'none'"],
};

/** A policy that the page has already stays below the new one, and both bind. */
export function withPolicyFirst(html: string, policy: Policy): string {
  const HEAD = /<head>/i;
  if (!HEAD.test(html)) throw new Error('out/renderer/index.html has no <head> to put the policy in');
  return html.replace(HEAD, (head) => `${head}\n    ${cspMetaTag(policy)}`);
}

/** Copies the built page into a folder, under one more policy. Answers the copy's entry page. */
export function copyPageUnder(policy: Policy, folder: string): string {
  const entryPage = join(folder, 'index.html');
  cpSync(builtPath('renderer'), folder, { recursive: true, dereference: true });
  writeFileSync(entryPage, withPolicyFirst(readFileSync(entryPage, 'utf8'), policy));
  return entryPage;
}
