import { join, sep } from 'node:path';
import tailwindcss from '@tailwindcss/vite';
import { defineConfig, type Plugin, type UserConfig } from 'vite';
import { cspMetaTag, PACKAGED_CSP } from './src/shared/app/csp.ts';

const root = import.meta.dirname;
const at = (...path: string[]) => join(root, ...path);

/** The policy stands first in the document, so that it governs all that follows. */
const policy: Plugin = {
  name: 'page-policy',
  transformIndexHtml: (html) => html.replace('<head>', `<head>${cspMetaTag(PACKAGED_CSP)}`),
};

/** The probe runs the application's modules over a storage of its own, which is derived from the application's. */
const probeStorage: Plugin = {
  name: 'probe-storage',
  enforce: 'pre',
  async resolveId(source, importer) {
    if (!importer || join(importer).startsWith(at('probe') + sep)) return null;
    const resolved = join((await this.resolve(source, importer))?.id ?? '');
    const replaced = ['database.ts', 'schema.ts'].find((file) => resolved === at('src/main/db', file));
    return replaced ? this.resolve(at('probe/db', replaced)) : null;
  },
};

/** `vite build --mode <part>` builds one of the parts of the program. */
const PARTS: Record<string, UserConfig> = {
  // The main process keeps its names: a crash in a log has to be readable.
  main: {
    // Every start needs these, and Node takes longer to find their hundreds of files than to run them.
    ssr: { noExternal: ['drizzle-orm', 'entities', 'bmp-ts'] },
    build: {
      ssr: at('src/main/index.ts'),
      outDir: at('out/main'),
      emptyOutDir: true,
      target: 'node20',
      minify: false,
      rollupOptions: {
        output: {
          entryFileNames: 'index.js',
          chunkFileNames: '[name]-[hash].js',
          // A start reads two files. Left alone, each module that a handler shares with a headless run would get its own.
          codeSplitting: {
            groups: [
              { name: 'start', tags: ['$initial'], priority: 1 },
              { name: 'handlers', test: /ipc-handlers.index/ },
            ],
          },
        },
      },
    },
  },
  probe: {
    plugins: [probeStorage],
    build: {
      ssr: at('probe/probe-connections.ts'),
      outDir: at('out/probe'),
      emptyOutDir: true,
      target: 'node20',
      minify: false,
    },
  },
  preload: {
    build: {
      lib: { entry: at('src/preload/index.ts'), formats: ['cjs'], fileName: () => 'index.js' },
      outDir: at('out/preload'),
      emptyOutDir: true,
      minify: false,
      rollupOptions: { external: ['desktop-bridge'] },
    },
  },
  renderer: {
    root: at('src/renderer'),
    base: './',
    plugins: [tailwindcss(), policy],
    build: {
      outDir: at('out/renderer'),
      emptyOutDir: true,
      // The page's packages are built into it, and their licenses have to go with them.
      license: { fileName: 'LICENSES.md' },
      modulePreload: { polyfill: false },
      assetsInlineLimit: 0,
      // The pages that are loaded later must not bring styles that change those in view.
      cssCodeSplit: false,
      chunkSizeWarningLimit: 4000,
      // React's packages mark their parts for servers that draw pages; ours are drawn in the window.
      rollupOptions: { checks: { moduleLevelDirective: false } },
    },
  },
};

export default defineConfig(({ mode }) => PARTS[mode] ?? {});
