const DIGITS = [...'〇一二三四五六七八九'];
const OTHER_DIGITS: Record<string, number> = { 零: 0, 两: 2, 兩: 2 };
const UNITS: Record<string, number> = { 十: 10, 百: 100, 千: 1000 };

/** As part of a character class. */
export const HAN_NUMERALS = [...DIGITS, ...Object.keys(OTHER_DIGITS), ...Object.keys(UNITS)].join('');

/** The value of "二十一", "一〇二" or "百三"; null for anything else. */
export function parseHan(numeral: string): number | null {
  let [total, digits] = [0, 0];
  for (const sign of numeral) {
    const unit = UNITS[sign];
    const digit = OTHER_DIGITS[sign] ?? DIGITS.indexOf(sign);
    if (unit === undefined && digit < 0) return null;
    total += unit === undefined ? 0 : (digits || 1) * unit;
    digits = unit === undefined ? digits * 10 + digit : 0;
  }
  return numeral === '' ? null : total + digits;
}
