import { Callout } from './Callout';
import { Failure } from './Failure';

/** What the last action on a long page came to. It stays in view however far the page is scrolled. */
export function PageNews({ news = null, failure = null }: { news?: string | null; failure?: string | null }) {
  return (
    <div className="sticky top-2 z-raised space-y-2 rounded-md bg-bg empty:hidden">
      {news && (
        <Callout tone="success" role="status">
          {news}
        </Callout>
      )}
      <Failure sentence={failure} />
    </div>
  );
}
