import { expect, test } from 'vitest';
import {
  dataUseAsOfLabel,
  dataUseForModels,
  dataUseIsStale,
  OLLAMA_CLOUD_DATA_USE,
} from '../../../src/shared/ai/dataUse';

test.each([
  ['ollama', ['llama3:8b', 'gemma4:cloud'], true],
  ['ollama', ['qwen3:480B-Cloud'], true],
  ['ollama', ['llama3:8b', 'cloud', 'my-cloud', 'a:cloud:8b', 'a:pointcloud'], false],
  ['google', ['gemma4:cloud'], false],
] as const)('%s with %j runs in the cloud of the local server: %s', (provider, models, inCloud) => {
  expect(dataUseForModels(provider, models) === OLLAMA_CLOUD_DATA_USE).toBe(inCloud);
});

test('the terms grow stale a moment after ninety days', () => {
  expect(dataUseAsOfLabel()).toBe('1 October 2026');
  expect(dataUseIsStale(new Date('2026-12-30T00:00:00.000Z'))).toBe(false);
  expect(dataUseIsStale(new Date('2026-12-30T00:00:00.001Z'))).toBe(true);
});
