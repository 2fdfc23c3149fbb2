import type { ReactNode } from 'react';
import { Route, Routes } from 'react-router';
import { ArrangementsPage } from './ArrangementsPage';
import { ChapterPage } from './ChapterPage';
import { CitationReviewPage } from './CitationReviewPage';
import { DocumentTablesPage } from './DocumentTablesPage';
import { GraphViewPage } from './GraphViewPage';
import { IdentityQueuePage } from './IdentityQueuePage';
import { IngestionReviewPage } from './IngestionReviewPage';
import { KinshipQueryPage } from './KinshipQueryPage';
import { LexiconPage } from './LexiconPage';
import { LocalMapPage } from './LocalMapPage';
import { MapViewPage } from './MapViewPage';
import { NoSuchPage } from './NoSuchPage';
import { RatificationQueuePage } from './RatificationQueuePage';
import { RetconLedgerPage } from './RetconLedgerPage';
import { SearchPage } from './SearchPage';
import { SettingsPage } from './SettingsPage';
import { TerrainImportPage } from './TerrainImportPage';
import { TimelineViewPage } from './TimelineViewPage';
import { VocabulariesPage } from './VocabulariesPage';
import { WritersRoomPage } from './WritersRoomPage';
import { WritingRunsPage } from './WritingRunsPage';

const PAGES: Record<string, ReactNode> = {
  '/chapter/:chapterId': <ChapterPage />,
  '/writers-room': <WritersRoomPage />,
  '/writers-room/:chapterId': <WritersRoomPage />,
  '/writing-runs': <WritingRunsPage />,
  '/search': <SearchPage />,
  '/timeline': <TimelineViewPage />,
  '/map': <MapViewPage />,
  '/local-map': <LocalMapPage />,
  '/terrain-import': <TerrainImportPage />,
  '/ingestion': <IngestionReviewPage />,
  '/identity': <IdentityQueuePage />,
  '/graph': <GraphViewPage />,
  '/kinship': <KinshipQueryPage />,
  '/ratify': <RatificationQueuePage />,
  '/citations': <CitationReviewPage />,
  '/retcons': <RetconLedgerPage />,
  '/tables': <DocumentTablesPage />,
  '/lexicon': <LexiconPage />,
  '/vocabularies': <VocabulariesPage />,
  '/arrangements': <ArrangementsPage />,
  '/settings': <SettingsPage />,
};

/** Every page but the dashboard. */
export function OtherPages() {
  return (
    <Routes>
      {Object.entries(PAGES).map(([route, page]) => (
        <Route key={route} path={route} element={page} />
      ))}
      <Route path="*" element={<NoSuchPage />} />
    </Routes>
  );
}
