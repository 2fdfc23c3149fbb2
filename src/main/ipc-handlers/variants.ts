import type { VariantCreation, VariantKind, VariantOptions } from '../../shared/types/records/variants';
import { getVariantReasons, setVariantReason } from '../db/queries/records/variants/variantReasons';
import type { TransactionJob } from '../db/transaction';
import { assembleVariantRollUp } from '../services/audits/variantRollUp';
import { notedWrite } from '../services/history/notedWrites';
import { savedWrite } from '../services/history/savedWrites';
import {
  clearPersonaRuling,
  createCharacterVariantRows,
  linkPersonaPair,
  listCharacterPersonas,
  listCharacterVariants,
  listPersonaRulings,
  rulePersonaPair,
  unlinkCharacterVariants,
  unlinkPersonaPair,
} from '../services/records/characters/characterVariants';
import { derivePersonaCandidates } from '../services/records/characters/personaCandidates';
import {
  createLocationVariantRows,
  listLocationVariants,
  unlinkLocationVariants,
} from '../services/records/locationGraph';
import { createPropVariantRows, listPropVariants, unlinkPropVariants } from '../services/records/propGraph';
import { getHandlerContext, handle, handleSeriesWrite } from './frame';

/** Makes a record, which begins its History, and changes the one it is a version of. */
const createNoted =
  (create: typeof createCharacterVariantRows) =>
  (sourceName: string, label: string, options: VariantOptions): Promise<VariantCreation> =>
    notedWrite('variant', () => create(getHandlerContext().graphClient, sourceName, label, options, 'human'));

/** Changes what stands between two records of a kind. It is part of both, so each gets an entry of its History. */
const savedOnBoth =
  <More extends unknown[], T>(
    kind: VariantKind,
    change: (nameA: string, nameB: string, ...more: More) => ReturnType<TransactionJob<T>>,
  ) =>
  async (nameA: string, nameB: string, ...more: More): Promise<void> => {
    await savedWrite<T>(kind, nameA, () => change(nameA, nameB, ...more), { alsoRefs: [nameB] });
  };

export function registerVariantChannels(): void {
  handleSeriesWrite('writing:createCharacterVariant', createNoted(createCharacterVariantRows));
  handle('writing:listCharacterVariants', listCharacterVariants);
  handleSeriesWrite('writing:unlinkCharacterVariant', savedOnBoth('character', unlinkCharacterVariants));
  handleSeriesWrite('writing:createLocationVariant', createNoted(createLocationVariantRows));
  handle('writing:listLocationVariants', listLocationVariants);
  handleSeriesWrite('writing:unlinkLocationVariant', savedOnBoth('location', unlinkLocationVariants));
  handleSeriesWrite('writing:createPropVariant', createNoted(createPropVariantRows));
  handle('writing:listPropVariants', listPropVariants);
  handleSeriesWrite('writing:unlinkPropVariant', savedOnBoth('prop', unlinkPropVariants));

  handleSeriesWrite(
    'writing:linkPersona',
    savedOnBoth('character', (nameA, nameB) => linkPersonaPair(nameA, nameB, 'human')),
  );
  handleSeriesWrite('writing:unlinkPersona', savedOnBoth('character', unlinkPersonaPair));
  handle('writing:listPersonas', listCharacterPersonas);
  handleSeriesWrite(
    'writing:rulePersona',
    savedOnBoth('character', (nameA, nameB, ruling: string, reason: string) =>
      rulePersonaPair(nameA, nameB, ruling, reason, 'human'),
    ),
  );
  handleSeriesWrite('writing:clearPersonaRuling', savedOnBoth('character', clearPersonaRuling));
  handle('writing:personaRulings', listPersonaRulings);
  handle('writing:personaCandidates', derivePersonaCandidates);

  handle('variants:rollUp', assembleVariantRollUp);
  handle('variants:reasons', (axis, refs) => Object.fromEntries(getVariantReasons(axis, refs)));
  handle('variants:setReason', (axis, ref, reason) => setVariantReason(axis, ref, reason, 'human'));
}
