/** "1 chapter", "2 chapters", "1,200 chapters": with the locale's digit grouping. */
export const counted = (count: number, noun: string): string =>
  `${count.toLocaleString()} ${noun}${count === 1 ? '' : 's'}`;
