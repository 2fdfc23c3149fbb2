import { useState } from 'react';
import { DataUseLine } from '../../components/ai/DataUseLine';
import { Button } from '../../components/shared/buttons/Button';
import { Tick } from '../../components/shared/fields/Tick';
import { Stack } from '../../components/shared/layout/Stack';
import { Failure } from '../../components/shared/status/Failure';
import { Note } from '../../components/shared/status/Note';
import { useAction } from '../../hooks/useAction';
import { SectionCard, StepAction, WarningBlock } from './stepParts';
import type { ImportPlan } from './useImportPlan';

export function AlignmentStep({ plan: { preview, proposals, checked, record } }: { plan: ImportPlan }) {
  const [warnings, setWarnings] = useState<string[]>([]);
  const unmatchedNames = preview?.placeCandidates.flatMap((place) => (place.matchesExisting ? [] : [place.name])) ?? [];
  const propose = useAction(
    async () => {
      const answer = await taleweft.terrain.proposeAlignments(unmatchedNames);
      if ('cancelled' in answer) return answer;
      const isWhole = Array.isArray(answer);
      record({ proposals: isWhole ? answer : answer.proposals, checked: new Set() });
      setWarnings(isWhole ? [] : [answer.warning]);
      return answer;
    },
    (sentence) => `Alignment proposal failed — you can still commit without alignments. (${sentence})`,
  );
  const check = (names: string[]): void => record({ checked: new Set(names) });

  return (
    <SectionCard step={5} title="Name alignments (optional)">
      <Stack>
        <Note>
          The model proposes which import names are aliases of existing bible places (e.g. “Kings Landing” ↔ “King's
          Landing”). Only the proposals you check are applied — checked names LINK the bible place instead of creating a
          duplicate.
        </Note>
        <DataUseLine provider="chosen" />
      </Stack>
      <StepAction>
        <Button
          disabled={unmatchedNames.length === 0}
          busy={propose.busy && 'Proposing…'}
          onClick={() => propose.run()}
        >
          Propose alignments
        </Button>
        {!preview && <Note>Run a preview first.</Note>}
        {preview && unmatchedNames.length === 0 && (
          <Note>All candidates exact-match the bible — nothing to align.</Note>
        )}
      </StepAction>
      <Failure sentence={propose.failure} />
      {proposals && <WarningBlock warnings={warnings} />}
      {proposals?.length === 0 && <Note role="status">No alias matches proposed.</Note>}
      {proposals && proposals.length > 0 && (
        <div>
          <Button small onClick={() => check(proposals.map(({ importName }) => importName))}>
            Check all
          </Button>
          {proposals.map(({ importName, bibleName }) => (
            <Tick
              key={importName}
              named
              label={`${importName} → ${bibleName}`}
              checked={checked.has(importName)}
              onChange={(isTicked) =>
                check(isTicked ? [...checked, importName] : [...checked].filter((name) => name !== importName))
              }
            />
          ))}
        </div>
      )}
    </SectionCard>
  );
}
