/** Asks which of a scene's listed characters are really there, and believes "only named" only with a quote. */

export * from './question';
export * from './verdict';
