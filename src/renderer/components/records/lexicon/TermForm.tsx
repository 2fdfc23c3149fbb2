import {
  LEXICON_PARTS_OF_SPEECH,
  LEXICON_TERM_TYPES,
  type LexiconDraft,
  LIST_FIELDS,
  TEXT_FIELDS,
} from '../../../../shared/records/lexiconWords';
import { Choice, type Option } from '../../shared/fields/Choice';
import { CommaListField } from '../../shared/fields/CommaListField';
import { Field } from '../../shared/fields/Field';

const orNone = (words: string[]): Option[] => ['', ...words].map((value) => ({ value, label: value || '—' }));

export function TermForm({ draft, onChange }: { draft: LexiconDraft; onChange(changes: Partial<LexiconDraft>): void }) {
  const set = (field: keyof LexiconDraft) => (value: string | string[]) => onChange({ [field]: value });
  return (
    <div className="grid gap-4 @lg:grid-cols-2">
      <Choice
        wide
        label="Kind"
        options={orNone(LEXICON_TERM_TYPES)}
        value={draft.termType}
        onChange={set('termType')}
      />
      <Choice
        wide
        label="Part of speech"
        options={orNone(LEXICON_PARTS_OF_SPEECH)}
        value={draft.partOfSpeech}
        onChange={set('partOfSpeech')}
      />
      {TEXT_FIELDS.map(({ field, label, hint }) => (
        <Field
          key={field}
          label={<span title={hint}>{label}</span>}
          lines={field === 'definition' || field === 'ordinaryMeaning' ? 2 : 1}
          wraps
          value={draft[field]}
          onChange={set(field)}
        />
      ))}
      {LIST_FIELDS.map(({ field, label }) => (
        <CommaListField
          key={field}
          label={label}
          placeholder="comma separated"
          values={draft[field]}
          onChange={set(field)}
        />
      ))}
    </div>
  );
}
