import { counted } from '../common/counted';
import type { VariantCreation } from '../types/records/variants';

export function variantCreatedLine({ key, copiedFields, skippedArrayFields, reasonRecorded }: VariantCreation): string {
  const hasCopied = copiedFields > 0;
  return [
    `Created "${key}"`,
    hasCopied ? `${counted(copiedFields, 'field')} copied and recorded as yours` : 'started blank',
    hasCopied && skippedArrayFields > 0 && `${counted(skippedArrayFields, 'list field')} copied without provenance`,
    reasonRecorded && 'reason recorded',
  ]
    .filter(Boolean)
    .join(' · ');
}

/**
 * A group is everybody who is linked, also through others, and only a direct link can be taken away. `group` is what
 * the record is still linked to afterwards, `member` among it.
 */
export function stillLinkedLine(record: string, member: string, group: readonly string[]): string {
  const names = group.filter((name) => name !== member).map((name) => `“${name}”`);
  return `“${member}” is still joined to “${record}” through ${names.join(' or ')}. Open “${member}” and remove that link there.`;
}
