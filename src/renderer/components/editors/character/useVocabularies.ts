import { mapKinshipTerms } from '../../../../shared/records/kinship';
import { useRequest } from '../../../hooks/useRequest';
import { readVocabularyLists } from '../../records/vocabularies/readVocabularyLists';

async function readVocabularies() {
  const { types, genders, pronounSets, terms } = await readVocabularyLists();
  return {
    types: new Map(types.map((type) => [type.type, type])),
    genders: genders.map(({ gender, label }) => ({ value: gender, label })),
    pronounSets: pronounSets.map(({ set, label }) => ({ value: set, label })),
    terms: mapKinshipTerms(terms),
  };
}

export type Vocabularies = Awaited<ReturnType<typeof readVocabularies>>;

/** The words that a character's gender, pronouns and ties are chosen from. */
export const useVocabularies = () => useRequest(readVocabularies, []);
