import type { ReleaseVerdict } from '../../support/releaseList';
import type {
  HealthCheckResult,
  LogFileRow,
  SavedSupportReport,
  SupportBundle,
  SupportMailOutcome,
} from '../app/support';
import { channel } from './channel';

export const SUPPORT_CHANNELS = {
  'doctor:run': channel<() => HealthCheckResult[]>()(),
  /** The health check's row of the local model server, alone. */
  'ollama:status': channel<() => HealthCheckResult>()(),

  'release:check': channel<() => ReleaseVerdict>()(),
  'release:open': channel<(url: string) => void>()(),

  'logs:list': channel<() => LogFileRow[]>()(),
  /** Null for what is no file of the logs folder, or can't be read. */
  'logs:read': channel<(fileName: string) => string | null>()(),
  'logs:openFolder': channel<() => { path: string }>()(),

  'support:preview': channel<(onlyFileName?: string) => SupportBundle>()(),
  /** Into the Downloads folder. */
  'support:save': channel<(text: string, suggestedFileName?: string) => SavedSupportReport>()(),
  'support:mail': channel<(summary: string, subjectSuffix?: string) => SupportMailOutcome>()(),
};
