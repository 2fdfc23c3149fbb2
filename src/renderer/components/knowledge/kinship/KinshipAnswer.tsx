/*
 * Shows the answer to a kinship query: how many characters matched, how the chain narrowed step by
 * step, the matches with their routes, and what could not be checked or was cut off. The figures
 * come from the result's audit, and the shared kinshipForm helpers put most of them into words.
 * Matches and Unresolved are mounted only when they have something to show. The one state kept
 * here is which matches are unfolded.
 */
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { recordRoute } from '../../../../shared/app/links';
import { counted } from '../../../../shared/common/counted';
import {
  chainLines,
  corpusLine,
  endsLine,
  matchesLine,
  routeLine,
  skippedNotes,
  unresolvedLine,
} from '../../../../shared/knowledge/kinshipForm';
import type {
  KinshipAudit,
  KinshipMatch,
  KinshipQueryResult,
  KinshipQuerySpec,
} from '../../../../shared/types/knowledge/kinshipQuery';
import type { RelationshipType } from '../../../../shared/types/records/vocabulary';
import { Button } from '../../shared/buttons/Button';
import { Fold } from '../../shared/layout/Fold';
import { Section } from '../../shared/layout/Section';
import { Stack } from '../../shared/layout/Stack';
import { RowText } from '../../shared/lists/RowText';
import { VirtualList } from '../../shared/lists/VirtualList';
import { Empty } from '../../shared/status/Loaded';
import { Note } from '../../shared/status/Note';

/** Who matched, where the chain thinned out, and what could not be checked or followed. */
export function KinshipAnswer({
  query,
  result: { matches, audit },
  types,
}: {
  /**
   * Has to be the query that gave this result: its start and its steps are set beside the audit's
   * figures, so a draft edited since then would mislabel them.
   */
  query: KinshipQuerySpec;
  result: KinshipQueryResult;
  /**
   * Needed only for labels; nothing is matched against it here.
   */
  types: readonly RelationshipType[];
}) {
  const { unresolvedCount, pathsTruncated } = audit;
  // A type that the vocabulary doesn't hold is shown by its raw token, so a line about it still
  // names something.
  const labelOf = (token: string): string => types.find(({ type }) => type === token)?.label ?? token;
  // Stands in the headline beside the matches, so that "12 matched · 3 could not be checked" isn't
  // read as a complete count. At zero the phrase is left out.
  const unchecked = unresolvedCount > 0 ? ` · ${unresolvedCount.toLocaleString()} could not be checked` : '';
  // With no matches, the text tells a corpus without any ties from a chain that nobody satisfied.
  // The funnel, the unchecked characters and the notes don't depend on there being matches, as
  // they are what explains an empty answer.
  return (
    <Section title={`${matches.length.toLocaleString()} matched${unchecked}`} note={corpusLine(audit, query.start)}>
      {matches.length === 0 && (
        <Empty>
          {audit.tiesInCorpus === 0
            ? 'This corpus holds no relationships at all, so no multi-hop question can match yet — that is a gap in the data, not in the query.'
            : 'No character satisfied this chain. The ties exist; this particular shape does not.'}
        </Empty>
      )}
      <Section title="Where the chain went:">
        <div>
          {chainLines(audit.funnel, query.steps, labelOf).map(({ text, endsHere }) => (
            <Note key={text} tone={endsHere ? 'warning' : 'plain'}>
              {text}
            </Note>
          ))}
        </div>
      </Section>
      {matches.length > 0 && (
        <Section
          title={matchesLine(matches.length, unresolvedCount)}
          note="The route is at the right; the name itself opens the character."
        >
          <Matches matches={matches} />
        </Section>
      )}
      {unresolvedCount > 0 && <Unresolved audit={audit} />}
      <Stack>
        {pathsTruncated > 0 && (
          <Note tone="warning">
            {`⚠ ${pathsTruncated.toLocaleString()} route(s) dropped at the cap — this answer is incomplete.`}
          </Note>
        )}
        {skippedNotes(audit, labelOf).map((note) => (
          <Note key={note}>{note}</Note>
        ))}
      </Stack>
    </Section>
  );
}

/**
 * Lists the matches, each with a link to the character and a button that unfolds its routes.
 */
function Matches({ matches }: { matches: readonly KinshipMatch[] }) {
  const navigate = useNavigate();
  // Holds names, not row numbers, so a row stays open when the order changes. It lives here and
  // not in the rows, so it doesn't depend on a row staying mounted. Names also serve as row keys
  // and must be unique among the matches.
  const [opened, setOpened] = useState<readonly string[]>([]);
  function drawMatch({ name, term, paths }: KinshipMatch) {
    const isOpen = opened.includes(name);
    // A summary for the closed row; the open one lists the full routes instead. When it comes out
    // empty, the closed row has no second line.
    const ends = endsLine(paths);
    // Builds a new list each time, as React ignores a state update that passes the same array.
    // With A and B open, toggling A leaves B, and toggling C gives A, B, C.
    const toggle = () => setOpened(isOpen ? opened.filter((other) => other !== name) : [...opened, name]);
    return (
      <>
        <div className="flex items-baseline gap-2">
          {term && <span className="text-sm text-muted">{`${term} ·`}</span>}
          <span className="min-w-0 grow font-serif">
            <Button
              tone="link"
              hint={`Open ${name} in the Writer's Room`}
              onClick={() => void navigate(recordRoute('character_profile', name))}
            >
              {`${name} →`}
            </Button>
          </span>
          <Button small tone="quiet" aria-expanded={isOpen} onClick={toggle}>
            {`${counted(paths.length, 'route')} ${isOpen ? '▾' : '▸'}`}
          </Button>
        </div>
        {isOpen ? (
          <Note tone="plain">{paths.map(routeLine).join('\n')}</Note>
        ) : (
          ends && <Note tone="plain">{ends}</Note>
        )}
      </>
    );
  }
  return (
    <VirtualList
      label="Matched characters"
      height="tall"
      rows={matches}
      rowKey={({ name }) => name}
      renderRow={drawMatch}
    />
  );
}

/**
 * The title takes its number from unresolvedCount, the same figure as in the headline, and not
 * from the length of the list. The row key joins step, reason and name, so one character can be
 * listed for several steps without two rows sharing a key.
 */
function Unresolved({ audit: { unresolved, unresolvedCount } }: { audit: KinshipAudit }) {
  return (
    <div>
      <Fold title={`${counted(unresolvedCount, 'character')} could not be checked`}>
        <VirtualList
          label="Characters that could not be checked"
          look="lines"
          height="short"
          rows={unresolved}
          rowKey={({ name, step, reason }) => `${step} ${reason} ${name}`}
          renderRow={(entry) => <RowText title={entry.name} aside={unresolvedLine(entry)} />}
        />
      </Fold>
      <Note>
        The bible does not record what this query asked about them. They are neither a match nor a non-match — excluding
        them silently would report an answer we do not have.
      </Note>
    </div>
  );
}
