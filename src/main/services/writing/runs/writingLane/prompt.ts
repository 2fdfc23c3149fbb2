import { INSTRUCTION_HEADING, type NamingRule } from '../../../../../shared/types/writing/brief';
import { WRITING_UNIT, type WritingUnit } from '../../../../../shared/types/writing/writingRun';

const WORLD_HEADING = 'THE WORLD SO FAR';

export interface WritingPromptInput {
  brief: string;
  instruction: string;
  unit: WritingUnit;
  targetWords?: number;
  namingRules?: readonly NamingRule[];
}

function namingClause(rules: readonly NamingRule[]): string {
  const lines = rules
    .filter(({ alsoCalled }) => alsoCalled.length > 0)
    .map(({ canonical, alsoCalled }) => `- Write "${canonical}" (not: ${alsoCalled.join(', ')})`);
  return lines.length > 0 ? ['Spell names as this world spells them:', ...lines].join('\n') : '';
}

/** Brief and instruction go as they are: neither is shortened or reworded. */
export function writingPrompt(input: WritingPromptInput): { system: string; user: string } {
  const { brief, instruction, unit, targetWords = WRITING_UNIT[unit].words, namingRules = [] } = input;
  const system = [
    'You are a co-author, writing prose inside a world that the author has already built.',
    `Write ${WRITING_UNIT[unit].label.toLowerCase()} — aim for about ${targetWords} words.`,
    'Rules:',
    `- The author's request under "${INSTRUCTION_HEADING}" decides what you write. Everything under "${WORLD_HEADING}" is material to draw on: the author's events are direction, the rest is background. Where they conflict with the request, the request wins.`,
    '- Write finished prose only: no outline, no notes to the author, no commentary on what you wrote.',
    '- Stay inside the world as the material describes it, and invent no facts that contradict it.',
    '- What you write is a PROPOSAL, not canon. The author decides what becomes true.',
    namingClause(namingRules),
  ];
  return {
    system: system.filter(Boolean).join('\n'),
    user: [WORLD_HEADING, brief, '---', INSTRUCTION_HEADING, instruction].join('\n\n'),
  };
}
