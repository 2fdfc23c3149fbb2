import { currentDatabasePath } from '../db/database';
import { writeWhole } from '../files/writeWhole';
import { resolveBookContext } from '../services/ingestion/bookIdentity';
import { promoteAgainIn } from '../services/ingestion/tasks/promotionTask';
import { getHandlerContext, handle, runPinnedToSeries } from './frame';

/** It brings the providers' clients along, which start-up shouldn't wait for. */
const loadDoor = () => import('../services/ingestion/packets/readingPacketDoor');

/** Planning waits, for the steer and the local server: the author may open another series meanwhile. */
const pinned = <T>(job: (door: Awaited<ReturnType<typeof loadDoor>>) => Promise<T>): Promise<T> =>
  runPinnedToSeries(currentDatabasePath(), async () => job(await loadDoor()));

const sizing = (model: string, sizeTokens?: number | null) => ({ model, sizeTokens, book: resolveBookContext() });

const textOf = (documentId: string, index: number, model: string, size: number): Promise<string> =>
  pinned((door) => door.packetText({ documentId, index, ...sizing(model, size) }));

export function registerPacketChannels(): void {
  handle('packet:prepare', (filePath, hand, model, size) =>
    pinned((door) => door.preparePacketRead({ filePath, hand, ...sizing(model, size) })),
  );
  handle('packet:prepareStored', (documentId, model, size) =>
    pinned((door) => door.prepareStoredPacketRead({ documentId, ...sizing(model, size) })),
  );
  handle('packet:view', (documentId, model, size) =>
    pinned((door) => door.viewPacketPlan({ documentId, ...sizing(model, size) })),
  );
  handle('packet:text', textOf);
  handle('packet:accept', (documentId, index, pasted, answers, model, size, isConfirmed) =>
    pinned((door) =>
      door.acceptPacketAnswer({
        ...{ ...answers, documentId, index, pasted, isConfirmed, ...sizing(model, size) },
        promoteAgain: promoteAgainIn(getHandlerContext().graphClient),
      }),
    ),
  );

  handle('packet:save', async (documentId, index, model, size) => {
    const text = await textOf(documentId, index, model, size);
    const destFile = await getHandlerContext().window.chooseSaveFile({
      title: `Save reading packet ${index}`,
      proposedName: `reading-packet-${String(index).padStart(2, '0')}.md`,
      filter: { name: 'Markdown', extensions: ['md'] },
    });
    if (!destFile) return { cancelled: true };
    writeWhole(destFile, text);
    return { destFile, bytes: Buffer.byteLength(text) };
  });
}
