import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { SecretStore } from '../../../../../desktop';
import { messageOf } from '../../../../shared/common/unknownValues';
import type { HealthFinding } from '../../../../shared/types/app/support';
import { probeDatabase } from '../../../db/queries/support/probeDatabase';
import { invalidateGpuProbeCache, probeGpu } from '../../ai/gpuProbe';
import { getInstallation } from '../../app/installation';
import { probeGraphEngine } from '../../graph/probeGraphEngine';
import { LINUX_KEYRING_FIX, REINSTALL, REPORT_A_PROBLEM } from './fixes';

function writeAndReadBack(path: string): void {
  try {
    writeFileSync(path, 'doctor');
    if (readFileSync(path, 'utf8') !== 'doctor') throw new Error('what was written did not read back');
  } finally {
    rmSync(path, { force: true });
  }
}

export function checkDataFolder(): HealthFinding {
  const folder = getInstallation().userDataFolder;
  try {
    writeAndReadBack(join(folder, `.doctor-write-test-${process.pid}`));
    return { status: 'ok', found: `${folder} — Taleweft can save here.` };
  } catch (failure) {
    const say = `Your writing is kept in this folder, so Taleweft must be able to save there. Check that the disk is not full and that the folder belongs to you. ${REPORT_A_PROBLEM}`;
    return { status: 'failing', found: `Taleweft cannot save in ${folder}: ${messageOf(failure)}`, fix: { say } };
  }
}

export const checkDatabase = (): HealthFinding =>
  probeDatabase()
    ? { status: 'ok', found: 'The database loads and answers.' }
    : { status: 'failing', found: 'The database loaded but did not answer.', fix: { say: REINSTALL } };

export async function checkGraph(): Promise<HealthFinding> {
  const { ok, error } = await probeGraphEngine();
  if (ok) return { status: 'ok', found: 'The graph engine starts and answers.' };
  return {
    status: 'failing',
    found: `The graph engine did not answer${error ? `: ${error}` : ''}.`,
    fix: { say: `The graph views (relationships, the map) need it; your writing is safe without it. ${REINSTALL}` },
  };
}

function checkLinuxKeyring(secrets: SecretStore): HealthFinding {
  const backend = secrets.backend();
  if (secrets.isLocked()) {
    return {
      status: 'attention',
      found: `Your desktop's keyring (${backend}) stayed locked, so Taleweft can neither save a key nor use a saved one.`,
      fix: {
        say: "Run the checks again, and type the keyring's password when your desktop asks for it. A keyring that was never used asks you to choose one.",
      },
    };
  }
  if (secrets.isAvailable() && backend !== 'basic_text' && backend !== 'unknown') {
    return { status: 'ok', found: `Keys you save are encrypted by your desktop's keyring (${backend}).` };
  }
  return {
    status: 'failing',
    found: `No keyring was found (${backend || 'no backend'}), so Taleweft will refuse to save a key. It never writes a key to disk unencrypted.`,
    fix: LINUX_KEYRING_FIX,
  };
}

export async function checkKeyStorage(): Promise<HealthFinding> {
  const { secrets } = getInstallation();
  await secrets.unlock();
  const isMac = process.platform === 'darwin';
  if (!isMac && process.platform !== 'win32') return checkLinuxKeyring(secrets);
  if (secrets.isAvailable()) {
    return { status: 'ok', found: `Keys you save are encrypted by ${isMac ? 'the macOS keychain' : 'Windows'}.` };
  }
  return {
    status: 'failing',
    found: 'This computer cannot encrypt saved passwords, so Taleweft will refuse to save a key.',
    fix: {
      say: `${isMac ? 'The macOS keychain' : 'Windows'} did not offer encryption to Taleweft. ${isMac ? REPORT_A_PROBLEM : REINSTALL} Meanwhile, set ANTHROPIC_API_KEY or GEMINI_API_KEY before starting Taleweft; a model on your own computer (Ollama) needs no key at all.`,
    },
  };
}

const WITHOUT_NVIDIA = {
  apple: "On a Mac, Ollama uses Apple's graphics for a model on this computer.",
  other:
    'Nothing in Taleweft needs a graphics card; a model on this computer (Ollama) may run more slowly than on an NVIDIA card.',
};

/** Never a problem: nothing needs a graphics card. */
export async function checkGraphicsCard(): Promise<HealthFinding> {
  invalidateGpuProbeCache();
  const { vendor, gpus } = await probeGpu();
  if (vendor === 'none') {
    const sentence =
      'No graphics card could be named. Nothing in Taleweft needs one; a model on this computer (Ollama) runs on the processor, more slowly.';
    return { status: 'info', found: sentence };
  }
  const names = gpus.map(({ name }) => name).join(', ');
  if (vendor !== 'nvidia') return { status: 'info', found: `${names}. ${WITHOUT_NVIDIA[vendor]}` };
  const memory = gpus.flatMap(({ totalMemoryMb }) => (totalMemoryMb ? `${Math.round(totalMemoryMb / 1024)} GB` : []));
  const sizes = memory.length > 0 ? ` (${memory.join(', ')})` : '';
  return { status: 'ok', found: `${names}${sizes}. A model on this computer can use it.` };
}
