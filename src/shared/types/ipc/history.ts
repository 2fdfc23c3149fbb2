import type { BringBackPreview, DeletedRecord, RecordHistory, RecordSave, RestorePreview } from '../facts/history';
import type { ImageView, RefusedImage, StagedImage } from '../records/image';
import { channel } from './channel';

type RecordRef = { kind: string; ref: string };
type SaveRef = RecordRef & { saveId: string };

export const HISTORY_CHANNELS = {
  'history:listFor': channel<(record: RecordRef) => RecordHistory>()(),
  'history:restorePreview': channel<(save: SaveRef) => RestorePreview>()(),
  /** Null when nothing differed from the save. */
  'history:restore': channel<(save: SaveRef) => RecordSave | null>()({ write: 'series' }),
  'history:listDeleted': channel<() => DeletedRecord[]>()(),
  'history:bringBackPreview': channel<(record: RecordRef) => BringBackPreview>()(),
  /** Answers the name under which the record came back. */
  'history:bringBack': channel<(record: RecordRef) => string>()({ write: 'series' }),
  /** Of a disowned record, which returns out of canon. Answers its name. */
  'history:putBackProposed': channel<(record: RecordRef) => string>()({ write: 'series' }),

  'images:list': channel<(kind: string, ref: string) => ImageView[]>()(),
  'images:primary': channel<(kind: string, ref: string) => ImageView | null>()(),
  /** Asks for picture files and stores them; a record shows them only after its Save. */
  'images:stage':
    channel<
      (
        kind: string,
        ref: string,
      ) => { cancelled: true } | { cancelled: false; staged: StagedImage[]; refused: RefusedImage[] }
    >()(),
  'images:discard': channel<(fileNames: string[]) => number>()({ write: 'series' }),
};
