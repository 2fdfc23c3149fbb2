import { useState } from 'react';
import {
  BODY_LABEL,
  gradeLine,
  nothingSuggestedLine,
  otherPairsLine,
  type PersonaAnswer,
  pairLabel,
  sidesOf,
} from '../../../../shared/identity/personaWords';
import type { PersonaProposal, SecretEvidence } from '../../../../shared/types/records/persona';
import { Button } from '../../shared/buttons/Button';
import { Card } from '../../shared/layout/Card';
import { Stack } from '../../shared/layout/Stack';
import { Failure } from '../../shared/status/Failure';
import { Note } from '../../shared/status/Note';
import type { Personas } from './usePersonas';

const ANSWERS: { answer: PersonaAnswer; label: string; hint?: string }[] = [
  { answer: 'same', label: 'Yes — one person' },
  { answer: 'different', label: 'No — two different people' },
  {
    answer: 'unsettled',
    label: 'Deliberately unclear',
    hint: 'Your book never settles this, on purpose. A decision — not a gap.',
  },
  { answer: 'deferred', label: 'Not now', hint: 'Stop asking for now. You can find it again below whenever you like.' },
];

/** The pairs that the author's identity secrets name. */
export function Suggestions({ name, personas }: { name: string; personas: Personas }) {
  const { report, suggestionFailure } = personas;
  const [recording, setRecording] = useState<{ face: string; answer: PersonaAnswer } | null>(null);
  const namesOwn = ({ refA, refB }: PersonaProposal): boolean => refA === name || refB === name;
  const ownProposals = report?.proposals.filter(namesOwn) ?? [];
  const otherProposals = report?.proposals.filter((proposal) => !namesOwn(proposal)) ?? [];

  async function record(face: string, answer: PersonaAnswer): Promise<void> {
    setRecording({ face, answer });
    await personas.answer(face, answer);
    setRecording(null);
  }

  const answerButtons = (face: string) =>
    ANSWERS.map(({ answer, label, hint }) => {
      const isPressed = recording?.face === face && recording.answer === answer;
      return (
        <Button
          key={answer}
          small
          tone={answer === 'same' ? 'accent' : 'plain'}
          hint={hint}
          disabled={recording !== null && !isPressed}
          busy={isPressed && 'Recording…'}
          onClick={() => void record(face, answer)}
        >
          {label}
        </Button>
      );
    });

  return (
    <>
      <Failure
        sentence={
          suggestionFailure &&
          `Could not read your secrets for suggestions: ${suggestionFailure.replace(/\.$/, '')}. Nothing is claimed either way.`
        }
      />
      {ownProposals.length > 0 && (
        <Stack>
          <h3 className="font-semibold text-text-strong">Your secrets may already say so</h3>
          <Note>
            These come from secrets you wrote that are typed as an identity secret and name two different characters.{' '}
            <strong>They are suggestions, not findings</strong> — a name in a secret can be someone the secret is{' '}
            <em>kept from</em> rather than another face. Read the secret, then decide.
          </Note>
        </Stack>
      )}
      {ownProposals.map((proposal) => {
        const [, { name: face }] = sidesOf(proposal, name);
        return (
          <Card key={face} title={<span className="font-serif">{face}</span>} actions={answerButtons(face)}>
            <Grounds proposal={proposal} name={name} />
          </Card>
        );
      })}
      {report && ownProposals.length === 0 && report.secretsExamined > 0 && <Note>{nothingSuggestedLine(report)}</Note>}
      {otherProposals.length > 0 && <Note>{otherPairsLine(otherProposals)}</Note>}
    </>
  );
}

function Grounds({ proposal, name }: { proposal: PersonaProposal; name: string }) {
  const sides = sidesOf(proposal, name);
  return (
    <div className="space-y-3 text-sm wrap-anywhere">
      <Note>{gradeLine(proposal, name)}</Note>
      {sides.some(({ details }) => details.length > 0) && (
        <div className="grid grid-cols-2 gap-4">
          {sides.map(({ name: character, details }) => (
            <div key={character}>
              <p className="font-serif font-semibold text-text-strong">{character}</p>
              {details.map(({ field, value }) => (
                <p key={field}>
                  <span className="text-muted">{BODY_LABEL[field]}:</span> {value}
                </p>
              ))}
              {details.length === 0 && <Note>No body described.</Note>}
            </div>
          ))}
        </div>
      )}
      <Stack>
        <Note>Said by:</Note>
        {proposal.secretEvidence.map((secret) => (
          <Secret key={secret.name} {...secret} />
        ))}
      </Stack>
    </div>
  );
}

function Secret({ name, content, keeper, keptFrom, knownBy }: SecretEvidence) {
  const keeping = [keeper.trim() && `Kept by: ${keeper}`, keptFrom.length > 0 && `Kept from: ${keptFrom.join(', ')}`]
    .filter(Boolean)
    .join(' · ');
  return (
    <div className="border-l border-border pl-3">
      <p className="font-serif font-semibold text-text-strong">{name}</p>
      {content.trim() && <p className="font-serif whitespace-pre-line">{content}</p>}
      {keeping && <Note>{keeping}</Note>}
      {knownBy.length > 0 && <Note>Known to: {knownBy.join(', ')}</Note>}
    </div>
  );
}

/** Every pair of the series that the author answered with "Not now". */
export function SetAside({
  personas: { setAside, showsSetAside, setShowsSetAside, askAgain },
}: {
  personas: Personas;
}) {
  return (
    <div className="space-y-2 text-sm">
      <Button tone="link" aria-expanded={showsSetAside} onClick={() => setShowsSetAside(!showsSetAside)}>
        {showsSetAside ? 'Hide things you set aside' : 'Things you set aside'}
      </Button>
      {setAside?.length === 0 && (
        <Note>Nothing set aside in this series. “Not now” on any suggestion puts it here.</Note>
      )}
      {setAside?.map((ruling) => (
        <div key={pairLabel(ruling)} className="flex items-center justify-between gap-3">
          <span className="min-w-0 font-serif wrap-anywhere">
            {pairLabel(ruling)}
            {ruling.reason.trim() && ` — ${ruling.reason}`}
          </span>
          <Button small onClick={() => void askAgain(ruling)}>
            Ask me again
          </Button>
        </div>
      ))}
    </div>
  );
}
