import { DecisionsMade } from '../components/identity/queue/DecisionsMade';
import { IdentityTriage } from '../components/identity/queue/IdentityTriage';
import { MergeQueue } from '../components/identity/queue/MergeQueue';
import { useIdentityQueue } from '../components/identity/queue/useIdentityQueue';
import { Contents } from '../components/shared/layout/Contents';
import { Page } from '../components/shared/layout/Page';
import { Section } from '../components/shared/layout/Section';
import { Code, Note } from '../components/shared/status/Note';

/** Where the author settles names that may mean one subject, and takes such a decision back. */
export function IdentityQueuePage() {
  const identity = useIdentityQueue();
  const { failure, decisions, undo, refreshDecisions, rulings, rule, log } = identity;
  return (
    <Page
      title="Identity queue"
      purpose="Names the tool would not merge on its own. Merging is a claim about identity — get it wrong and one Corvel Lane becomes a fabrication — so anything that is not mechanically decidable comes here."
      failure={failure}
    >
      <Contents>
        <MergeQueue identity={identity} />
        <DecisionsMade
          rows={decisions}
          onUndo={undo}
          onRefresh={refreshDecisions}
          onShowEarlier={identity.showEarlier}
        />
        <IdentityTriage counts={identity.triageCounts} refreshKey={rulings} rule={rule} />
        {log.length > 0 && (
          <Section title="This session">
            <Note>
              <Code>{log.join('\n')}</Code>
            </Note>
          </Section>
        )}
      </Contents>
    </Page>
  );
}
