import { useNavigate } from 'react-router';
import { mapLocateQuery } from '../../../shared/map/places/mapLocateQuery';
import { useRequest } from '../../hooks/useRequest';
import { Button } from '../shared/buttons/Button';
import { Note } from '../shared/status/Note';

/** Leads from a location to its place on the map, or to where it can get one. */
export function MapLine({ name }: { name: string }) {
  const navigate = useNavigate();
  const placeNames = useRequest(() => taleweft.map.placeNames(), []).data;
  const bibleOnly = useRequest(() => taleweft.frame.bibleOnlyLocations(), []).data;
  if (name === '') return null;
  if (!placeNames) return <Note>Checking the map…</Note>;

  const link = (words: string, parameter: string, value: string) => (
    <Button tone="link" onClick={() => navigate(`/map?${parameter}=${encodeURIComponent(value)}`)}>
      {words}
    </Button>
  );
  return (
    <p className="flex flex-wrap gap-x-3 text-sm">
      {placeNames.includes(name) ? (
        link('Find on the map →', 'place', name)
      ) : (
        <>
          {link('Search the map for this place →', 'locate', mapLocateQuery(name, placeNames))}
          <span className="text-muted">no place of this name yet</span>
          {bibleOnly?.some((location) => location.name === name) && link('Place on the Globe →', 'placeBible', name)}
        </>
      )}
    </p>
  );
}
