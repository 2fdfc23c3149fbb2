import { useNavigate } from 'react-router';
import { BUNDLE_EXTENSION } from '../../shared/exchange/bundleFormat';
import { Button } from '../components/shared/buttons/Button';
import { EmptyPage } from '../components/shared/layout/EmptyPage';
import { Toolbar } from '../components/shared/layout/Toolbar';
import { Code } from '../components/shared/status/Note';
import { useSeriesDialogs } from '../stores/seriesDialogs';

/** Stands in for every page that has nothing to show while no series is open. */
export function NoSeriesYet() {
  const showDialog = useSeriesDialogs(({ show }) => show);
  const navigate = useNavigate();
  return (
    <EmptyPage
      title="No story open yet"
      text="This page needs a story to show you. Start one of two ways — you can do either now and the other later."
    >
      <Toolbar>
        <Button tone="primary" onClick={() => showDialog({ kind: 'create' })}>
          Create a story
        </Button>
        <Button onClick={() => showDialog({ kind: 'import' })}>Import a bundle…</Button>
        <Button onClick={() => navigate('/')}>Back to the start</Button>
      </Toolbar>
      <p className="text-sm text-muted">
        A bundle is a whole story someone already read in for you — a single file ending in{' '}
        <Code>{BUNDLE_EXTENSION}</Code>. Opening one costs nothing and needs no key. Your work is kept in your own user
        folder, not inside the program, so uninstalling never deletes it.
      </p>
    </EmptyPage>
  );
}
