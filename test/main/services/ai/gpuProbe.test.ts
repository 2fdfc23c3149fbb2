import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { withTemporaryFolder } from '../../../../src/main/runs/kit/series';
import {
  classifyAdapters,
  invalidateGpuProbeCache,
  parseNameLines,
  parseSystemProfiler,
  probeGpu,
} from '../../../../src/main/services/ai/gpuProbe';
import { memoryBudget, SHIPPED_CATALOG, suggestionsFor } from '../../../../src/main/services/ai/ollama/ollamaCatalog';

afterEach(() => vi.unstubAllEnvs());

const LSPCI = '00:1f.3 Audio device: Intel HD\n00:02.0 VGA compatible controller [0300]: Intel Iris Xe (rev 0c)';

test.runIf(process.platform === 'linux').each([
  {
    tools: { 'nvidia-smi': '0, RTX 3060, 12288, 550.1, 8.6\r\n1, GB10, [N/A], , ', lspci: LSPCI },
    vendor: 'nvidia',
    gpus: [
      { index: 0, name: 'RTX 3060', totalMemoryMb: 12288, driverVersion: '550.1', cudaCapability: '8.6' },
      { index: 1, name: 'GB10' },
    ],
  },
  { tools: { 'nvidia-smi': '', lspci: LSPCI }, vendor: 'other', gpus: [{ index: 0, name: 'Intel Iris Xe (rev 0c)' }] },
  { tools: {}, vendor: 'none', gpus: [] },
])('the tools of a computer whose graphics are $vendor', ({ tools, vendor, gpus }) =>
  withTemporaryFolder(async (folder) => {
    for (const [tool, output] of Object.entries(tools)) {
      writeFileSync(join(folder, tool), `#!/bin/sh\necho '${output}'`, { mode: 0o755 });
    }
    vi.stubEnv('PATH', folder);
    invalidateGpuProbeCache();
    const found = await probeGpu();
    expect([found.vendor, found.gpus]).toEqual([vendor, gpus]);
  }),
);

test('a Mac and a Windows computer get the models that their memory holds', () => {
  const displays = '{"SPDisplaysDataType": [{}, {"_name": "kHW_AppleM2Item", "sppci_model": "Apple M2"}]}';
  const mac = classifyAdapters(parseSystemProfiler(displays), 'system_profiler');
  expect(memoryBudget(mac, 16 * 2 ** 30).rule).toBe(
    "fits = at most 80% of the two-thirds of this Mac's 16 GB its graphics can use (9.2 GB)",
  );
  // The listing names the card but not its memory.
  const windows = classifyAdapters(parseNameLines('Intel UHD\r\nNVIDIA RTX 4060\r\n'), 'windows-cim');
  expect(windows.vendor).toBe('nvidia');
  const { suggestions, tooBig } = suggestionsFor(
    SHIPPED_CATALOG,
    memoryBudget(windows, 8 * 2 ** 30),
    ['Qwen2.5:7B'],
    4,
  );
  expect(suggestions.map(({ model, installed }) => (installed ? `(${model})` : model)).join(' ')).toBe(
    'llama3.1:8b llama3.2:3b (qwen2.5:7b) gemma3:4b',
  );
  expect(tooBig).toBe(1);
});
