import { CITATION_VERDICTS, type CitationVerdict } from '../../../../shared/facts/citationReview';
import { VERDICT_ACTIONS } from '../../../../shared/facts/citationWords';
import { Button, type ButtonProps } from '../../shared/buttons/Button';

/** The five verdicts; the first is the usual one. */
export function VerdictButtons({
  count = 0,
  onFile,
  ...button
}: {
  /** On how many rows a press rules, where that isn't plain. */
  count?: number;
  onFile(verdict: CitationVerdict): void;
} & Pick<ButtonProps, 'disabled'>) {
  return CITATION_VERDICTS.map((verdict, at) => {
    const { label, hint } = VERDICT_ACTIONS[verdict];
    return (
      <Button
        key={verdict}
        small
        {...button}
        tone={at === 0 ? 'accent' : 'plain'}
        hint={hint}
        onClick={() => onFile(verdict)}
      >
        {count > 0 ? `${label} (${count.toLocaleString()})` : label}
      </Button>
    );
  });
}
