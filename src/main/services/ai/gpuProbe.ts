import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { asList, asRecord, asText, messageOf } from '../../../shared/common/unknownValues';
import type { GpuAdapter, GpuProbeResult } from '../../../shared/types/ai/localModels';
import { createLogger } from '../app/logger';

const log = createLogger('GpuProbe');
const TOOL_TIMEOUT_MS = 5000;

type Source = GpuProbeResult['source'];

/** A tool that hangs in a driver may not heed a polite signal. */
async function outputOf(program: string, args: string[]): Promise<string> {
  const options = { timeout: TOOL_TIMEOUT_MS, killSignal: 'SIGKILL', windowsHide: true } as const;
  return (await promisify(execFile)(program, args, options)).stdout;
}

const linesOf = (output: string): string[] =>
  output
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);

const adaptersNamed = (names: string[]): GpuAdapter[] => names.filter(Boolean).map((name, index) => ({ index, name }));

function parseNvidiaLine(line: string): GpuAdapter {
  const [index = '', name = '', memory = '', driverVersion, cudaCapability] = line
    .split(',')
    .map((part) => part.trim());
  const totalMemoryMb = Number.parseInt(memory, 10);
  return {
    index: Number.parseInt(index, 10),
    name,
    ...(Number.isNaN(totalMemoryMb) ? {} : { totalMemoryMb }),
    ...(driverVersion ? { driverVersion } : {}),
    ...(cudaCapability ? { cudaCapability } : {}),
  };
}

export const parseNameLines = (output: string): GpuAdapter[] => adaptersNamed(linesOf(output));

export function parseSystemProfiler(output: string): GpuAdapter[] {
  const displays = asList(asRecord(JSON.parse(output)).SPDisplaysDataType).map(asRecord);
  return adaptersNamed(displays.map(({ sppci_model, _name }) => asText(sppci_model) || asText(_name)));
}

const DISPLAY_LINE = /\b(?:VGA compatible controller|3D controller|Display controller)\b[^:]*:\s*(.*)/i;

export const parseLspci = (output: string): GpuAdapter[] =>
  adaptersNamed(linesOf(output).map((line) => DISPLAY_LINE.exec(line)?.[1] ?? ''));

function vendorOf(gpus: GpuAdapter[]): GpuProbeResult['vendor'] {
  if (gpus.length === 0) return 'none';
  if (gpus.some(({ name }) => /nvidia/i.test(name))) return 'nvidia';
  return gpus.some(({ name }) => /^apple\b/i.test(name)) ? 'apple' : 'other';
}

export function classifyAdapters(gpus: GpuAdapter[], source: Source): GpuProbeResult {
  log.info(`${source}: ${gpus.length} display adapter(s) detected`);
  return { available: gpus.length > 0, vendor: vendorOf(gpus), gpus, source };
}

/** The only tool that knows a card's memory. */
async function askNvidia(): Promise<GpuProbeResult | null> {
  try {
    const output = await outputOf('nvidia-smi', [
      '--query-gpu=index,name,memory.total,driver_version,compute_cap',
      '--format=csv,noheader,nounits',
    ]);
    const gpus = linesOf(output).map(parseNvidiaLine);
    log.info(`nvidia-smi: ${gpus.length} GPU(s) detected`);
    return gpus.length > 0 ? { available: true, vendor: 'nvidia', gpus, source: 'nvidia-smi' } : null;
  } catch (failure) {
    log.debug(`nvidia-smi unavailable: ${messageOf(failure)}`);
    return null;
  }
}

interface Listing {
  source: Source;
  program: string;
  args: string[];
  parse(output: string): GpuAdapter[];
}

const LISTINGS: Partial<Record<NodeJS.Platform, Listing>> = {
  win32: {
    source: 'windows-cim',
    program: 'powershell.exe',
    args: [
      '-NoProfile',
      '-NonInteractive',
      '-Command',
      'Get-CimInstance Win32_VideoController | ForEach-Object { $_.Name }',
    ],
    parse: parseNameLines,
  },
  darwin: {
    source: 'system_profiler',
    program: 'system_profiler',
    args: ['SPDisplaysDataType', '-json'],
    parse: parseSystemProfiler,
  },
  linux: { source: 'lspci', program: 'lspci', args: [], parse: parseLspci },
};

async function askOperatingSystem(): Promise<GpuProbeResult | null> {
  const listing = LISTINGS[process.platform];
  if (!listing) return null;
  try {
    return classifyAdapters(listing.parse(await outputOf(listing.program, listing.args)), listing.source);
  } catch (failure) {
    log.debug(`OS adapter list unavailable: ${messageOf(failure)}`);
    return null;
  }
}

const NOTHING_ANSWERED: GpuProbeResult = {
  available: false,
  vendor: 'none',
  gpus: [],
  source: 'none',
  error: 'no GPU detection backend succeeded',
};

let cached: GpuProbeResult | null = null;

/** This computer's graphics adapters, asked once. It never fails: when no tool answers, the result says so. */
export async function probeGpu(): Promise<GpuProbeResult> {
  cached ??= (await askNvidia()) ?? (await askOperatingSystem()) ?? NOTHING_ANSWERED;
  return cached;
}

export function invalidateGpuProbeCache(): void {
  cached = null;
}
