import { useState } from 'react';
import type { PronounForms } from '../../../../shared/types/records/vocabulary';
import { useUnsavedTyping } from '../../../hooks/useUnsavedTyping';
import { Button } from '../../shared/buttons/Button';
import { Field } from '../../shared/fields/Field';
import { Toolbar } from '../../shared/layout/Toolbar';

/** `onAdd` answers whether it worked: a refused entry comes back, unless the next one has been begun. */
export function NewEntry({ placeholder, onAdd }: { placeholder: string; onAdd(label: string): Promise<boolean> }) {
  const [label, setLabel] = useState('');
  const isBlank = label.trim() === '';
  useUnsavedTyping(!isBlank, { discard: () => setLabel('') });
  async function add(): Promise<void> {
    if (isBlank) return;
    // Emptied at once: the next entry would be typed on to this one.
    setLabel('');
    if (!(await onAdd(label))) setLabel((typedSince) => typedSince || label);
  }
  return (
    <Toolbar
      field={
        <Field
          hideLabel
          label={placeholder}
          placeholder={placeholder}
          value={label}
          onChange={setLabel}
          onEnter={add}
        />
      }
    >
      <Button disabled={isBlank} onClick={add}>
        Add
      </Button>
    </Toolbar>
  );
}

const BLANK_SET = { label: '', subject: '', object: '', possessive: '', reflexive: '' };
const SET_BOXES = [
  { field: 'label', placeholder: 'Label, e.g. rhe/rher' },
  { field: 'subject', placeholder: 'subject (rhe)' },
  { field: 'object', placeholder: 'object (rher)' },
  { field: 'possessive', placeholder: 'possessive (rhers)' },
  { field: 'reflexive', placeholder: 'reflexive (rherself)' },
] as const;

export function NewPronounSet({ onAdd }: { onAdd(label: string, forms: PronounForms): Promise<boolean> }) {
  const [set, setSet] = useState(BLANK_SET);
  const { label, ...forms } = set;
  const isBlank = label.trim() === '';
  useUnsavedTyping(Object.values(set).join('').trim() !== '', { discard: () => setSet(BLANK_SET) });
  async function add(): Promise<void> {
    if (isBlank) return;
    setSet(BLANK_SET);
    if (!(await onAdd(label, forms))) setSet((typedSince) => (typedSince === BLANK_SET ? set : typedSince));
  }
  return (
    <div className="grid grid-cols-2 gap-3 @xl:grid-cols-3">
      {SET_BOXES.map(({ field, placeholder }) => (
        <Field
          key={field}
          hideLabel
          label={placeholder}
          placeholder={placeholder}
          value={set[field]}
          onChange={(text) => setSet({ ...set, [field]: text })}
          onEnter={add}
        />
      ))}
      <Button disabled={isBlank} onClick={add}>
        Add pronoun set
      </Button>
    </div>
  );
}
