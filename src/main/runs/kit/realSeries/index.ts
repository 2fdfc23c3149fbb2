/** What the runs over an author's real series share. A measure only ever opens a copy; a repair backs up first. */
export * from './authorsSeries';
export * from './copies';
export * from './documentTexts';
export * from './figures';
export * from './ledger';
export * from './liveFiles';
export * from './liveSeries';
export * from './measure';
export * from './repair';
export * from './report';
export * from './rows';
export * from './tableDigests';
export * from './textColumns';
export * from './workFolder';
