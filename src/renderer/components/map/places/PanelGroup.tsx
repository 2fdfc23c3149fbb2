import type { ReactNode } from 'react';
import { FindingGroup } from '../../audits/frame/FindingGroups';

/** A part of a panel beside a map, captioned as the groups of the audits in the same column are. */
export const PanelGroup = ({ title, note, children }: { title: string; note?: string; children: ReactNode }) => (
  <div className="pt-1">
    <FindingGroup caption={title} note={note}>
      <div className="space-y-2 pt-1">{children}</div>
    </FindingGroup>
  </div>
);
