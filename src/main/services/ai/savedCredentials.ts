import { getSealedCredential, setSealedCredential } from '../../db/queries/ai/savedCredentials';
import { getInstallation } from '../app/installation';

export function saveCredential(service: string, credential: Record<string, unknown>): void {
  setSealedCredential(service, getInstallation().secrets.seal(JSON.stringify(credential)));
}

export function loadCredential(service: string): Record<string, unknown> | null {
  const sealed = getSealedCredential(service);
  if (!sealed) return null;
  const text = getInstallation().secrets.open(sealed);
  if (text === null) throw new Error(`This computer cannot decrypt what was saved for ${service}. Save it again.`);
  return JSON.parse(text);
}
