import { pairs, type Recorder } from '../kit/selfCheck';
import { findModule, listSourceFiles, readSource } from '../kit/sourceText';

/**
 * Only `services/ai` sends billed work, and a run gets at it through an engine of `ingestEngines`. So a door is whatever
 * builds an engine, and the source shows whether each one asks the author first.
 */

const SEND = /\b(?:messages|batches)\.create\(|:(?:batchG|g)enerateContent\b/;
const OPENER = /^(?:export )?(?:async )?(?:function|const|class) \w+|^ {2}handle(?:SeriesWrite)?\(/m;

interface Block {
  name: string;
  text: string;
}

/** Each declaration at the top of a file, and each handler, up to the next. */
const blocksOf = (file: string): Block[] =>
  readSource(file)
    .split(new RegExp(`(?=${OPENER.source})`, 'm'))
    .map((text) => ({ name: /(?:function|const|class) (\w+)|'([\w:]+)'/.exec(text)?.slice(1).join('') ?? file, text }));

const applicationFiles = (): string[] =>
  listSourceFiles().filter((file) => file.startsWith('main/') && !file.startsWith('main/runs/'));

export function findPaidDoors(): { name: string; guarded: boolean; inOrder: boolean }[] {
  const engines = findModule('ingestEngines');
  const factories = [...engines.text.matchAll(/export const (\w+For) =/g)].map(([, name]) => name);
  // An engine that is only asked for the name of its model sends nothing.
  const builds = new RegExp(`\\b(?:${factories.join('|')})\\((?![\\w.]*\\)\\.model\\b)`);
  const blocks = applicationFiles()
    .filter((file) => !file.startsWith('main/services/lanes/'))
    .flatMap(blocksOf);
  const guards = blocks.filter(({ text }) => text.includes('authoriseRun(')).map(({ name }) => name);
  const guard = new RegExp(`\\b(?:${guards.join('|')})\\(`);
  return blocks
    .filter(({ text }) => builds.test(text))
    .map(({ name, text }) => ({
      name,
      guarded: guard.test(text.replace(OPENER, '')),
      // Whoever hands the engine to a function that asks has to have built it.
      inOrder: text.indexOf('authoriseRun(') < text.search(builds),
    }));
}

export function checkPaidDoors({ ok }: Recorder): void {
  const files = applicationFiles();
  const senders = files.filter((file) => SEND.test(readSource(file)));
  const doors = findPaidDoors();
  const namesOf = (some: typeof doors) => some.map(({ name }) => name);
  ok(
    '47. ★★★ 30-21 — the scan reached a real tree and every billed module landed in exactly one bucket',
    senders.length > 0 && senders.every((file) => file.startsWith('main/services/ai/')) && doors.length > 0,
    pairs({ files: files.length, senders, doors: namesOf(doors) }),
  );
  const unauthorised = namesOf(doors.filter(({ guarded }) => !guarded));
  ok(
    '48. ★★★ 30-21 — NO BILLED SEND VERB IS REACHABLE FROM A DOOR THAT DOES NOT AUTHORISE THE SPEND',
    unauthorised.length === 0,
    pairs({ unauthorised }),
  );
  const outOfOrder = namesOf(doors.filter(({ inOrder }) => !inOrder));
  ok(
    '49. ★★ 30-21 — and it authorises BEFORE it builds the thing that spends, never after',
    outOfOrder.length === 0,
    pairs({ outOfOrder }),
  );

  const amounts = files.flatMap((file) => [
    ...readSource(file).matchAll(/\bcount: ([^,{}]+),\s*basis: '(exact|atLeast|atMost)'/g),
  ]);
  const countsWhere = (test: (count: string, basis: string) => boolean) =>
    amounts.filter(([, count = '', basis = '']) => test(count, basis)).map(([, count]) => count);
  const literals = countsWhere((count) => /^\d/.test(count) && count !== '1');
  const staticButExact = countsWhere((count, basis) => /^[A-Z][A-Z_]+$/.test(count) && basis !== 'atMost');
  ok(
    '51. ★★★ 30-21 — a multi-call magnitude is read from the runner AND declared as a ceiling, never as a total',
    amounts.length > 0 && literals.length === 0 && staticButExact.length === 0,
    pairs({ magnitudes: countsWhere(() => true), literals, staticButExact }),
  );
}
