import { useNavigate } from 'react-router';
import type { SectionRow } from '../../../shared/types/sections/section';
import { Button } from '../shared/buttons/Button';
import { Callout } from '../shared/status/Callout';

/** What she was typing when the application ended. She need not remember where that was. */
export function UnsavedChapters({ chapters }: { chapters: readonly Pick<SectionRow, 'id' | 'title'>[] }) {
  const navigate = useNavigate();
  return chapters.map(({ id, title }) => (
    <Callout
      key={id}
      tone="warning"
      actions={
        <Button small onClick={() => navigate(`/chapter/${id}`)}>
          Open this chapter
        </Button>
      }
    >{`What you last typed into “${title}” was never saved.`}</Callout>
  ));
}
