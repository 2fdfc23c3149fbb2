import { upsertSceneProfile } from '../../../../src/main/db/queries/timeline/sceneProfiles';
import { storeText } from '../../../../src/main/runs/kit/citedText';

/** Stores one document of these texts, with a scene of the given name on each. */
export function plantScenes(texts: Record<string, string>, participants: string[] = []): void {
  const content = Object.values(texts).join('\n');
  const document = storeText('book', content, content);
  for (const [name, text] of Object.entries(texts)) {
    const { documentId, charStart, charEnd } = document.cite(text);
    upsertSceneProfile({ name, participants }, { chapterId: null, documentId, charStart, charEnd });
  }
}
