/** What may break a rule, under the name that the failed check gives it, each with the reason why it has to. */
export type Excused = Record<string, string>;

/** Files that name `src` and read files themselves. */
export const ADJUDICATED: Excused = {};

/** Files whose search meets their own text. */
export const H2_ADJUDICATED: Excused = {
  'main/runs/app/vocabularySmoke/tokens.ts': 'It reads the other self-checks too, and leaves its own folder out.',
  'main/runs/upkeep/retentionSmoke/pruneChecks.ts':
    'It only prints the self-checks that delete scratch rows; what it asserts is found among the program files.',
  'main/runs/upkeep/tuningSmoke/sourceChecks.ts':
    'It only prints the names of its own files; what it asserts is found among the program files.',
  'main/runs/ai/apiKeySmoke.ts':
    'No file may read a key variable by its name, itself included; it tells a write from a read by its shape.',
};

/** Self-checks that ask for the providers' state as the machine has it. */
export const H4_ADJUDICATED: Excused = {};

/** Files that change the environment and leave it so. */
export const PAIRING_ADJUDICATED: Excused = {};
