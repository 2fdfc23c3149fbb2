/*
 * Takes two characters through creation, a skill, a relationship, a merge and deletion, reading
 * the graph back after the main steps. The character count closes the run: one after the merge,
 * none after the deletion.
 */
import { CHARACTER_FIELDS, fieldNames } from '../../../shared/facts/bibleFields';
import * as characters from '../../services/records/characters/characterGraph';
import { CLOSINGS } from '../kit/closings';
import { withGraph } from '../kit/graph';
import { must, selfCheck } from '../kit/selfCheck';

/**
 * Gives each scalar field a text of its own, such as "her fatalFlaw", so that swapped fields would
 * not look alike.
 */
const texts = Object.fromEntries(fieldNames(CHARACTER_FIELDS, 'scalar').map((field) => [field, `her ${field}`]));
/**
 * The later keys replace the generated texts. The apostrophe would break a query put together by
 * quoting, so it shows that values are bound as parameters.
 */
const fixture = { ...texts, fatalFlaw: "o'hubris", gender: '', pronouns: '' };

export const runCharacterSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'CHAR_SMOKE', lines: 'none', closing: CLOSINGS.summaryEitherWay }, ({ ok }) =>
    withGraph(async (graph) => {
      const speech = { speechPatterns: ['precise', 'wry'], verbalTics: ['quite'], sampleLines: ["It's done."] };
      await characters.createCharacter(graph, { ...fixture, name: 'Ada', ...speech, additionalLanguages: ['fr'] });
      // Created without the list fields, so they must be optional.
      await characters.createCharacter(graph, { ...fixture, name: 'Grace' });

      const ada = await characters.getCharacter(graph, 'Ada');
      must(ada?.name === 'Ada' && ada.fatalFlaw === "o'hubris", 'getCharacter mismatch (param-binding/escaping)');
      must(ada?.speechPatterns[0] === 'precise', 'STRING[] round-trip failed for speechPatterns');

      await characters.addCharacterSkill(graph, 'Ada', 'Mathematics', 'expert', 'human');
      const skills = await characters.getCharacterSkills(graph, 'Ada');
      must(skills.length === 1 && skills[0]?.level === 'expert', 'skill round-trip failed');

      const details = { relation: 'colleague', since: 'the winter school' };
      await characters.addCharacterRelationship(graph, 'Ada', 'Grace', 'KNOWS', 'tool', details);
      // Collecting the others makes a duplicated tie fail the check.
      const [tie, ...others] = await characters.getCharacterRelationships(graph, 'Ada');
      const isThere = tie?.type === 'KNOWS' && tie.relation === 'colleague' && others.length === 0;
      must(isThere, 'relationship round-trip failed');

      // Ada is the one who survives: two characters become one, and deleting Ada afterwards leaves
      // none.
      await characters.mergeCharacters(graph, 'Ada', 'Grace');
      const merged = (await characters.getCharacters(graph)).length;
      await characters.removeCharacterSkill(graph, 'Ada', 'Mathematics');
      await characters.deleteCharacter(graph, 'Ada');
      const remaining = (await characters.getCharacters(graph)).length;
      ok('the counts are right', merged === 1 && remaining === 0);
      return `merged→${merged}, remaining→${remaining}`;
    }),
  );
