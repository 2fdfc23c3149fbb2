import { join } from 'node:path';
import type { SecretStore } from '../../../../desktop';

/** What start-up has found out about this installation, before anything else runs. */
export interface Installation {
  /** Everything that the application keeps lies below it. */
  userDataFolder: string;
  /** Whether this is an installed build; a checkout is none. */
  isPackaged: boolean;
  secrets: SecretStore;
}

let installation: Installation | null = null;

export function setInstallation(description: Installation): void {
  installation = description;
}

export function getInstallation(): Installation {
  if (!installation) throw new Error('Start-up has not described the installation yet.');
  return installation;
}

export const logsFolder = (): string => join(getInstallation().userDataFolder, 'logs');
