import { expect, test } from 'vitest';
import { goalNamed, readProgram, routesTo } from '../../../../src/main/runs/series/seriesScopeSmoke/callGraph';

/** They make a reader or a model without ever asking it, or after the message that waited. */
const ASK_NOTHING = ['citations:rescanPreview', 'writing:approve'];

test('whatever reads a saved key has waited for the keychain', () => {
  const program = readProgram();
  const waiting = new Map([...goalNamed(program, 'unlockKeyOf'), ...goalNamed(program, 'unlockSavedKeys')]);
  const waits = routesTo(program, waiting);
  const reads = routesTo(
    program,
    goalNamed(program, 'resolveFromStore'),
    ({ name, uses }) => name === 'keySourceOf' || uses.some(({ unit }) => waits.has(unit)),
  );
  const hasty = program.registrations.filter((channel) => reads.has(channel) && !ASK_NOTHING.includes(channel.name));
  expect(hasty.map((channel) => reads.get(channel)?.join(' → '))).toEqual([]);
});
