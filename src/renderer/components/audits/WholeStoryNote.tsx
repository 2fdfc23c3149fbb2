import { Note } from '../shared/status/Note';

/** Beside a drawing that shows the story as of a chapter. */
export const WholeStoryNote = () => (
  <Note>Looks at the whole story, also at what the reader learns only after the chosen chapter.</Note>
);
