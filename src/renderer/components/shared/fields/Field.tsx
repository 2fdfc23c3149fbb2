import { type ChangeEvent, type KeyboardEvent, type Ref, useId, useState } from 'react';
import { useUnsavedTyping } from '../../../hooks/useUnsavedTyping';
import { READING_FACE } from '../prose/Prose';
import { CONTROL_BOX, Labelled, type LabelledProps } from './Labelled';
import { TextArea } from './TextArea';

export interface FieldProps extends LabelledProps {
  value: string;
  onChange(value: string): void;
  placeholder?: string;
  /** A box of more than one line begins this high and grows with its text. */
  lines?: number;
  /** A box of one line grows too, and keeps the line breaks of its text. */
  wraps?: boolean;
  /** Shows dots in place of the letters. */
  secret?: boolean;
  /** For an id or an address: it stands in the monospace, and its spelling isn't checked. */
  code?: boolean;
  /** A box of several lines sets its text as the manuscript is set, and grows without a limit. */
  prose?: boolean;
  /** Offered under a box of one line, which takes any other text as well. */
  suggestions?: readonly string[];
  /** Only a box of one line has it: in a taller one Enter begins a new line. */
  onEnter?(): void;
  onBlur?(): void;
  /** Has the focus when its dialog opens. */
  focusFirst?: boolean;
  readOnly?: boolean;
  ref?: Ref<HTMLInputElement & HTMLTextAreaElement>;
}

// Left to itself, the browser keeps what was typed in its profile, and offers it again in another series.
const UNREMEMBERED = { autoComplete: 'off' };

/** A box for text with its name above. */
export function Field(props: FieldProps) {
  const { value, onChange, placeholder, lines = 1, secret, code, onEnter, onBlur, focusFirst, readOnly, ref } = props;
  const face = code ? 'font-mono text-sm!' : props.prose ? READING_FACE : '';
  const listId = useId();
  const box = {
    ...UNREMEMBERED,
    ref,
    value,
    placeholder,
    readOnly,
    onBlur,
    'data-focus-first': focusFirst || undefined,
    onChange: (event: ChangeEvent<{ value: string }>) => onChange(event.target.value),
  };
  // An Enter that ends the composing of a character isn't meant for the dialog.
  function enter(event: KeyboardEvent): void {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || !onEnter) return;
    event.preventDefault();
    onEnter();
  }
  return (
    <Labelled {...props}>
      {(control) =>
        lines > 1 || props.wraps ? (
          <TextArea
            {...control}
            {...box}
            style={{ minHeight: `calc(${lines}lh + 0.875rem)` }}
            className={`${CONTROL_BOX} field-sizing-content w-full resize-none py-1.5 ${face} ${props.prose ? '' : 'max-h-[50dvh]'}`}
          />
        ) : (
          <>
            <input
              {...control}
              {...box}
              list={props.suggestions && listId}
              type={secret ? 'password' : 'text'}
              spellCheck={secret || code ? false : undefined}
              onKeyDown={enter}
              className={`${CONTROL_BOX} w-full text-ellipsis ${face}`}
            />
            {props.suggestions && (
              <datalist id={listId}>
                {props.suggestions.map((text) => (
                  <option key={text} value={text} />
                ))}
              </datalist>
            )}
          </>
        )
      }
    </Labelled>
  );
}

/** A field that is stored as the author leaves it or presses Enter, and only when she has changed it. */
export function CommitField({
  value,
  onCommit,
  ...field
}: Omit<FieldProps, 'onChange' | 'onEnter' | 'onBlur'> & { onCommit(value: string): void }) {
  // What she typed stays until another value comes from outside, so a write that fails loses nothing.
  const [draft, setDraft] = useState({ from: value, text: value, isSent: false });
  if (draft.from !== value) setDraft({ from: value, text: value, isSent: false });

  function commit(): void {
    if (draft.text === value || (draft.isSent && !field.error)) return;
    setDraft({ ...draft, isSent: true });
    onCommit(draft.text);
  }
  // The way back and a reload take the field away without leaving it. Their question takes the focus, which stores it.
  useUnsavedTyping(draft.text !== value && !draft.isSent, {
    discard: () => setDraft({ from: value, text: value, isSent: false }),
  });
  return (
    <Field
      {...field}
      value={draft.text}
      onChange={(text) => setDraft({ from: value, text, isSent: false })}
      onEnter={commit}
      onBlur={commit}
    />
  );
}

/** A box for a number; null while it holds none. The bounds lead its arrows, and the caller judges what is typed. */
export function NumberField({
  value,
  onChange,
  min,
  max,
  step = 'any',
  placeholder,
  ...labelled
}: LabelledProps & {
  value: number | null;
  onChange(value: number | null): void;
  min?: number;
  max?: number;
  step?: number | 'any';
  placeholder?: string;
}) {
  return (
    <Labelled {...labelled}>
      {(control) => (
        <input
          {...control}
          {...UNREMEMBERED}
          {...{ min, max, step, placeholder }}
          type="number"
          value={value ?? ''}
          onChange={({ target }) => onChange(Number.isFinite(target.valueAsNumber) ? target.valueAsNumber : null)}
          className={`${CONTROL_BOX} w-32 tabular-nums`}
        />
      )}
    </Labelled>
  );
}
