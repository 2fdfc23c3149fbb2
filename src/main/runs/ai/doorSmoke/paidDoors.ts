/*
 * Reads the application's source as text and checks that code which builds a paid engine asks the
 * author first, and that amounts are declared as bounds where they are bounds. `blocksOf` cuts
 * files into named blocks, `findPaidDoors` picks out those that build an engine, and
 * `checkPaidDoors` judges the result. It works by patterns, so the layout and naming of the source
 * matter: a declaration starts at the margin and a handler is indented by two spaces.
 */
import { WRITERS_ROOM_MAX_TURNS } from '../../../../shared/writing/conversation';
import { spendFor, spendQuestion } from '../../../services/ai/runAuthorisation';
import { pairs, type Recorder } from '../../kit/selfCheck';
import { findModule, listSourceFiles, readSource } from '../../kit/sourceText';

/**
 * Only `services/ai` sends billed work, and a run gets at it through an engine of `ingestEngines`. So a door is whatever
 * builds an engine, and the source shows whether each one asks the author first.
 */

const SEND = /\b(?:messages|batches)\.create\(|:(?:batchG|g)enerateContent\b/;
/**
 * `blocksOf` reuses the source of this pattern without its flags and so passes `m` again. Without
 * `g`, `replace` takes off just the first match.
 */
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

/**
 * The runs are left out, since checks such as this one quote the very calls that are searched for.
 */
const applicationFiles = (): string[] =>
  listSourceFiles().filter((file) => file.startsWith('main/') && !file.startsWith('main/runs/'));

/**
 * The factories are found by their form, `export const somethingFor =`, so a new engine is covered
 * once it follows that naming. A call such as `somethingFor(choice).model` is passed over, while
 * `somethingFor(choice)` marks its block as a door.
 */
export function findPaidDoors(): { name: string; guarded: boolean; inOrder: boolean }[] {
  const engines = findModule('ingestEngines');
  const factories = [...engines.text.matchAll(/export const (\w+For) =/g)].map(([, name]) => name);
  // An engine that is only asked for the name of its model sends nothing.
  const builds = new RegExp(`\\b(?:${factories.join('|')})\\((?![\\w.]*\\)\\.model\\b)`);
  const blocks = applicationFiles()
    .filter((file) => !file.startsWith('main/services/lanes/'))
    .flatMap(blocksOf);
  // A block that contains `authoriseRun(` lends its name to the guards, so a door that calls such
  // a function counts as guarded without naming `authoriseRun` itself.
  const guards = blocks.filter(({ text }) => text.includes('authoriseRun(')).map(({ name }) => name);
  const guard = new RegExp(`\\b(?:${guards.join('|')})\\(`);
  // The opening words are removed before the guards are looked for, so a function's own
  // declaration doesn't pass for a call. Where the asking is done elsewhere, `indexOf` gives -1,
  // which lies before any position; such a door is then judged by `guarded` alone.
  return blocks
    .filter(({ text }) => builds.test(text))
    .map(({ name, text }) => ({
      name,
      // What takes the door's yes as an argument can't be called without it.
      guarded: guard.test(text.replace(OPENER, '')) || /\bauth: GrantedAuthorisation\b/.test(text),
      // Whoever hands the engine to a function that asks has to have built it.
      inOrder: text.indexOf('authoriseRun(') < text.search(builds),
    }));
}

function checkRoomDoor(ok: Recorder['ok'], files: string[]): void {
  const model = 'gate-writers-room-9-9';
  // The count comes from the constant, but the check below expects the words "50 model calls", so
  // a new limit means changing that text too.
  const amount = { count: WRITERS_ROOM_MAX_TURNS, basis: 'atMost', noun: 'model call' } as const;
  const work = spendFor('Write with the Writers Room', { model, amount });
  const [paid, free] = [spendQuestion('anthropic', work) ?? '', spendQuestion('ollama', work)];
  ok(
    '50. ★★★ 30-21 — the Writers Room sentence names the model and renders its fifty calls as a CEILING',
    [model, 'no more than', 'billed', '50 model calls'].every((words) => paid.includes(words)) && free === null,
    `paid=${JSON.stringify(paid.slice(0, 120))} free=${JSON.stringify(free)}`,
  );
  const handlers = files.filter((file) => file.startsWith('main/ipc-handlers/')).flatMap(blocksOf);
  // If the handler isn't found, the text is empty, `run` is false and the check fails with a
  // length of 0.
  const send = handlers.find(({ name }) => name === 'writing:send')?.text ?? '';
  const [run, wrapper] = [send.includes('authoriseRun('), send.includes('authoriseSingleVendorLane')];
  ok(
    "50b. ★★ 62-03 — the Writer's Room chat asks the SHARED questions: authoriseRun, never the single-vendor wrapper, and states its ceiling as a bound",
    run &&
      !wrapper &&
      /if \(!\w+\.ok\) return;/.test(send) &&
      /count: WRITERS_ROOM_MAX_TURNS,\s*basis: 'atMost'/.test(send),
    pairs({ len: send.length, run, wrapper }),
  );
}

export function checkPaidDoors({ ok }: Recorder): void {
  const files = applicationFiles();
  const senders = files.filter((file) => SEND.test(readSource(file)));
  const doors = findPaidDoors();
  const namesOf = (some: typeof doors) => some.map(({ name }) => name);
  // The checks that follow pass on an empty list of doors. This one demands that senders and doors
  // were found, so a scan that reached nothing can't look like a success.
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
  checkRoomDoor(ok, files);

  // Finds a count directly followed by its basis, on one line or over two. Group 1 is the count as
  // it is written in the source, and group 2 the basis.
  const amounts = files.flatMap((file) => [
    ...readSource(file).matchAll(/\bcount: ([^,{}]+),\s*basis: '(exact|atLeast|atMost)'/g),
  ]);
  const countsWhere = (test: (count: string, basis: string) => boolean) =>
    amounts.filter(([, count = '', basis = '']) => test(count, basis)).map(([, count]) => count);
  // `count: 12` is reported here and `count: 1` is not. Below, a constant in capitals has to be
  // `atMost`, as in `count: WRITERS_ROOM_MAX_TURNS, basis: 'atMost'`. An expression such as
  // `items.length` falls under neither rule and may be exact.
  const literals = countsWhere((count) => /^\d/.test(count) && count !== '1');
  const staticButExact = countsWhere((count, basis) => /^[A-Z][A-Z_]+$/.test(count) && basis !== 'atMost');
  ok(
    '51. ★★★ 30-21 — a multi-call magnitude is read from the runner AND declared as a ceiling, never as a total',
    amounts.length > 0 && literals.length === 0 && staticButExact.length === 0,
    pairs({ magnitudes: countsWhere(() => true), literals, staticButExact }),
  );
}
