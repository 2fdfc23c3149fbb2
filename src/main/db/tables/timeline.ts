import { index, integer, primaryKey, real, text, unique } from 'drizzle-orm/sqlite-core';
import { PLACERS } from '../../../shared/types/knowledge/graphView';
import { ANCHOR_KINDS, ANCHOR_SETTERS, PARTICIPANT_KINDS } from '../../../shared/types/timeline/timeline';
import { flag, id, oneOf, prose, quoted, stamp, table, times } from './table';

/** The events of the story in story order. */
export const storyEvents = table(
  'story_events',
  {
    id: id(),
    seqIndex: real().notNull(),
    title: prose(),
    description: prose(),
    timeAnchor: text(),
    anchorKind: text({ enum: ANCHOR_KINDS }),
    duration: text(),
    uncertain: flag().notNull().default(false),
    occurredKind: text(),
    occurredRef: text(),
    revealChapter: integer(),
    ...times(),
    anchorSetBy: text({ enum: ANCHOR_SETTERS }),
  },
  (self) => [
    oneOf(self.anchorKind, quoted(ANCHOR_KINDS)),
    oneOf(self.anchorSetBy, quoted(ANCHOR_SETTERS)),
    index('idx_story_events_seq').on(self.seqIndex),
    index('idx_story_events_occurred').on(self.occurredRef),
  ],
);

export const eventParticipants = table(
  'event_participants',
  {
    id: id(),
    eventId: text().notNull(),
    entityKind: text({ enum: PARTICIPANT_KINDS }).notNull(),
    entityRef: text().notNull(),
    role: text(),
    createdAt: stamp(),
  },
  (self) => [
    oneOf(self.entityKind, quoted(PARTICIPANT_KINDS)),
    unique().on(self.eventId, self.entityKind, self.entityRef),
    index('idx_event_participants_event').on(self.eventId),
    index('idx_event_participants_entity').on(self.entityKind, self.entityRef),
  ],
);

/** What the author pinned to an event. */
export const eventAnnotations = table(
  'event_annotations',
  { eventId: text().notNull(), kind: text().notNull(), ref: text().notNull(), createdAt: stamp() },
  (self) => [
    primaryKey({ columns: [self.eventId, self.kind, self.ref] }),
    index('idx_event_annotations_event').on(self.eventId),
  ],
);

/** Where the author dragged events to on the timeline. */
export const timelineLayout = table('timeline_layout', {
  eventId: text().primaryKey(),
  seqIndex: real().notNull(),
  updatedAt: stamp(),
});

/** Where the nodes of the knowledge graph stand, in each of its layouts. */
export const graphLayout = table(
  'graph_layout',
  {
    nodeId: text().notNull(),
    layout: text().notNull().default('force'),
    x: real().notNull(),
    y: real().notNull(),
    placedBy: text({ enum: PLACERS }).notNull().default('layout'),
    updatedAt: stamp(),
  },
  (self) => [oneOf(self.placedBy, quoted(PLACERS)), primaryKey({ columns: [self.nodeId, self.layout] })],
);

/** Where the author dragged places to on the globe. */
export const mapLayout = table('map_layout', {
  placeId: text().primaryKey(),
  lat: real().notNull(),
  lon: real().notNull(),
  /** The place that stands there for it, as long as both are one. */
  lentTo: text(),
  updatedAt: stamp(),
});
