import { dispatchHeadlessRun } from './dispatch';
import { createLogger } from './services/logger';

const logger = createLogger('Main');

logger.info('Taleweft starting...');
await dispatchHeadlessRun('A');
await dispatchHeadlessRun('B');
