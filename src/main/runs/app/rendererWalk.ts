/*
 * Loads the page in an inspected window, steps through its routes and then runs a few probes,
 * collecting console messages on the way. The callbacks for the console and the bridge write into
 * variables that the walk shares with them. A message is filed under the label of the step in
 * progress, so the steps must run one after another and settle before the next begins. Nothing is
 * judged here: the answer joins the messages, the probe results and the preferences that the
 * window reports.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import {
  type EffectivePreferences,
  type InspectedWindow,
  type InspectionSettings,
  inspectWindow,
  type WindowPreferences,
} from '../../../../desktop';
import { NAV_ENTRIES } from '../../../shared/types/app/navChrome';
import { answer } from '../../ipc-handlers/frame';

/** Visits every page in a hidden window and tells what it heard there. Whoever asked judges it. */

/** Every address that needs no chapter. */
const RENDERER_ROUTES = [...NAV_ENTRIES.map(({ route }) => route), '/settings'];

/** No channel is registered in a headless run, so every request of the page fails with these words. */
export const isUnanswered = ({ message }: Heard): boolean => message.includes('No handler registered');

export interface WalkOptions {
  /** The path of a page, or its address on a server. */
  target: string;
  /**
   * Both the window and its bridge depend on these: they are spread into the settings, and
   * `bridge` is quoted in front of a bridge failure.
   */
  preferences: WindowPreferences;
  headerPolicy?: string;
}

export interface Heard {
  message: string;
  /** The steps of the walk at which it was heard. */
  routes: string[];
}

export interface Walk extends EffectivePreferences {
  /** How many members `taleweft` has; −1 without it. */
  bridge: number;
  preloadError: string;
  dialogOpen: boolean;
  styleApplied: boolean;
  dataImg: boolean;
  /**
   * Means only that no refusal was heard during the media probe. A picture that merely fails to
   * load leaves it true.
   */
  mediaNotRefused: boolean;
  loadedUrl: string;
  violations: Heard[];
  errors: Heard[];
}

const STYLE_PROBE = 'probe: <style> element (as drawing kits and the dialogs insert them)';
const DATA_PROBE = 'probe: data: image (MapSidePanel chevron shape)';
const MEDIA_PROBE = 'probe: kelmo-media: image (a 404 is fine; a CSP refusal is not)';

const BRIDGE_MEMBERS = `typeof taleweft === 'object' && taleweft ? Object.keys(taleweft).length : -1`;
/**
 * The value of the block is that of its last expression. The braces keep `block` out of the page's
 * global scope, and a refused style leaves the width at something other than 123px.
 */
const STYLE_APPLIES = `{
  document.head.append(Object.assign(document.createElement('style'), { textContent: '#__probeWalk{width:123px}' }));
  const block = document.body.appendChild(Object.assign(document.createElement('div'), { id: '__probeWalk' }));
  getComputedStyle(block).width === '123px';
}`;
const EMPTY_SVG = '<svg xmlns="http://www.w3.org/2000/svg" width="4" height="4"/>';
/**
 * Resolves to false on an error and never rejects, so a refused picture doesn't end the walk.
 */
const pictureLoads = (src: string): string => `new Promise((done) =>
  Object.assign(new Image(), { onload: () => done(true), onerror: () => done(false), src: ${JSON.stringify(src)} }))`;

const RETRY_MS = 500;

function settingsFor({ target, preferences, headerPolicy }: WalkOptions): InspectionSettings {
  // Anything that doesn't begin with `http:` or `https:` is taken as a file path and becomes a
  // `file:` address.
  const page = /^https?:/i.test(target) ? new URL(target).href : pathToFileURL(target).href;
  return { ...preferences, page, headerPolicy, answer, browser: process.env.KELMO_BROWSER };
}

/**
 * One failed load is tried again after a pause. The result of the second try isn't looked at.
 */
async function load(window: InspectedWindow): Promise<void> {
  if (await window.load()) return;
  await wait(RETRY_MS);
  await window.load();
}

/** How far a window that is made with these preferences really shuts its page in. */
export const lastWebPreferences = (options: WalkOptions): Promise<EffectivePreferences> =>
  inspectWindow(settingsFor(options), (window) => load(window).then(window.preferences));

/**
 * White space is collapsed and the text cut to 300 characters before the comparison, so long
 * messages that differ only after that count as one. A message heard at two steps gives one entry
 * with two labels.
 */
function note(table: Heard[], text: string, label: string): void {
  const message = text.replace(/\s+/g, ' ').slice(0, 300);
  const known = table.find((heard) => heard.message === message);
  if (!known) table.push({ message, routes: [label] });
  else if (!known.routes.includes(label)) known.routes.push(label);
}

export function walkRenderer(options: WalkOptions): Promise<Walk> {
  const violations: Heard[] = [];
  const errors: Heard[] = [];
  let label = '(load)';
  let preloadError = '';

  const settings: InspectionSettings = {
    ...settingsFor(options),
    onConsole({ text, isError }) {
      // A refusal is sorted out first, whether or not it is logged as an error, so it never lands
      // in `errors`.
      if (/Content Security Policy|Refused to/.test(text)) note(violations, text, label);
      else if (isError) note(errors, text, label);
    },
    onBridgeFailure(message) {
      preloadError = `${options.preferences.bridge}: ${message}`;
    },
  };

  return inspectWindow(settings, async (window) => {
    /** All that a step sets going is heard under its label. */
    async function step<Answer>(name: string, script: string): Promise<Answer> {
      // The label changes before the script runs, and the step returns only after the window has
      // settled. Without that wait, late messages would be filed under the next step.
      label = name;
      const value = await window.run<Answer>(script);
      await window.settle();
      return value;
    }
    const show = (route: string, name = route) => step(name, `location.hash = ${JSON.stringify(`#${route}`)}`);

    await load(window);
    const preferences = await window.preferences();
    const loadedUrl = await window.run<string>('location.href');
    const bridge = await window.run<number>(BRIDGE_MEMBERS);
    for (const route of RENDERER_ROUTES) await show(route);

    // The key press is not a step of its own. The label therefore stays in force, and what the
    // opening dialog causes is filed under it too.
    await show('/writers-room', '/writers-room + Ctrl+N');
    await window.pressWithControl('n');
    await window.settle();
    const dialogOpen = await window.run<boolean>(`document.querySelector('[role=dialog]') !== null`);

    const styleApplied = await step<boolean>(STYLE_PROBE, STYLE_APPLIES);
    const dataImg = await step<boolean>(
      DATA_PROBE,
      pictureLoads(`data:image/svg+xml,${encodeURIComponent(EMPTY_SVG)}`),
    );
    await step(MEDIA_PROBE, pictureLoads('kelmo-media://probe-walk.png'));
    // Has to come after the media step, whose label it looks for in the violations.
    const mediaNotRefused = !violations.some(({ routes }) => routes.includes(MEDIA_PROBE));
    const probes = { dialogOpen, styleApplied, dataImg, mediaNotRefused };
    return { bridge, preloadError, ...probes, loadedUrl, ...preferences, violations, errors };
  });
}
