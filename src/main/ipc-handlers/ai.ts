import { AI_PROVIDER_FIRST_RUN_SUGGESTIONS } from '../../shared/ai/constants';
import { asText } from '../../shared/common/unknownValues';
import { deleteCredential } from '../db/queries/ai/savedCredentials';
import {
  assertProvider,
  clearModelTiers,
  coTenancyAllowedForcedByEnv,
  deleteApiKey,
  describeIngestChoice,
  describeIngestProviders,
  getAllKeyStatuses,
  localRunDeviceForcedByEnv,
  resolveAllowCoTenancy,
  resolveLocalRunDevice,
  resolveModelTiers,
  saveApiKey,
  setAllowCoTenancy,
  setIngestProvider,
  setLocalRunDevice,
  setModelTiers,
  unlockSavedKeys,
  usableIngestProviders,
} from '../services/ai/apiKey';
import { markModelReportSeen } from '../services/ai/modelRoster';
import { loadCredential, saveCredential } from '../services/ai/savedCredentials';
import { modelReportForApp } from '../services/ingestion/modelReport';
import { handle, handleSeriesWrite, pushToPage } from './frame';

/** What speaks to a provider brings its client along, which start-up shouldn't wait for. */
const connectionTest = () => import('../services/ai/connectionTest');
const modelChecks = () => import('../services/ai/modelChecks');
const localModels = () => import('../services/ai/localModels');
const runDoors = () => import('./runDoors');

const localRun = () => ({ device: resolveLocalRunDevice(), forcedByEnv: localRunDeviceForcedByEnv() });
const coTenancy = () => ({ allowed: resolveAllowCoTenancy(), forcedByEnv: coTenancyAllowedForcedByEnv() });

export function registerAiChannels(): void {
  handle('apiKey:status', async () => {
    await unlockSavedKeys();
    return getAllKeyStatuses();
  });
  handle('apiKey:save', (provider, key) => saveApiKey(provider, key));
  handle('apiKey:delete', (provider) => deleteApiKey(provider));
  handle('apiKey:test', async (provider) => (await connectionTest()).testApiKey(provider));

  handleSeriesWrite('credentials:save', (service, credential) => saveCredential(service, credential));
  handle('credentials:load', (service) => loadCredential(service));
  handle('credentials:delete', (service) => deleteCredential(service));

  handle('ingestProvider:get', () => ({
    ...describeIngestChoice(),
    usable: usableIngestProviders(),
    providers: describeIngestProviders(),
  }));
  handle('ingestProvider:set', (provider) => {
    setIngestProvider(provider);
    return describeIngestChoice();
  });

  handle('models:get', (provider) => {
    assertProvider(provider);
    return { tiers: resolveModelTiers(provider), suggestions: AI_PROVIDER_FIRST_RUN_SUGGESTIONS[provider] };
  });
  handle('models:set', (provider, tiers) => {
    setModelTiers(provider, tiers);
    return resolveModelTiers(provider);
  });
  handle('models:clear', (provider) => {
    clearModelTiers(provider);
    return resolveModelTiers(provider);
  });
  handle('models:list', async (provider) => (await modelChecks()).listModels(provider));
  handle('models:check', async (provider) => (await modelChecks()).checkChosenModels(provider));
  handle('models:probeBatch', async (provider) => (await modelChecks()).probeBatchAccess(provider));
  handle('models:context', async (provider, model) => {
    const { book } = (await runDoors()).authorisationInput();
    return (await modelChecks()).checkModelContext(provider, model, book);
  });
  handle('models:report', (since) => modelReportForApp(since));
  handle('models:reportSeen', (at) => markModelReportSeen(asText(at) || undefined));

  handle('ollama:pull', async (model) =>
    (await localModels()).downloadModel(model, (progress) => pushToPage('ollama:pullProgress', progress)),
  );
  handle('ollama:pullCancel', async (model) => (await localModels()).cancelDownload(model));
  handle('ollama:catalog', async (refresh) => (await localModels()).assembleCatalog({ refresh: refresh === true }));

  handle('localRun:get', localRun);
  handle('localRun:set', (device) => {
    setLocalRunDevice(device);
    return localRun();
  });
  handle('coTenancy:get', coTenancy);
  handle('coTenancy:set', (allowed) => {
    setAllowCoTenancy(allowed);
    return coTenancy();
  });
}
