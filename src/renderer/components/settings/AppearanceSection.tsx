/*
 * Lets the user choose text size and theme and reset the panel widths. Each control first applies
 * its value to the window through an apply function, then stores what that function returned. The
 * values shown come from the hooks for the applied state, not from storage, so a failed store
 * leaves the control on the new choice with the failure above it.
 */
import { coerceTextScale, TEXT_SCALES, type Theme } from '../../../shared/app/appearance';
import { defaultPanelWidths } from '../../../shared/app/panelWidths';
import { applyPanelWidths, applyTextScale, useCanvasTextScale, usePanelsAtDefault } from '../../appearance';
import { useActionsInTurn } from '../../hooks/useAction';
import { applyTheme, useThemeValue } from '../../theme';
import { Button } from '../shared/buttons/Button';
import { optionsOf } from '../shared/fields/Choice';
import { Segments } from '../shared/fields/Segments';
import { Card } from '../shared/layout/Card';
import { Section } from '../shared/layout/Section';
import { Failure } from '../shared/status/Failure';

/**
 * Segments works with strings here, so the scale is turned into one both in the options and in the
 * value passed below.
 */
const SIZES = TEXT_SCALES.map((scale) => ({ value: String(scale), label: `${scale}%` }));
const THEMES = optionsOf<Theme>({ dark: 'Dark', light: 'Light' });

/** A choice is in force before it is stored, and stays so in this window even when it can't be. */
export function AppearanceSection() {
  // One runner serves all the controls, so their writes share one queue and one failure line.
  const { run: store, failure } = useActionsInTurn(taleweft.appearance.set);
  // The hook gives a factor and the options are percentages. The product may be slightly off in
  // floating point: 1.1 * 100 is 110.00000000000001, and that string would match no option.
  const textScale = coerceTextScale(useCanvasTextScale() * 100);
  const theme = useThemeValue();
  const panelsAtDefault = usePanelsAtDefault();
  return (
    <Section title="Appearance">
      <Failure sentence={failure} />
      <Card>
        <Segments
          label="Text size"
          value={String(textScale)}
          options={SIZES}
          onChange={(chosen) => store({ textScale: applyTextScale(chosen) })}
        />
        <Segments
          label="Theme"
          value={theme}
          options={THEMES}
          onChange={(chosen) => store({ theme: applyTheme(chosen) })}
        />
        <Section
          title="Panels"
          note={
            <span role="status">
              {panelsAtDefault
                ? 'Every panel has the width it came with. Drag its edge to change that.'
                : 'You have changed the width of a panel.'}
            </span>
          }
        >
          <Button onClick={() => store({ panelWidths: applyPanelWidths(defaultPanelWidths()) })}>
            Reset the panel widths
          </Button>
        </Section>
      </Card>
    </Section>
  );
}
