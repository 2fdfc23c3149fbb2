import { CO_TENANCY_ALLOW_ENV_VAR, PROVIDER_CHOICE_PLACE, SPEND_ALLOW_ENV_VAR } from '../../../../shared/ai/constants';
import type { RunAsks } from '../../../../shared/types/ai/ai';
import { resolveAllowCoTenancy } from '../apiKey';
import { coTenancyQuestion } from './door';

/** The answers of a run that nobody attends: no, unless the author has said yes beforehand. Each goes to `log`. */
export const headlessAsks = (log: (line: string) => void): RunAsks => ({
  askOverride: async () => undefined,

  async askSpend(question) {
    const allowed = process.env[SPEND_ALLOW_ENV_VAR] === '1';
    log(`SPEND — ${question.replace(/[\r\n]+/g, ' ')}`);
    log(
      allowed
        ? `SPEND — proceeding: ${SPEND_ALLOW_ENV_VAR}=1 is set for this session.`
        : `SPEND — stopping. Nothing has been sent and nothing has been billed. Set ${SPEND_ALLOW_ENV_VAR}=1 for one session to allow an unattended paid run.`,
    );
    return allowed;
  },

  async askCoTenancy(provider, tiers) {
    const warning = await coTenancyQuestion(provider, tiers);
    if (!warning) return undefined;
    const accepted = resolveAllowCoTenancy();
    log(`CO-TENANCY — ${warning}`);
    log(
      accepted
        ? 'CO-TENANCY — proceeding: this computer is set to allow background runs beside other work.'
        : `CO-TENANCY — stopping. Nothing has been read. ${PROVIDER_CHOICE_PLACE} has the checkbox that allows this, or set ${CO_TENANCY_ALLOW_ENV_VAR}=1 for one session.`,
    );
    return { accepted };
  },
});
