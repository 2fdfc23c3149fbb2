import { readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { upsertNote } from '../../../../src/main/db/queries/records/roleRefNotes';
import { upsertVariantLink } from '../../../../src/main/db/queries/records/variants/entityVariants';
import { withOpenedSeries } from '../../../../src/main/runs/kit/realSeries';
import { type Scratch, testRuns } from './harness';

const variables = () => ({ KELMO_NOTHINGLOST_MEASURE: '1' });
const censusIn = ({ cwd }: Scratch) => JSON.parse(readFileSync(join(cwd, '.charter-run/92-01/census.json'), 'utf8'));

testRuns([
  {
    name: 'the nothing-lost measure goes through its five stages on copies',
    needsSandbox: true,
    variables,
    prepare(at) {
      symlinkSync(join(import.meta.dirname, '../../../../out'), join(at.cwd, 'out'), 'junction');
      return withOpenedSeries(at.main, () => {
        upsertVariantLink('location', 'Halloway', 'Salt Tower', 'human');
        upsertNote('role', 'Editor', 'Cuts.');
      });
    },
    says: [
      /^bible_fact_evidence +\[bible\] rows +\d+ in {2}2 series .* id-ref fact_id/m,
      /^record_saves +\[history\/provenance\] .* json snapshot/m,
      'costume_items: true\nimport: IMPORTED as second-series',
      /ratified false → true · History rows \d+/,
      'location link "Halloway" ↔ "Salt Tower" deleted',
      'role "Editor" deleted',
      /"License: none listed" · Install preview shows "License: Commercial" · a mismatch is said: "The shelf lists no/,
      'live files before = after: YES (5 files)',
    ],
    check: (at) =>
      expect(censusIn(at).D.passes).toMatchObject([
        { sandbox: false, styleApplied: false, dataImg: false },
        { sandbox: false, styleApplied: true, dataImg: true, violations: [] },
        { sandbox: true, styleApplied: true, dataImg: true, violations: [] },
      ]),
  },
  {
    name: 'without a built page it fails, and still writes what the other stages found',
    variables,
    prepare: (at) => writeFileSync(at.demo, 'no database'.repeat(100)),
    code: 1,
    says: [/⚠️ choreography-demo: \d+ table\(s\) could not be read/, 'PART D THREW'],
    check: (at) =>
      expect(censusIn(at)).toMatchObject({ A75: { listed: true }, D: { threw: expect.any(String) }, liveIntact: true }),
    next: [
      {
        variables: (at) => ({ ...variables(), KELMO_NOTHINGLOST_ROOT: at.cwd }),
        code: 1,
        says: 'no series folder under',
      },
    ],
  },
]);
