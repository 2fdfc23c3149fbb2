/** A cited passage that is speech brings marks of its own, and two at one end would look like a mistake. */
export const inQuotes = (text: string): string => (/^["“„«]|["”“»]$/.test(text.trim()) ? text : `“${text}”`);
