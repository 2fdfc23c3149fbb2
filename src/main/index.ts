import { createLogger } from './services/logger';

createLogger('Main').info('Taleweft starting...');
