/** The desktop layer: what the application wants of the author's computer beside files and the network. */
export { contentTypeOf } from './contentType';
export { applicationDataFolder, closeUserDataFolder, isPackaged, knownFolder, userDataFolder } from './folders';
export { inspectWindow } from './inspect/inspectWindow';
export { becomeOnlyApplication, lockUserData } from './oneApplication';
export { openAddress, openFolder, showInFolder } from './opening';
export { openSecretStore, secretStoreOf } from './secretStore';
export type * from './types';
export { openWindow } from './window';
