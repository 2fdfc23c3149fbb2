/** A local server cuts a prompt that is longer than its window without saying so: every call states a window that fits. */
export * from './extractionFloor';
export * from './footprint';
export * from './habits';
export * from './lastCheck';
export * from './probes';
export * from './sizing';
export * from './verdicts';
