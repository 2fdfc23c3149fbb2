import { useState } from 'react';
import { DismissedDrawer } from '../../../../src/renderer/components/shared/findings/DismissedDrawer';
import {
  FindingActions,
  FindingActionsError,
  FindingCounts,
} from '../../../../src/renderer/components/shared/findings/FindingActions';
import { Card } from '../../../../src/renderer/components/shared/layout/Card';
import { Page } from '../../../../src/renderer/components/shared/layout/Page';
import type { FindingDismissal } from '../../../../src/shared/types/audits/findingDismissal';

const TITLES = new Map([
  ['ford', 'Mara crosses the salt flats in an hour'],
  ['weir', 'Tobin in two places at once'],
]);

const ruling = (findingId: string, reason = ''): FindingDismissal => ({
  id: `movement|${findingId}`,
  findingKind: 'movement',
  findingId,
  reason,
  dismissedBy: 'human',
  createdAt: '2026-01-01T00:00:00.000Z',
});

/** The findings of an audit, and the author's rulings on them. */
export function Exhibit() {
  const [dismissed, setDismissed] = useState([ruling('weir', 'intended')]);
  const shown = [...TITLES].filter(([id]) => !dismissed.some(({ findingId }) => findingId === id));
  async function dismiss(id: string, _kind?: string, _ref?: string, reason?: string): Promise<boolean> {
    setDismissed([ruling(id, reason), ...dismissed]);
    return true;
  }
  return (
    <Page title="Findings" actions={<FindingCounts active={shown.length} dismissed={dismissed.length} />}>
      {shown.map(([id, title]) => (
        <Card key={id} title={title}>
          <FindingActions intended finding={{ id }} findingKind="movement" busy={false} onDismiss={dismiss} />
        </Card>
      ))}
      <FindingActionsError error="the disk is full" />
      <DismissedDrawer
        findingKind="movement"
        dismissed={dismissed}
        labelFor={(id) => TITLES.get(id)}
        onRestore={(id) => setDismissed(dismissed.filter(({ findingId }) => findingId !== id))}
      />
    </Page>
  );
}
