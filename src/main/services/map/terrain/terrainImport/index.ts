export { commitTerrainImport } from './commit';
export { previewTerrainImport } from './preview';
export { seedFrameMembershipFromContainment } from './seedMembership';
export { previewTerrainTakeBack, takeBackTerrainImport } from './takeBack';
