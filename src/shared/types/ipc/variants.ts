/*
 * Types the calls that create, list and unlink versions of characters, locations and props, that
 * tie personas together and rule on them, and that explain versions. Three shared signatures keep
 * the subjects alike. In the `writing:` group the calls that create, link, unlink or rule pass
 * `write: 'series'`, and those that only list or report don't.
 */
import type { PersonaCandidateReport } from '../records/persona';
import type {
  VariantAxis,
  VariantCreation,
  VariantOptions,
  VariantReason,
  VariantRollUp,
  VariantRuling,
} from '../records/variants';
import { channel } from './channel';

/**
 * Characters, locations and props share it, so a change here reaches all three create calls.
 */
type CreateVariant = (sourceName: string, label: string, options: VariantOptions) => VariantCreation;
type ListNames = (name: string) => string[];
/**
 * Both names are plain strings, so the compiler can't catch a swapped pair.
 */
type ChangePair = (nameA: string, nameB: string) => void;

/**
 * `variants:reasons` leaves out refs without a reason: asked for A and B where only B has one, it
 * answers with the single key B. Check that a key is there before reading it.
 */
export const VARIANT_CHANNELS = {
  'writing:createCharacterVariant': channel<CreateVariant>()({ write: 'series' }),
  'writing:listCharacterVariants': channel<ListNames>()(),
  'writing:unlinkCharacterVariant': channel<ChangePair>()({ write: 'series' }),
  'writing:createLocationVariant': channel<CreateVariant>()({ write: 'series' }),
  'writing:listLocationVariants': channel<ListNames>()(),
  'writing:unlinkLocationVariant': channel<ChangePair>()({ write: 'series' }),
  'writing:createPropVariant': channel<CreateVariant>()({ write: 'series' }),
  'writing:listPropVariants': channel<ListNames>()(),
  'writing:unlinkPropVariant': channel<ChangePair>()({ write: 'series' }),

  'writing:linkPersona': channel<ChangePair>()({ write: 'series' }),
  'writing:unlinkPersona': channel<ChangePair>()({ write: 'series' }),
  'writing:listPersonas': channel<ListNames>()(),
  'writing:rulePersona': channel<(nameA: string, nameB: string, ruling: string, reason: string) => void>()({
    write: 'series',
  }),
  'writing:clearPersonaRuling': channel<ChangePair>()({ write: 'series' }),
  'writing:personaRulings': channel<() => VariantRuling[]>()(),
  'writing:personaCandidates': channel<() => PersonaCandidateReport>()(),

  /** Every subject that has versions. Which of them the author looks at is the page's to know. */
  'variants:rollUp': channel<() => VariantRollUp>()(),
  /** Why each of the records is another than the rest of its group; those without a reason are not in it. */
  'variants:reasons': channel<(axis: VariantAxis, refs: string[]) => Record<string, VariantReason>>()(),
  'variants:setReason': channel<(axis: VariantAxis, ref: string, reason: string) => void>()(),
};
