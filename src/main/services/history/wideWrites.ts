import { subjectQueueId } from '../../../shared/subjectQueueId';
import type { Provenance } from '../../../shared/types/bible';
import type { RecordSave, SavedForm } from '../../../shared/types/history';
import { isDatabaseInForce } from '../../db/database';
import {
  anySaveUnder,
  getRecordSaveAt,
  listHistoryEnds,
  listRecordSavesAfter,
} from '../../db/queries/recordSaves';
import { type ListedKind, listSavedRecords, namesIn, savedRowOf } from '../../db/queries/savedForms';
import { provenanceOfCandidate } from '../../db/queries/textProvenance';
import { differingFields, recordSave } from './recordSave';
import { inHistory, noteGone, type Write } from './savedWrites';
import { setAsideDeleted } from './setAside';

/** Writes that may touch any record: each that they changed gets its entry, whichever it was. */
