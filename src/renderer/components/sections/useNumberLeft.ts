import { counted } from '../../../shared/common/counted';
import { useRequest } from '../../hooks/useRequest';

/** A sentence for the question before a chapter is deleted: what names it by its number can follow it nowhere. */
export function useNumberLeft(chapterId: string | undefined): string {
  const { data: count } = useRequest(
    async () => (chapterId === undefined ? 0 : taleweft.section.countNaming(chapterId)),
    [chapterId],
  );
  if (!count) return '';
  return ` ${counted(count, 'mention')} of its number in reveals, payoffs, arcs or drafts will stay, and need another look.`;
}
