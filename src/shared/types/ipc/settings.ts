import type { SweepAxis, TextScale, Theme } from '../../app/appearance';
import type { PanelId, PanelWidths } from '../../app/panelWidths';
import type { StoryElementKind } from '../../records/storyReadiness';
import { channel } from './channel';

export interface Appearance {
  textScale: TextScale;
  theme: Theme;
  panelWidths: PanelWidths;
  sweepAxis: SweepAxis;
}

/** What is absent stays as it is; a value that can't be had becomes the nearest that can, or the default. */
export interface AppearanceChanges {
  textScale?: number;
  theme?: string;
  panelWidths?: Partial<Record<PanelId, number>>;
  sweepAxis?: string;
}

/** How far a new author has come. Without an open series its counts are 0. */
export interface FirstRunStatus {
  seriesCount: number;
  activeSeriesName: string | null;
  /** Whether a key for the provider is saved or in the environment. */
  keys: { anthropic: boolean; google: boolean };
  ollamaChosen: boolean;
  ingestedDocuments: number;
  promotedFacts: number;
  storyElements: Record<StoryElementKind, number>;
}

export const SETTINGS_CHANNELS = {
  'appearance:get': channel<() => Appearance>()(),
  /** A number alone is the text scale. */
  'appearance:set': channel<(changes: number | AppearanceChanges) => Appearance>()(),
  'notify:get': channel<() => { notifyOnFinish: boolean }>()(),
  'notify:set': channel<(notifyOnFinish: boolean | string) => { notifyOnFinish: boolean }>()(),
  'firstRun:status': channel<() => FirstRunStatus>()(),
};
