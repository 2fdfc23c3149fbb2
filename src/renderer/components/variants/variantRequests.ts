import type { VariantKind } from '../../../shared/types/records/variants';

const METHODS = {
  character: { list: 'listCharacterVariants', unlink: 'unlinkCharacterVariant' },
  location: { list: 'listLocationVariants', unlink: 'unlinkLocationVariant' },
  prop: { list: 'listPropVariants', unlink: 'unlinkPropVariant' },
} as const;

/** The other members of a record's group of variants. */
export const listFor = (kind: VariantKind, ref: string): Promise<string[]> => taleweft.writing[METHODS[kind].list](ref);

/** Both records stay. */
export const unlinkFor = (kind: VariantKind, a: string, b: string): Promise<void> =>
  taleweft.writing[METHODS[kind].unlink](a, b);
