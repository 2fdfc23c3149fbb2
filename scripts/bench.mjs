// npm run bench            measures everything on a long series
// npm run bench -- <word>  runs only the measurements whose path holds the word
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync } from 'node:fs';
import { join, sep } from 'node:path';
import { ALLOCATOR, buildWhenStale, installBrowser, installPackages, root } from './setup.mjs';

/** Runs `job` with a way to load the modules of `bench/`. Some handlers load theirs only when they are asked. */
async function withLoader(job) {
  const { createServer } = await import('vite');
  const loader = await createServer({
    root,
    configFile: false,
    optimizeDeps: { noDiscovery: true },
    server: { middlewareMode: true, hmr: false, ws: false, watch: null },
  });
  try {
    return await job((name) => loader.environments.ssr.runner.import(join(root, 'bench', `${name}.ts`)));
  } finally {
    await loader.close();
  }
}

async function measureHere(name) {
  await withLoader(async (load) => {
    const { figures } = await load('kit/figures');
    try {
      await (await load(name)).measure?.();
    } finally {
      await new Promise((sent) => process.send(figures, sent));
    }
  });
  process.exit(0);
}

/** In a process of its own: none meets the memory that another has left, and its log is shown only when it fails. */
async function measureApart(name) {
  const child = fork(import.meta.filename, [name], {
    silent: true,
    serialization: 'advanced',
    env: { ...ALLOCATOR, ...process.env },
  });
  let [log, figures] = ['', []];
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (text) => (log += text));
  child.on('message', (sent) => (figures = sent));
  const [code] = await once(child, 'close');
  if (code !== 0) console.error(`\n${name} failed:\n${log.split('\n').slice(-40).join('\n')}`);
  return { name, figures, hasFailed: code !== 0 };
}

function showProgress(text) {
  if (process.stderr.isTTY) process.stderr.write(`\r\x1b[K${text}`);
}

async function measureAll(words) {
  installPackages();
  installBrowser();
  await buildWhenStale();
  const names = readdirSync(join(root, 'bench'), { recursive: true })
    .filter((path) => path.endsWith('.ts'))
    .map((path) => path.slice(0, -'.ts'.length).replaceAll(sep, '/'))
    .filter((name) => !name.startsWith('kit/') && words.every((word) => name.includes(word)))
    .sort();
  if (names.length === 0) throw new Error(`No measurement in bench/ has "${words.join('" and "')}" in its path.`);
  const measurements = [];
  for (const [at, name] of names.entries()) {
    showProgress(`Measuring ${name} (${at + 1} of ${names.length}) …`);
    measurements.push(await measureApart(name));
  }
  showProgress('');
  const { formatTable } = await withLoader((load) => load('kit/table'));
  console.log(formatTable(measurements));
  if (measurements.some(({ hasFailed }) => hasFailed)) process.exitCode = 1;
}

const words = process.argv.slice(2);
await (process.send ? measureHere(words[0]) : measureAll(words));
