import type { PronounSet, RelationshipType } from '../../shared/types/records/vocabulary';
import { KinshipWords } from '../components/records/vocabularies/KinshipWords';
import { NewEntry, NewPronounSet } from '../components/records/vocabularies/NewEntry';
import { readVocabularyLists } from '../components/records/vocabularies/readVocabularyLists';
import { type VocabularyEntry, VocabularyList } from '../components/records/vocabularies/VocabularyList';
import { Contents } from '../components/shared/layout/Contents';
import { Page } from '../components/shared/layout/Page';
import { Section } from '../components/shared/layout/Section';
import { Loaded } from '../components/shared/status/Loaded';
import { PageNews } from '../components/shared/status/PageNews';
import { useActionsInTurn } from '../hooks/useAction';
import { useRequest } from '../hooks/useRequest';

function typeEntry({
  type,
  label,
  builtin,
  category,
  symmetric,
  inverseType,
  implies,
}: RelationshipType): VocabularyEntry {
  const traits = [
    category,
    symmetric && 'both ways',
    inverseType && `inverse ${inverseType}`,
    implies && `implies ${implies}`,
  ];
  return { token: type, label, builtin, detail: `· ${traits.filter(Boolean).join(' · ')}` };
}

function pronounEntry({ set, label, builtin, subject, object, possessive, reflexive }: PronounSet): VocabularyEntry {
  return { token: set, label, builtin, detail: subject && [subject, object, possessive, reflexive].join('/') };
}

export function VocabulariesPage() {
  const lists = useRequest(readVocabularyLists, []);
  const { run: write, failure } = useActionsInTurn(async (send: () => Promise<unknown>) => {
    await send();
    lists.reload();
  });
  const { writing } = taleweft;
  return (
    <Page
      title="Vocabularies"
      purpose="What the pickers offer. Editing these lists never changes a character or a relationship that already uses a value — a deleted entry simply stops being offered, and anything still using it keeps it."
    >
      <PageNews failure={failure} />
      <Loaded request={lists}>
        {({ types, genders, pronounSets, terms }) => (
          <Contents>
            <Section title="Relationship types">
              <VocabularyList
                showsTokens
                label="Relationship types"
                entries={types.map(typeEntry)}
                onRemove={(type) => write(() => writing.removeRelationshipType(type))}
              />
              <NewEntry
                placeholder="New type, e.g. Bondmate"
                onAdd={(label) => write(() => writing.addRelationshipType(label))}
              />
            </Section>
            <Section
              title="Genders"
              note="Add whatever your story needs. A character whose gender the text never states is left blank — that is a different answer from “prefer not to say”, and neither is a guess."
            >
              <VocabularyList
                showsTokens
                label="Genders"
                entries={genders.map(({ gender, ...entry }) => ({ ...entry, token: gender }))}
                onRemove={(gender) => write(() => writing.removeGender(gender))}
              />
              <NewEntry placeholder="New gender" onAdd={(label) => write(() => writing.addGender(label))} />
            </Section>
            <Section
              title="Pronoun sets"
              note="A separate field from gender — nothing here is derived from a character’s gender, or the other way round."
            >
              <VocabularyList
                label="Pronoun sets"
                entries={pronounSets.map(pronounEntry)}
                onRemove={(set) => write(() => writing.removePronounSet(set))}
              />
              <NewPronounSet onAdd={(label, forms) => write(() => writing.addPronounSet(label, forms))} />
            </Section>
            <Section
              title="Kinship words"
              note={
                <>
                  A relationship is stored once, without a gender: “wife” is <i>spouse</i> read through a particular
                  character. Fill a cell to give that combination its own word.{' '}
                  <strong>Leaving a cell blank is normal</strong> — the tie then reads with its plain name (“Spouse
                  of”), which is the right answer whenever no gendered word fits or the text never said.
                </>
              }
            >
              <KinshipWords types={types} genders={genders} terms={terms} onChanged={lists.reload} />
            </Section>
          </Contents>
        )}
      </Loaded>
    </Page>
  );
}
