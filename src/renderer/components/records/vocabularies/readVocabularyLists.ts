export async function readVocabularyLists() {
  const [types, genders, pronounSets, terms] = await Promise.all([
    taleweft.writing.listRelationshipTypes(),
    taleweft.writing.listGenders(),
    taleweft.writing.listPronounSets(),
    taleweft.writing.listKinshipTerms(),
  ]);
  return { types, genders, pronounSets, terms };
}
