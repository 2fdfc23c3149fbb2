import { randomBytes } from 'node:crypto';
import { secretStoreOf } from '../../../../desktop';
import { getInstallation, setInstallation } from '../../services/app/installation';

/** Runs `job` with a master key of its own, so that it can save keys on a machine without a keychain. */
export async function withOwnSecretStore<T>(job: () => T | Promise<T>): Promise<T> {
  const installation = getInstallation();
  setInstallation({ ...installation, secrets: secretStoreOf(randomBytes(32)) });
  try {
    return await job();
  } finally {
    setInstallation(installation);
  }
}
