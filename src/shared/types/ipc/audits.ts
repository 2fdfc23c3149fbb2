import type { SeriesRecord } from '../app/series';
import type {
  DemoSeedSummary,
  FrameAuditResult,
  SpatialAuditResult,
  StructuralAudit,
  TemporalAudit,
  TraversalAuditResult,
} from '../audits/audit';
import type { AttentionList, FrameMovement } from '../map/frameMovement';
import { channel } from './channel';

/** An audit answers every finding. The page leaves out those that the author has dismissed. */
export const AUDIT_CHANNELS = {
  'map:audit': channel<() => SpatialAuditResult>()(),
  'map:traversalAudit': channel<() => TraversalAuditResult>()(),
  'frame:audit': channel<(frameId: string) => FrameAuditResult>()(),
  'frame:assembleMovement': channel<(frameId: string) => FrameMovement>()(),
  'frame:placesNeedingAttention': channel<(frameId: string) => AttentionList>()(),
  'timeline:audit': channel<() => TemporalAudit>()(),
  'graphview:getAudit': channel<() => StructuralAudit>()({ page: 'graphView.getAudit' }),
  'dev:seedChoreographyDemo': channel<() => DemoSeedSummary & { series: SeriesRecord }>()({ page: null }),
};
