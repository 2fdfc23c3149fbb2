import { toolbarControl } from '../../../../shared/knowledge/graphChrome';
import { Button, IconButton } from '../../shared/buttons/Button';
import { Choice, type ChoiceProps } from '../../shared/fields/Choice';

/** The kinds of control of the graph's toolbar. Each takes its name, glyph and words from the table, by its id. */

export function ValueControl<Value extends string>({
  id,
  tip,
  ...choice
}: { id: string; tip?: string | null } & Pick<ChoiceProps<Value>, 'value' | 'options' | 'onChange'>) {
  const control = toolbarControl(id);
  return (
    <div id={id} title={tip ?? control.tip} className="min-w-0">
      <Choice small hideLabel label={control.name} {...choice} />
    </div>
  );
}

export function IconControl({
  id,
  busy = false,
  ...buttonProps
}: {
  id: string;
  disabled?: boolean;
  busy?: boolean;
  onClick(): void;
}) {
  const { glyph = '', name, tip } = toolbarControl(id);
  return <IconButton id={id} small icon={glyph} label={name} hint={tip} busy={busy && '…'} {...buttonProps} />;
}

export function ModeButton({
  id,
  on,
  pressed = on,
  onClick,
}: {
  id: string;
  on: boolean;
  /** For a button that opens a panel, and is on while something is chosen there. */
  pressed?: boolean;
  onClick(): void;
}) {
  const { glyph, tip, onLabel, offLabel } = toolbarControl(id);
  return (
    <Button id={id} small tone={on ? 'accent' : 'plain'} hint={tip} aria-pressed={pressed} onClick={onClick}>
      {`${glyph} ${on ? onLabel : offLabel}`}
    </Button>
  );
}
