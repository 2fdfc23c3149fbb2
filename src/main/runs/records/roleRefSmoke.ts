/*
 * Takes role and reference notes through create, read, update and delete on the one graph that
 * withGraph supplies. The steps build on each other: the counts checked further down depend on the
 * two roles and two references planted above them, so a step added or moved changes those numbers.
 * The last two counts become the text that the run reports.
 */
import * as notes from '../../services/records/roleRefGraph';
import { CLOSINGS } from '../kit/closings';
import { withGraph } from '../kit/graph';
import { must, selfCheck } from '../kit/selfCheck';

export const runRoleRefSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'ROLEREF_SMOKE', closing: CLOSINGS.summary }, () =>
    withGraph(async (graph) => {
      const viewpoint = 'the central viewpoint character';
      // The roles go in against alphabetical order, so finding Antagonist at index 0 shows that
      // getRoles sorts by name and does not answer in order of insertion.
      await notes.createRole(graph, 'Protagonist', viewpoint);
      await notes.createRole(graph, 'Antagonist', 'the opposing force');
      const roles = await notes.getRoles(graph);
      must(roles.length === 2, 'getRoles count mismatch');
      must(roles[0]?.name === 'Antagonist', 'getRoles not ordered by name');
      must((await notes.getRole(graph, 'Protagonist'))?.content === viewpoint, 'getRole content mismatch');
      must((await notes.getRole(graph, 'Nonexistent')) === null, 'getRole(missing) should be null');

      await notes.updateRole(graph, 'Protagonist', `${viewpoint} (revised)`);
      const revised = await notes.getRole(graph, 'Protagonist');
      must(Boolean(revised?.content.endsWith('(revised)')), 'updateRole did not mutate content');

      const trilogy = 'events fixed by the prior trilogy';
      await notes.createReference(graph, 'StyleGuide', 'present tense, close third person');
      await notes.createReference(graph, 'Canon', trilogy);
      must((await notes.getReferences(graph)).length === 2, 'getReferences count mismatch');
      must((await notes.getReference(graph, 'Canon'))?.content === trilogy, 'getReference content mismatch');

      await notes.deleteRole(graph, 'Antagonist');
      // Both kinds are counted after the deletion. One of two roles is left and both references
      // remain; a deletion that reached across the two would lower the second number.
      const rolesLeft = (await notes.getRoles(graph)).length;
      const references = (await notes.getReferences(graph)).length;
      must(rolesLeft === 1, 'deleteRole did not remove the node');
      must(references === 2, 'deleteRole leaked into References table');
      return `roles→${rolesLeft} refs→${references}`;
    }),
  );
