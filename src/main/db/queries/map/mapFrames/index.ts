export * from './frames';
export * from './frameTree';
export * from './geographicFrames';
export * from './importedPlaces';
export * from './memberships';
export * from './terrainFeatures';
export * from './vesselWaypoints';
