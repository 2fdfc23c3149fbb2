import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { PAGE_GROUND } from '../../src/shared/app/appearance';

const renderer = join(import.meta.dirname, '../../src/renderer');
const sheet = readFileSync(join(renderer, 'tokens.css'), 'utf8');

type Colour = [red: number, green: number, blue: number];

function tokensOf(selector: string): Record<string, Colour> {
  const block = sheet.slice(sheet.indexOf(`\n${selector} {`)).split('}')[0] ?? '';
  const declared = block.matchAll(/--kiln-([a-z\d-]+)\s*:\s*(\d{1,3})\s+(\d{1,3})\s+(\d{1,3})\s*;/g);
  return Object.fromEntries([...declared].map(([, name, ...channels]) => [name, channels.map(Number) as Colour]));
}

const themes = { dark: tokensOf(':root'), light: tokensOf(":root[data-theme='light']") };

function luminance(colour: Colour): number {
  const [red, green, blue] = colour.map((channel) => {
    const share = channel / 255;
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  }) as Colour;
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function contrast(a: Colour, b: Colour): number {
  const [lower, higher] = [luminance(a), luminance(b)].sort((one, other) => one - other) as [number, number];
  return (higher + 0.05) / (lower + 0.05);
}

const GROUNDS = ['bg', 'surface', 'surface-raised'];
const TONES = ['danger', 'warning', 'success', 'info', 'special'];
const CATEGORIES = [1, 2, 3, 4, 5, 6, 7, 8].map((place) => `category-${place}`);
const TEXTS = ['text', 'text-strong', 'muted', 'accent', ...TONES.map((tone) => `${tone}-text`)];
const PAIRS: [mark: string, ground: string, least: number][] = [
  ...GROUNDS.flatMap((ground) => TEXTS.map((text) => [text, ground, 4.5] as [string, string, number])),
  ...TONES.map((tone) => ['on-accent', `${tone}-solid`, 4.5] as [string, string, number]),
  ...GROUNDS.flatMap((ground) => CATEGORIES.map((mark) => [mark, ground, 3] as [string, string, number])),
  // The frame of a field or a button is no text, but has to be found.
  ...GROUNDS.map((ground) => ['edge', ground, 3] as [string, string, number]),
];

test.each(['dark', 'light'] as const)('everything can be read in the %s theme', (theme) => {
  const colours = themes[theme];
  const faint = PAIRS.map(([mark, ground, least]) => ({
    pair: `${mark} on ${ground}`,
    ratio: contrast(colours[mark] as Colour, colours[ground] as Colour),
    least,
  })).filter(({ ratio, least }) => !(ratio >= least));
  expect(faint).toEqual([]);
});

test('both themes give every colour', () => {
  expect(Object.keys(themes.light)).toEqual(Object.keys(themes.dark));
});

test.each(['dark', 'light'] as const)('the %s window opens in the colour that the page then has', (theme) => {
  const hex = themes[theme].bg?.map((channel) => channel.toString(16).padStart(2, '0')).join('');
  expect(PAGE_GROUND[theme]).toBe(`#${hex}`);
});

test('sizes are in rem, so that the text scale moves them all', () => {
  const sources = readdirSync(renderer, { recursive: true, encoding: 'utf8' }).filter((file) =>
    /\.(tsx?|css)$/.test(file),
  );
  const offenders = sources.flatMap((file) =>
    readFileSync(join(renderer, file), 'utf8')
      .split('\n')
      .filter((line) => /\d(px|pt)\b/.test(line) && !line.includes('--tl-text-scale'))
      .map((line) => `${file}: ${line.trim()}`),
  );
  expect(offenders).toEqual([]);
});
