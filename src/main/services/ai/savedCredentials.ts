import { getSealedCredential, setSealedCredential } from '../../db/queries/ai/savedCredentials';
import { getInstallation } from '../app/installation';

export async function saveCredential(service: string, credential: Record<string, unknown>): Promise<void> {
  const { secrets } = getInstallation();
  await secrets.unlock();
  setSealedCredential(service, secrets.seal(JSON.stringify(credential)));
}

export async function loadCredential(service: string): Promise<Record<string, unknown> | null> {
  const sealed = getSealedCredential(service);
  if (!sealed) return null;
  const { secrets } = getInstallation();
  await secrets.unlock();
  const text = secrets.open(sealed);
  if (text === null) throw new Error(`This computer cannot decrypt what was saved for ${service}. Save it again.`);
  return JSON.parse(text);
}
