import { useRef } from 'react';
import { keepMergedName } from '../../../../shared/identity/identityWords';
import { type CardChoices, viewCard } from '../../../../shared/identity/queueChoices';
import { glossOf, KIND_WORDS } from '../../../../shared/identity/queueWords';
import type { IdentityQueueGroup } from '../../../../shared/types/identity/identity';
import type { IdentityDecision } from '../../../../shared/types/identity/identityActs';
import type { Action } from '../../../hooks/useAction';
import { Button, type ButtonProps } from '../../shared/buttons/Button';
import { Choice } from '../../shared/fields/Choice';
import { Field } from '../../shared/fields/Field';
import { Card } from '../../shared/layout/Card';
import { Stack } from '../../shared/layout/Stack';
import { Toolbar } from '../../shared/layout/Toolbar';
import { Badge } from '../../shared/status/Chip';
import { Failure } from '../../shared/status/Failure';
import { Code, Note } from '../../shared/status/Note';
import { GroupMember } from './GroupMember';

const TARGET_LABELS = { location: '…or contained by', character: '…or link the other variants to' };

const toggled = (names: readonly string[], name: string): string[] =>
  names.includes(name) ? names.filter((other) => other !== name) : [...names, name];

/** Names that look alike, and the verdicts that the author can give on them. */
export function GroupCard({
  group,
  choices,
  onChoose,
  ruling,
}: {
  group: IdentityQueueGroup;
  choices: CardChoices;
  onChoose(changes: Partial<CardChoices>): void;
  ruling: Action<[key: string, decision: IdentityDecision]>;
}) {
  const { key, subjectKind: kind } = group;
  const { names, canonical, ticked, target, merge, contain, variant, reject } = viewCard(group, choices);
  const { distinct } = KIND_WORDS[kind];
  const card = useRef<HTMLDivElement>(null);

  function clearTicks(): void {
    // The button that was pressed goes with the ticks, and the one beside it would give another verdict.
    if (card.current?.contains(document.activeElement)) card.current.querySelector('input')?.focus();
    onChoose({ ticked: [] });
    ruling.setFailure(null);
  }

  const verdict = (decision: IdentityDecision, label: string, isReady = true): ButtonProps => ({
    small: true,
    children: label,
    disabled: !isReady,
    busy: ruling.busy && label,
    // The next card slides into this one's place: a double click or a held key would rule on it unseen.
    onKeyDown(event) {
      if (event.repeat && event.key === 'Enter') event.preventDefault();
    },
    onClick({ detail: clicks }) {
      if (clicks <= 1) void ruling.run(key, decision).then((worked) => worked && clearTicks());
    },
  });
  const [losers, contained, variants] = [merge.losingRefs.length, contain.pairs.length, variant.memberRefs.length];

  return (
    <div ref={card} className="py-1">
      <Card tone={group.bridged ? 'warning' : undefined}>
        <GroupHead group={group} />
        <div>
          {group.members.map((member) => (
            <GroupMember
              key={member.name}
              kind={kind}
              member={member}
              isTicked={ticked.includes(member.name)}
              isOpen={choices.opened.includes(member.name)}
              onTick={() => onChoose({ ticked: toggled(ticked, member.name) })}
              onOpen={() => onChoose({ opened: toggled(choices.opened, member.name) })}
            />
          ))}
        </div>
        <Toolbar
          field={
            <Field
              label="Keep as canonical"
              value={canonical}
              suggestions={names}
              onChange={(typed) => onChoose({ canonical: typed })}
            />
          }
        >
          {kind !== 'prop' && (
            <Choice
              label={TARGET_LABELS[kind]}
              value={target}
              options={names.map((name) => ({ value: name, label: name }))}
              onChange={(name) => onChoose({ target: name })}
            />
          )}
        </Toolbar>
        <Stack>
          <Toolbar>
            <Button
              tone="accent"
              {...verdict(merge, `Merge ${losers} into "${canonical}"`, losers > 0 && merge.canonicalRef !== '')}
            />
            {kind === 'location' && (
              <Button {...verdict(contain, `Contain ${contained} in "${target}"`, contained > 0)} />
            )}
            {kind === 'character' && (
              <Button {...verdict(variant, `Different variants of one figure (${variants})`, variants > 0)} />
            )}
            <Button {...verdict(reject, `${distinct} — don't ask again`)} />
            {ticked.length > 0 && (
              <Button small tone="quiet" onClick={clearTicks}>{`Clear selection (${ticked.length})`}</Button>
            )}
          </Toolbar>
          <Note>
            {losers === 0 ? `To merge, tick the names that also mean "${canonical}".` : keepMergedName(canonical)}
          </Note>
          <Failure sentence={ruling.failure} />
          {kind === 'character' && (
            <Note>
              <span className="text-info-text">Different variants</span>
              {` — the same figure in two realities (a female Quillan, a 1973-NYC Quillan). Both rows stay, and a durable link records that they are one figure. · ${distinct} — unrelated namesakes. Nothing is written but the answer, so the queue stops asking.`}
            </Note>
          )}
        </Stack>
      </Card>
    </div>
  );
}

/** Why these names stand together, and why the tool leaves them to the author. */
function GroupHead({ group }: { group: IdentityQueueGroup }) {
  const { subjectKind, identityClass, bridged, phoneticDiffs, reason } = group;
  return (
    <div className="flex flex-wrap items-baseline gap-x-3 gap-y-2">
      <div className="flex flex-wrap gap-2">
        <Badge>{subjectKind.toUpperCase()}</Badge>
        <Badge>{identityClass}</Badge>
        {bridged && <Badge tone="warning">⚠ bridged</Badge>}
      </div>
      <Note tone="plain">{glossOf(group)}</Note>
      {phoneticDiffs.length > 0 && (
        <div className="flex flex-wrap items-baseline gap-2 text-sm">
          Differs by:
          {phoneticDiffs.map(({ from, to }) => (
            <Badge key={`${from} ${to}`} tone="info">
              <span className="font-mono">{`${from} / ${to}`}</span>
            </Badge>
          ))}
        </div>
      )}
      <Note>
        <Code>{reason}</Code>
      </Note>
    </div>
  );
}
