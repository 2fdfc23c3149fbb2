/*
 * Reads the address, applies theme and text scale, then mounts the one exhibit asked for.
 */
import type { ComponentType } from 'react';
import { createRoot } from 'react-dom/client';
import { applyTextScale } from '../../../src/renderer/appearance';
import { applyTheme } from '../../../src/renderer/theme';
import './gallery.css';

/** Every file in `exhibits/` is one page of the gallery: `?show=lists&theme=light&scale=150`. */
const exhibits = import.meta.glob<ComponentType>('./exhibits/*.tsx', { eager: true, import: 'Exhibit' });

const asked = new URLSearchParams(location.search);
applyTheme(asked.get('theme'));
applyTextScale(Number(asked.get('scale') ?? 100));

/**
 * A name without a matching file gives undefined, and then nothing is mounted, so no main element
 * ever appears.
 */
const Exhibit = exhibits[`./exhibits/${asked.get('show')}.tsx`];
const root = document.getElementById('root');
if (root && Exhibit) {
  createRoot(root).render(
    <main tabIndex={-1} className="h-dvh overflow-y-auto outline-none">
      <Exhibit />
    </main>,
  );
}
