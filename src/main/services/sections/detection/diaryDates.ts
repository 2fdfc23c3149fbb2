/** Tells the days of a diary from numbered titles: "3. Mai 1898", "4. Mai". */

/** Those of the chapter words. */
const LANGUAGES = ['en', 'fr', 'de', 'de-AT', 'es', 'pt', 'ru'];

/** The months as dates have them, short ones too: "sept", "мая". */
function listMonths(language: string): string[] {
  const formats = (['long', 'short'] as const).flatMap((month) =>
    [undefined, 'numeric' as const].map((day) => new Intl.DateTimeFormat(language, { month, day, timeZone: 'UTC' })),
  );
  return formats.flatMap((format) =>
    Array.from({ length: 12 }, (_, month) => {
      const name = format.formatToParts(Date.UTC(2000, month)).find(({ type }) => type === 'month')?.value ?? '';
      return name.replace('.', '');
    }),
  );
}

const MONTH = new RegExp(`^(?:(?:${LANGUAGES.flatMap(listMonths).join('|')})(?!\\p{L})|[\\dIVX]+\\.(?=\\s*\\d))`, 'iu');

/** The month that may follow a day. */
export const monthOf = (title: string): string | undefined => MONTH.exec(title)?.[0].toLowerCase();

/** In a diary a month follows on itself. In a novel of twelve months, each of them is a chapter. */
export function withoutDates<Heading extends { number: number; month?: string }>(headings: Heading[]): Heading[] {
  const isDiary = headings.some(({ month, number }, at) => {
    const next = headings[at + 1];
    return month !== undefined && next?.month === month && next.number !== number;
  });
  return isDiary ? headings.filter(({ month }) => month === undefined) : headings;
}
