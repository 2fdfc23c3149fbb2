import { useState } from 'react';
import { NewLocationHere } from '../../../../src/renderer/components/map/NewLocationHere';

/** Stands in for a map: a click on its ground opens the box there. */
export function Exhibit() {
  const [at, setAt] = useState<{ x: number; y: number } | null>({ x: 40, y: 40 });
  const [created, setCreated] = useState('');
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: a point is chosen with the pointer
    <div className="relative h-full" onClick={({ clientX, clientY }) => setAt({ x: clientX, y: clientY })}>
      <h1>A map</h1>
      <output>{created}</output>
      {at && (
        <NewLocationHere
          at={at}
          placeNames={['Harbour', 'Hollow Creek']}
          error={null}
          busy={false}
          onCreate={(location) => setCreated(JSON.stringify(location))}
          onCancel={() => setAt(null)}
        />
      )}
    </div>
  );
}
