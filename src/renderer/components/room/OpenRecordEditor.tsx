import { ContentEditor } from '../editors/ContentEditor';
import { CharacterEditor } from '../editors/character/CharacterEditor';
import { DraftViewer } from '../editors/DraftViewer';
import { LocationEditor } from '../editors/LocationEditor';
import { PropEditor } from '../editors/PropEditor';
import { SecretEditor } from '../editors/SecretEditor';
import { SeriesBibleEditor } from '../editors/SeriesBibleEditor';
import { StoryArcEditor } from '../editors/StoryArcEditor';
import type { OpenEditor } from './roomActions';

export function OpenRecordEditor({ editor, onClose }: { editor: OpenEditor; onClose(): void }) {
  const dialog = { open: true, onOpenChange: (open: boolean) => open || onClose() };
  switch (editor.kind) {
    case 'series_bible':
      return <SeriesBibleEditor {...dialog} />;
    case 'character':
      return <CharacterEditor {...dialog} character={editor.record} initialTab={editor.tab ?? 'basic'} />;
    case 'location':
      return <LocationEditor {...dialog} location={editor.record} />;
    case 'prop':
      return <PropEditor {...dialog} prop={editor.record} />;
    case 'story_arc':
      return <StoryArcEditor {...dialog} arc={editor.record} />;
    case 'secret':
      return <SecretEditor {...dialog} secret={editor.record} />;
    case 'draft':
      return <DraftViewer {...dialog} filename={editor.name} />;
    case 'role':
    case 'reference':
      return <ContentEditor {...dialog} kind={editor.kind} name={editor.name} />;
  }
}
