import { createHash } from 'node:crypto';
import { asList, asRecord, asText, isOneOf } from '../../../../shared/common/unknownValues';
import { PRESENCES, type PresenceAnswer, type PresenceScene } from '../../../../shared/types/timeline/scenePresence';
import type { LaneTool } from '../../ai/structuredOutput';

export const PRESENCE_TEMPERATURE = 0;
export const PRESENCE_MAX_TOKENS = 1024;

export const PRESENCE_TOOL: LaneTool = {
  name: 'record_scene_presence',
  description: 'Record, for each listed character, whether the scene places them here or only names them.',
  input_schema: {
    type: 'object',
    additionalProperties: false,
    properties: {
      answers: {
        type: 'array',
        description: 'One answer per listed character, with the exact name of the list.',
        items: {
          type: 'object',
          additionalProperties: false,
          // In this order, so that the model says where somebody is before it picks its evidence.
          properties: {
            name: { type: 'string', description: 'The character exactly as listed.' },
            presence: { type: 'string', enum: PRESENCES },
            elsewhere: {
              type: 'string',
              description:
                'For named-only: where the text places the character instead of this scene, such as "in prison in Paris". Empty otherwise.',
            },
            quote: {
              type: 'string',
              description:
                'For named-only: the passage of the text that places them there, copied exactly, at least a few words and not only the name. Empty otherwise.',
            },
            reason: { type: 'string', description: 'One short sentence saying why.' },
          },
          required: ['name', 'presence', 'elsewhere', 'quote', 'reason'],
        },
      },
    },
    required: ['answers'],
  },
};

export const PRESENCE_INSTRUCTIONS = `You decide, for one scene of a story, which of its listed characters are actually there.

You are given the scene's title, what happens in it, where it happens, the characters it lists and the text it was read from. Call \`record_scene_presence\` exactly once, with one answer for every listed character.

- "present": the text places them in the scene. They act, speak, are seen, or are with the others there.
- "named-only": the text shows them somewhere else while the scene happens: a letter sent from another place, a report that they are in another town, in prison, abroad or dead. Say in \`elsewhere\` where the text puts them, and give in \`quote\` the passage that puts them there, copied exactly from the text, a few words or more, never only the name.
- "cannot-tell": the text does not settle it. That includes a name that does not appear in the text at all; a character who is talked about, warned of, searched for or written about while the text does not say they are elsewhere; and a character the text places here whom nobody has recognised yet.

A character can be present in disguise or under another name. Being talked about without acting is no evidence of being elsewhere. When the text gives no elsewhere, the answer is "cannot-tell", never "named-only".

Use each name exactly as listed, add no character who is not listed, judge only from the text given, and when in doubt answer "cannot-tell".`;

export const renderScene = ({ name, synopsis, setting, participants, spanText }: PresenceScene): string =>
  [
    `Scene: ${name}`,
    `What happens: ${synopsis || '(not given)'}`,
    `Where: ${setting || '(not given)'}`,
    'Listed characters:',
    ...participants.map((participant) => `- ${participant}`),
    '',
    'Text:',
    '"""',
    spanText,
    '"""',
  ].join('\n');

/** A scene counts as read under this key, so another wording or another model reads it again. */
export const presenceReadKey = (model: string): string =>
  createHash('sha256')
    .update(`${PRESENCE_INSTRUCTIONS}\n${JSON.stringify(PRESENCE_TOOL.input_schema)}\n`)
    .update(`temperature=${PRESENCE_TEMPERATURE}\0${model}`)
    .digest('hex');

export const toAnswers = (raw: unknown): PresenceAnswer[] =>
  asList(asRecord(raw).answers)
    .map(asRecord)
    .flatMap(({ name, presence, elsewhere, quote, reason }) =>
      asText(name) !== '' && isOneOf(PRESENCES, presence)
        ? { name: asText(name), presence, elsewhere: asText(elsewhere), quote: asText(quote), reason: asText(reason) }
        : [],
    );
