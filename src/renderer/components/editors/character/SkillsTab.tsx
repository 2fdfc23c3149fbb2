import { useRef } from 'react';
import { isSkillSaved, removedSkills, type Skill, withSkill } from '../../../../shared/records/characterLists';
import { Button } from '../../shared/buttons/Button';
import { Field } from '../../shared/fields/Field';
import { Stack } from '../../shared/layout/Stack';
import { Toolbar } from '../../shared/layout/Toolbar';
import { RemovedRow, StagedRow, UnsavedTag } from '../../shared/lists/StagedRows';
import { Loaded } from '../../shared/status/Loaded';
import { Note } from '../../shared/status/Note';
import { NO_SKILL, type StagedSkills } from './useStagedLists';

const skillLabel = ({ name, level }: Skill): string => (level ? `${name} (${level})` : name);

export function SkillsTab({ skills }: { skills: StagedSkills }) {
  const { request, saved, staged, stage, pending, setPending } = skills;
  const nameBox = useRef<HTMLInputElement & HTMLTextAreaElement>(null);
  const hasName = pending.name.trim() !== '';

  function add(): void {
    if (!hasName) return;
    stage((last) => withSkill(last, pending));
    setPending(NO_SKILL);
    nameBox.current?.focus();
  }

  return (
    <Loaded request={request}>
      {() => (
        <>
          <Toolbar
            field={
              <Field
                ref={nameBox}
                label="Skill"
                placeholder="Navigation, fencing, forgery…"
                value={pending.name}
                onChange={(name) => setPending({ ...pending, name })}
                onEnter={add}
              />
            }
          >
            <Field
              label="Level"
              placeholder="Expert, rusty…"
              value={pending.level}
              onChange={(level) => setPending({ ...pending, level })}
              onEnter={add}
            />
            <Button disabled={!hasName} onClick={add}>
              Add skill
            </Button>
          </Toolbar>
          <Stack>
            {staged.map((skill) => (
              <StagedRow
                key={skill.name}
                name={skill.name}
                onRemove={() => stage((last) => last.filter(({ name }) => name !== skill.name))}
              >
                {skill.name} {skill.level && <span className="text-muted">({skill.level}) </span>}
                {!isSkillSaved(saved, skill) && <UnsavedTag />}
              </StagedRow>
            ))}
            {removedSkills(saved, staged).map((skill) => (
              <RemovedRow
                key={skill.name}
                text={skillLabel(skill)}
                onRestore={() => stage((last) => [...last, skill])}
              />
            ))}
            {staged.length + saved.length === 0 && <Note>No skills yet.</Note>}
          </Stack>
        </>
      )}
    </Loaded>
  );
}
