export const sumOf = <Thing>(things: readonly Thing[], amountOf: (thing: Thing) => number): number =>
  things.reduce((total, thing) => total + amountOf(thing), 0);

export const sum = (amounts: readonly number[]): number => sumOf(amounts, (amount) => amount);
