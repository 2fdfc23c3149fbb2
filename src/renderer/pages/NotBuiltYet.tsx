import { EmptyPage } from '../components/shared/layout/EmptyPage';

/** Where the rail leads for a page that isn't written yet. */
export const NotBuiltYet = ({ page }: { page: string }) => <EmptyPage text={`“${page}” is still to come.`} />;
