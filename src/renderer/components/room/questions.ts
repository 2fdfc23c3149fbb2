import { useProductionStore } from '../../stores/productionStore';
import { useWritingStore } from '../../stores/writingStore';
import type { DeletableKind } from './roomActions';

/** What the room asks before it destroys something, and what it does after a yes. */
export interface Question {
  title: string;
  description: string;
  action(): Promise<void>;
}

const WAY_BACK = 'You can bring it back from Deleted at the foot of this list.';

export function deleteQuestion(kind: DeletableKind, name: string): Question {
  const store = useWritingStore.getState();
  const questions: Record<DeletableKind, [string, string, (name: string) => Promise<void>]> = {
    character: [
      'Delete Character',
      `Delete "${name}"? Their relationships, skills and pictures go with them. You can bring them back, with all of it, from Deleted at the foot of this list.`,
      store.deleteCharacter,
    ],
    location: [
      'Delete Location',
      `Delete "${name}"? Its sub-locations and pictures go with it. ${WAY_BACK}`,
      store.deleteLocation,
    ],
    prop: ['Delete Prop', `Delete "${name}"? Its pictures go with it. ${WAY_BACK}`, store.deleteProp],
    story_arc: [
      'Delete Story Arc',
      `Delete "${name}"? Its escalation points go with it. ${WAY_BACK}`,
      store.deleteStoryArc,
    ],
    draft: [
      'Delete Draft',
      `Delete "${name}"? You can bring it back, with its text, from Deleted at the foot of this list.`,
      store.deleteDraft,
    ],
    role: ['Delete Role', `Delete role "${name}"? ${WAY_BACK}`, store.deleteRole],
    reference: ['Delete Reference', `Delete reference "${name}"? ${WAY_BACK}`, store.deleteReference],
  };
  const [title, description, remove] = questions[kind];
  return { title, description, action: () => remove(name) };
}

export const cancelPlanningQuestion = (chapterId: string): Question => ({
  title: 'Cancel Chapter Creation',
  description: 'This will delete the planning chapter and all conversation history. Continue? This cannot be undone.',
  async action() {
    await useWritingStore.getState().cancelChapterCreation(chapterId);
    useProductionStore.getState().bumpSections();
  },
});
