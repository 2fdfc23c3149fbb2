import type { Gender, KinshipTerm, RelationshipType } from '../../../../shared/types/records/vocabulary';
import { useActionsInTurn } from '../../../hooks/useAction';
import { CommitField } from '../../shared/fields/Field';
import { Grid } from '../../shared/lists/Grid';

export function KinshipWords({
  types,
  genders,
  terms,
  onChanged,
}: {
  types: RelationshipType[];
  genders: Gender[];
  terms: KinshipTerm[];
  onChanged(): void;
}) {
  const storedWord = ({ type }: RelationshipType, { gender }: Gender): string =>
    terms.find((word) => word.relType === type && word.gender === gender)?.term ?? '';
  return (
    <Grid
      namesRows
      label="Kinship words"
      head={['Relationship', ...genders.map(({ label }) => label)]}
      rows={types
        .filter(({ category }) => category === 'kinship')
        .map((type) => [
          type.label,
          ...genders.map((gender) => (
            <KinshipWord
              key={`${type.type} ${gender.gender}`}
              type={type}
              gender={gender}
              storedWord={storedWord(type, gender)}
              onChanged={onChanged}
            />
          )),
        ])}
    />
  );
}

function KinshipWord({
  type,
  gender,
  storedWord,
  onChanged,
}: {
  type: RelationshipType;
  gender: Gender;
  storedWord: string;
  onChanged(): void;
}) {
  const store = useActionsInTurn(async (word: string) => {
    await taleweft.writing.setKinshipTerm(type.type, gender.gender, word);
    onChanged();
  });
  return (
    <div className="min-w-28 [&_input]:font-semibold [&_input]:placeholder:font-normal [&_input]:placeholder:italic">
      <CommitField
        hideLabel
        label={`${type.label}, ${gender.label}`}
        placeholder={type.label}
        value={storedWord}
        error={store.failure}
        onCommit={store.run}
      />
    </div>
  );
}
