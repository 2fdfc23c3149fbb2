/** The story as the globe and the local maps play it. */

export * from './arrival';
export * from './stage';
export * from './stagings';
export * from './sweep';
