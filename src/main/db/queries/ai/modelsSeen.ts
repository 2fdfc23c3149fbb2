import type { AiProvider } from '../../../../shared/ai/constants';
import { parseJson } from '../../../../shared/common/unknownValues';
import { getTypedRegistry, inRegistryTransaction } from '../../registry';
import { modelsSeen } from '../../tables/registry';

/** A model that a provider has listed, or that has read a book. Rows are never deleted. */
export interface SeenModel {
  provider: AiProvider;
  modelId: string;
  firstSeen: string;
  /** Null when no list on this computer has ever named it. */
  lastListed: string | null;
  /** When a list first left it out. */
  retiredSince: string | null;
  created: string | null;
  methods: string[] | null;
}

function decodeMethods(json: string | null): string[] | null {
  const methods = parseJson(json ?? '');
  return Array.isArray(methods) ? methods.filter((method) => typeof method === 'string') : null;
}

export function readRows(): SeenModel[] {
  const rows = getTypedRegistry().select().from(modelsSeen).all();
  return rows.map((row) => ({ ...row, provider: row.provider as AiProvider, methods: decodeMethods(row.methods) }));
}

export function writeRows(rows: readonly SeenModel[]): void {
  inRegistryTransaction(() => {
    for (const row of rows) {
      const values = { ...row, methods: row.methods && JSON.stringify(row.methods) };
      getTypedRegistry()
        .insert(modelsSeen)
        .values(values)
        .onConflictDoUpdate({ target: [modelsSeen.provider, modelsSeen.modelId], set: values })
        .run();
    }
  });
}
