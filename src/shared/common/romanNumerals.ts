const SYMBOLS: [string, number][] = [
  ['M', 1000],
  ['CM', 900],
  ['D', 500],
  ['CD', 400],
  ['C', 100],
  ['XC', 90],
  ['L', 50],
  ['XL', 40],
  ['X', 10],
  ['IX', 9],
  ['V', 5],
  ['IV', 4],
  ['I', 1],
];

const ROMAN_VALUE: Record<string, number> = Object.fromEntries(SYMBOLS.filter(([symbol]) => symbol.length === 1));

export function toRoman(value: number): string {
  let remainder = value;
  let numeral = '';
  for (const [symbol, worth] of SYMBOLS) {
    while (remainder >= worth) {
      numeral += symbol;
      remainder -= worth;
    }
  }
  return numeral;
}

/** The value of a numeral written as a Roman would, up to 3999; IIII, VX and lower case are none. */
export function parseRoman(numeral: string): number | null {
  let total = 0;
  let lastValue = 0;
  for (const letter of [...numeral].reverse()) {
    const value = ROMAN_VALUE[letter];
    if (value === undefined) return null;
    if (value < lastValue) total -= value;
    else {
      total += value;
      lastValue = value;
    }
  }
  return total > 0 && total <= 3999 && toRoman(total) === numeral ? total : null;
}
