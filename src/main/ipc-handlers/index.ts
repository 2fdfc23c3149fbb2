import { createLogger } from '../services/app/logger';
import { registerAiChannels } from './ai';
import { registerBibleChannels } from './bible';
import { registerBookChannels } from './books';
import { registerCitationChannels } from './citations';
import { registerDialogChannels } from './dialogs';
import { registerDocumentTableChannels } from './documentTables';
import { registerEditorChannels } from './editors';
import { registerExchangeChannels } from './exchange';
import { assertEveryChannelHandled, bindHandlerContext, type HandlerContext } from './frame';
import { registerGraphChannels } from './graph';
import { registerHistoryChannels } from './history';
import { registerIdentityChannels } from './identity';
import { registerImageChannels } from './images';
import { registerIngestionChannels } from './ingestion';
import { registerPacketChannels } from './packets';
import { registerRecordChannels } from './records';
import { registerSearchChannels } from './search';
import { registerSeriesChannels } from './series';
import { registerSettingsChannels } from './settings';
import { registerSupportChannels } from './support';
import { registerUpkeepChannels } from './upkeep';
import { registerVariantChannels } from './variants';
import { registerWritersRoomChannels } from './writersRoom';
import { registerWritingRunChannels } from './writingRuns';

let registered = false;

/** Binds every channel to a window. A later window takes the place of the earlier one. */
export function registerIpcHandlers(context: HandlerContext): void {
  bindHandlerContext(context);
  if (registered) return;
  registerSettingsChannels();
  registerAiChannels();
  registerSeriesChannels();
  registerExchangeChannels();
  registerBookChannels();
  registerDialogChannels();
  registerEditorChannels();
  registerBibleChannels();
  registerCitationChannels();
  registerDocumentTableChannels();
  registerHistoryChannels();
  registerImageChannels();
  registerRecordChannels();
  registerVariantChannels();
  registerIdentityChannels();
  registerGraphChannels();
  registerSearchChannels();
  registerUpkeepChannels();
  registerIngestionChannels();
  registerPacketChannels();
  registerWritersRoomChannels();
  registerWritingRunChannels();
  registerSupportChannels();
  assertEveryChannelHandled();
  registered = true;
  createLogger('IPC').info('IPC handlers registered');
}
