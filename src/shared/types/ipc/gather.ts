import type { ConvergenceMint, MintOptions, MintUndoReport } from '../audits/convergence';
import type { EventAnnotation, GatherItem, SubjectScenes } from '../audits/gather';
import type { VariantKind, VariantMint } from '../records/variants';
import type { EventOverride, TimelineLayout } from '../timeline/timeline';
import { channel } from './channel';

/** What the author adds to scenes: pins, convergences, and their places on the timeline. */
export const GATHER_CHANNELS = {
  'gather:catalog': channel<() => GatherItem[]>()(),
  'gather:attachments': channel<() => EventAnnotation[]>()(),
  'gather:attach': channel<(pin: EventAnnotation) => void>()(),
  'gather:detach': channel<(pin: EventAnnotation) => void>()(),
  'gather:scenesFor': channel<(kind: VariantKind, ref: string) => SubjectScenes>()(),

  'mint:convergence': channel<(eventId: string, options?: MintOptions) => ConvergenceMint>()({
    page: 'mint.meeting',
    write: 'series',
  }),
  /** What became of a scene in which versions met; null when nothing did. */
  'mint:forEvent': channel<(eventId: string) => VariantMint | null>()(),
  'mint:undo': channel<(mintId: string) => MintUndoReport>()({ write: 'series' }),

  'timeline:getLayout': channel<() => TimelineLayout>()(),
  'timeline:saveLayout': channel<(overrides: EventOverride[]) => void>()(),
  'timeline:resetLayout': channel<() => void>()(),
};
