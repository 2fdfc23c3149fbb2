import { type ReactNode, useId, useState } from 'react';
import { unwrapIpcMessage } from '../../shared/ai/runOutcome';
import { coerceTextScale, DEFAULT_NOTIFY_ON_FINISH, TEXT_SCALES, type Theme } from '../../shared/app/appearance';
import { defaultPanelWidths } from '../../shared/app/panelWidths';
import { applyPanelWidths, applyTextScale, useCanvasTextScale, usePanelsAtDefault } from '../appearance';
import { Button } from '../components/shared/Button';
import { Failure } from '../components/shared/Failure';
import { Segments } from '../components/shared/Segments';
import { Tick } from '../components/shared/Tick';
import { useRequest } from '../hooks/useRequest';
import { applyTheme, useThemeValue } from '../theme';

const SIZES = Object.fromEntries(TEXT_SCALES.map((scale) => [scale, `${scale}%`]));
const THEME_NAMES: Record<Theme, string> = { dark: 'Dark', light: 'Light' };

/** What holds for the whole installation, whichever series is open. */
export function SettingsPage() {
  const [failure, setFailure] = useState<string | null>(null);

  async function store(write: Promise<unknown>): Promise<void> {
    setFailure(null);
    await write.catch((problem: unknown) => setFailure(unwrapIpcMessage(problem)));
  }

  return (
    <div className="mx-auto max-w-[44rem] space-y-10 px-8 py-10">
      <h1 className="text-3xl font-semibold text-text-strong">Settings</h1>
      <Failure sentence={failure} />
      <Appearance store={store} />
      <Notifications store={store} />
    </div>
  );
}

/** Tells the page when a setting could not be stored. */
type Store = (write: Promise<unknown>) => Promise<void>;

/** A choice is in force before it is stored, and stays so in this window even when it can't be. */
function Appearance({ store }: { store: Store }) {
  const textScale = coerceTextScale(useCanvasTextScale() * 100);
  const theme = useThemeValue();
  const panelsAtDefault = usePanelsAtDefault();
  return (
    <Section title="Appearance">
      <Segments
        label="Text size"
        value={String(textScale)}
        options={SIZES}
        onChange={(chosen) => store(taleweft.appearance.set({ textScale: applyTextScale(chosen) }))}
      />
      <Segments
        label="Theme"
        value={theme}
        options={THEME_NAMES}
        onChange={(chosen) => store(taleweft.appearance.set({ theme: applyTheme(chosen) }))}
      />
      <div className="space-y-1.5">
        <p className="text-sm font-medium">Panels</p>
        <p role="status" className="text-sm text-muted">
          {panelsAtDefault
            ? 'Every panel has the width it came with. Drag its edge to change that.'
            : 'You have changed the width of a panel.'}
        </p>
        <Button
          className="mt-1"
          onClick={() => store(taleweft.appearance.set({ panelWidths: applyPanelWidths(defaultPanelWidths()) }))}
        >
          Reset the panel widths
        </Button>
      </div>
    </Section>
  );
}

function Notifications({ store }: { store: Store }) {
  const { data, reload } = useRequest(() => taleweft.notify.get(), []);
  return (
    <Section title="Notifications">
      <Tick
        label="Tell me when a long task has finished"
        note="A notification of your system, which reaches you in other programs too."
        checked={data?.notifyOnFinish ?? DEFAULT_NOTIFY_ON_FINISH}
        onChange={(on) => store(taleweft.notify.set(on).then(reload))}
      />
    </Section>
  );
}

function Section({ title, children }: { title: string; children: ReactNode }) {
  const id = useId();
  return (
    <section aria-labelledby={id} className="space-y-3">
      <h2 id={id} className="text-xl font-semibold text-text-strong">
        {title}
      </h2>
      <div className="space-y-6 rounded-md border border-border bg-surface-raised p-6">{children}</div>
    </section>
  );
}
