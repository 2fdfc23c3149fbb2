/*
 * Parses the colour tokens of both themes out of the stylesheet's text and judges them as numbers,
 * with no page opened. Each pair of a mark and a ground gets a contrast ratio, and the pairs below
 * a check's minimum are listed with its label. The same tokens are then compared between the
 * themes and with the ground that the window opens in. The last check searches the renderer's
 * files line by line for fixed sizes.
 */
import { PAGE_GROUND, THEMES, type Theme } from '../../../../shared/app/appearance';
import type { Recorder } from '../../kit/selfCheck';
import { listSourceFiles, readSource } from '../../kit/sourceText';

type Colour = [red: number, green: number, blue: number];
type Tokens = Record<string, Colour>;
type Pair = [mark: string, ground: string];

function tokensIn(block: string): Tokens {
  // Only three bare numbers match: `--kiln-bg: 20 22 26;` becomes `bg: [20, 22, 26]`. A hex value
  // or one with an alpha is passed over and so counts as a missing token. If a name is declared
  // twice, the later value wins.
  const declared = block.matchAll(/--kiln-([a-z\d-]+)\s*:\s*(\d{1,3})\s+(\d{1,3})\s+(\d{1,3})\s*;/g);
  return Object.fromEntries([...declared].map(([, name, ...channels]) => [name, channels.map(Number) as Colour]));
}

function readThemeTokens(css: string): Record<Theme, Tokens> {
  // A `:root` block without `--kiln-bg` is left out. The light block can't match here, because its
  // attribute selector stands between `:root` and the brace.
  const dark = css.match(/:root\s*\{[^}]*\}/g)?.filter((block) => /--kiln-bg\s*:/.test(block)) ?? [];
  const light = css.match(/:root\[data-theme='light'\]\s*\{[^}]*\}/)?.[0] ?? '';
  return { dark: tokensIn(dark.join('\n')), light: tokensIn(light) };
}

function luminance(colour: Colour): number {
  const [red, green, blue] = colour.map((channel) => {
    const share = channel / 255;
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  }) as Colour;
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function contrast(a: Colour, b: Colour): number {
  const [one, other] = [luminance(a), luminance(b)];
  // The lighter colour goes on top, so the order of the arguments doesn't matter. Black and white
  // give 1.05 / 0.05 = 21, two equal colours give 1.
  return (Math.max(one, other) + 0.05) / (Math.min(one, other) + 0.05);
}

const TONES = ['danger', 'warning', 'success', 'info', 'special'];
const onEveryGround = (marks: string[]): Pair[] =>
  ['bg', 'surface', 'surface-raised'].flatMap((ground) => marks.map((mark): Pair => [mark, ground]));

const TEXT_PAIRS = onEveryGround(['text', 'text-strong', 'muted', 'accent', ...TONES.map((tone) => `${tone}-text`)]);
const FILL_PAIRS = TONES.map((tone): Pair => ['on-accent', `${tone}-solid`]);
/** The frame of a field and the colours of a drawing are no text, but have to be found. */
const MARK_PAIRS = onEveryGround(['edge', ...[1, 2, 3, 4, 5, 6, 7, 8].map((place) => `category-${place}`)]);

export function checkThemes({ ok }: Recorder): void {
  const themes = readThemeTokens(readSource('renderer/tokens.css'));

  function readable(label: string, pairs: Pair[], least: number): void {
    const faint = THEMES.flatMap((theme) =>
      pairs.flatMap(([mark, ground]) => {
        const [a, b] = [themes[theme][mark], themes[theme][ground]];
        // A token that the theme lacks gives 0, which is below every minimum, so the pair is
        // reported and not skipped.
        const ratio = a && b ? contrast(a, b) : 0;
        return ratio >= least ? [] : `${theme}: ${mark} on ${ground} ${ratio.toFixed(2)}`;
      }),
    );
    ok(label, faint.length === 0, faint);
  }
  readable('1. in both themes every text can be read on every ground', TEXT_PAIRS, 4.5);
  readable('2. so can the words on every filled button', FILL_PAIRS, 4.5);
  readable('3. frames and the colours of a drawing stand out from every ground', MARK_PAIRS, 3);

  // The joined keys keep their order of declaration, so both themes have to declare the same names
  // in the same order.
  const names = THEMES.map((theme) => Object.keys(themes[theme]).join());
  ok('4. both themes give every colour', names[0] === names[1], names);

  // `[20, 22, 26]` gives `#14161a`. The padding keeps a channel of 5 as `05`, and the comparison
  // needs lower-case digits in PAGE_GROUND.
  const hexOf = (theme: Theme) => `#${themes[theme].bg?.map((value) => value.toString(16).padStart(2, '0')).join('')}`;
  ok(
    '5. the window opens in the colour that the page then has',
    THEMES.every((theme) => PAGE_GROUND[theme] === hexOf(theme)),
    THEMES.map(hexOf),
  );

  const page = [...listSourceFiles(), 'renderer/page.css', 'renderer/tokens.css'];
  const fixedSizes = page
    .filter((file) => file.startsWith('renderer/'))
    .flatMap((file) =>
      readSource(file)
        .split('\n')
        .filter((line) => /\d(px|pt)\b/.test(line) && !line.includes('--tl-text-scale'))
        .map((line) => `${file}: ${line.trim()}`),
    );
  ok('6. sizes are in rem, so that the text scale moves them all', fixedSizes.length === 0, fixedSizes);
}
