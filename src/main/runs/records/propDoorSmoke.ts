/*
 * Takes a prop through saving, a targeted change, deletion, the making of a variant and the
 * recording of a reason, all in one empty series. Each step works on the records left by the one
 * before, so the steps cannot be reordered freely. In between, the schema is inspected to show
 * that the catalogue tables are absent and that each field has a column. Conditions are worked out
 * before they are recorded, so that a failure can name the part that went wrong.
 */
import { fieldNames, PROP_FIELDS } from '../../../shared/facts/bibleFields';
import type { PropProfile } from '../../../shared/types/records/records';
import { getRawDatabase } from '../../db/database';
import {
  deletePropProfile,
  getPropProfile,
  listPropProfiles,
  upsertPropProfile,
} from '../../db/queries/records/propProfiles';
import {
  getVariantReason,
  getVariantReasons,
  setVariantReason,
} from '../../db/queries/records/variants/variantReasons';
import { createPropVariantCore, listPropVariants, PROP_SET_COLS } from '../../services/records/propGraph';
import { selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';
import { fixtureProp, PROP_CLOSING } from './fixtureProp';

const REVOLVER = 'The service revolver';
const LOCKET = 'The locket';
const REASON = 'Bought at retail, not the one from the case.';

const fields = fieldNames(PROP_FIELDS) as (keyof PropProfile)[];

/**
 * A lookup that finds nothing gives undefined, so the selected 1 serves merely to tell a present
 * table from an absent one.
 */
const tableExists = (name: string): boolean =>
  getRawDatabase().prepare("SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?").get(name) !== undefined;

/**
 * Compares field by field as JSON text, so lists match by content and order, and a null differs
 * from an undefined. Two null props would agree on everything, which is why the first check also
 * asks that the stored prop is not null.
 */
const agree = (one: PropProfile | null, other: PropProfile | null, except?: keyof PropProfile): boolean =>
  fields.every((field) => field === except || JSON.stringify(one?.[field]) === JSON.stringify(other?.[field]));

/** What the prop editor does to records, from the first Save to a variant with its reason. */
export const runPropDoorSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'PROP_DOOR', closing: PROP_CLOSING }, ({ ok }) =>
    withEmptySeries(() => {
      const written = fixtureProp(REVOLVER);
      upsertPropProfile(written);
      const stored = getPropProfile(REVOLVER);
      ok(
        `1. a narrative prop round-trips with all ${fields.length} catalog fields intact`,
        stored !== null && agree(stored, written),
        stored ? 'at least one field did not survive the write' : 'getPropProfile returned null',
      );

      // The whole stored record goes back in with one field replaced. The comparison leaves that
      // field out, and its new value is checked on its own.
      upsertPropProfile({ ...stored, currentHolder: 'Watson' });
      const changed = getPropProfile(REVOLVER);
      const keepsOthers = agree(changed, stored, 'currentHolder');
      ok(
        '2. a targeted update changes ONE field and clears none of the others',
        changed?.currentHolder === 'Watson' && keepsOthers,
        `holder ${changed?.currentHolder}, others kept ${keepsOthers}`,
      );

      // A second prop is needed so that deletion has a sibling to spare. The length is taken
      // before the delete and the names after it, so the expected course is 2 and then 1.
      upsertPropProfile(fixtureProp(LOCKET));
      const listed = listPropProfiles().length;
      deletePropProfile(LOCKET);
      const names = listPropProfiles().map(({ name }) => name);
      const isOnlyRevolver = names.length === 1 && names[0] === REVOLVER;
      ok(
        '3. delete removes the prop, leaving its siblings',
        listed === 2 && isOnlyRevolver && getPropProfile(LOCKET) === null,
        `${listed} before, ${names.length} after`,
      );

      // Keeps the names that do exist, so the expected result is an empty list and a failure can
      // print the tables it found.
      const catalogue = ['props', 'scene_props', 'material_presets'].filter(tableExists);
      ok(
        '4. ★ the Plotkiln asset catalogue does not exist — one word, one table',
        catalogue.length === 0,
        `still present: [${catalogue.join(', ')}]`,
      );
      // The names were read after the deletion and before the variant is made, so the revolver
      // must be the sole entry.
      const hasProfiles = tableExists('prop_profiles');
      ok(
        '4b. ★ …and the narrative domain survived it, holding exactly the props this run wrote',
        hasProfiles && isOnlyRevolver,
        `prop_profiles ${hasProfiles}, [${names.join(', ')}]`,
      );

      // Both comparisons start from the catalogue of fields: the settable list must equal it in
      // content and order, while the table may have further columns. The name currentHolder is
      // looked up as current_holder.
      const columns = getRawDatabase().prepare("SELECT name FROM pragma_table_info('prop_profiles')").pluck().all();
      const areSettable = JSON.stringify(PROP_SET_COLS) === JSON.stringify(fields);
      const haveColumns = fields.every((field) =>
        columns.includes(field.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)),
      );
      ok(
        '5. ★ PROP_SET_COLS === PROP_FIELDS, and every catalog field is a real prop_profiles column',
        areSettable && haveColumns,
        `settable ${areSettable}, columns ${haveColumns}: ${columns.join(', ')}`,
      );

      // The returned key is how the new variant is addressed from here on. It must be the single
      // entry in the revolver's variant list, which does not name the revolver itself.
      const { key } = createPropVariantCore(REVOLVER, 'Reichenbach', { copyFields: false }, 'human');
      const variants = listPropVariants(REVOLVER);
      ok(
        '6. the variant core mints a co-resident prop and links it into the variant class',
        variants.length === 1 && variants[0] === key,
        `${key}: [${variants.join(', ')}]`,
      );
      const isProfile = getPropProfile(key) !== null;
      const isCatalogued = tableExists('props');
      ok(
        '6b. ★ …and the minted variant is a prop_profiles row, never a catalogue row',
        isProfile && !isCatalogued,
        `profile ${isProfile}, catalogue ${isCatalogued}`,
      );

      setVariantReason('prop', key, REASON, 'human');
      const reason = getVariantReason('prop', key)?.reason;
      ok(
        '7. a reason recorded on the PROP axis persists and reads back byte-identical',
        reason === REASON,
        reason === undefined ? 'getVariantReason returned null' : `got "${reason}"`,
      );
      // Asks for both refs although one has a reason. The revolver must be absent from the map, so
      // the reason is neither spread over the variant class nor replaced by an empty entry.
      const reasons = getVariantReasons('prop', [REVOLVER, key]);
      ok(
        '7b. …and the BATCHED read the Variants tab actually calls returns it under its ref',
        reasons.get(key)?.reason === REASON && !reasons.has(REVOLVER),
        [...reasons.keys()].join(', '),
      );
    }),
  );
