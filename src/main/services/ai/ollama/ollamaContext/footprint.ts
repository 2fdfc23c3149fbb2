import type { ModelGeometry } from '../../../../../shared/types/ai/localModels';

/** The yardstick of footprints: the memory of a common graphics card. */
export const VRAM_8GB_BYTES = 8 * 1024 ** 3;

/** The memory that a window takes beside the weights: keys and values, at two bytes each. */
export function estimateKvCacheBytes(geometry: ModelGeometry, numCtx: number): number | null {
  const { blockCount, headCount, headCountKv, embeddingLength, keyLength } = geometry;
  if (!blockCount || !headCount || !headCountKv || !embeddingLength || !numCtx) return null;
  // Some models have wider heads than the division gives; going by it would miss gigabytes.
  const headSize = keyLength && keyLength > 0 ? keyLength : embeddingLength / headCount;
  if (!Number.isFinite(headSize) || headSize <= 0) return null;
  return Math.round(2 * blockCount * headCountKv * headSize * numCtx * 2);
}

export function estimateFootprint({ weightsBytes, kvBytes }: Record<'weightsBytes' | 'kvBytes', number | null>) {
  return {
    weightsBytes,
    kvBytes,
    totalBytes: weightsBytes === null || kvBytes === null ? null : weightsBytes + kvBytes,
  };
}
