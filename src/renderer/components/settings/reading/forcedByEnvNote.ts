export const forcedByEnvNote = (variable: string): string =>
  `${variable} is set in this computer’s environment and decides this, whatever is chosen here.`;
