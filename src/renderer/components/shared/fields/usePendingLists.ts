import { useState } from 'react';

/** The form with the texts that still stand in its add boxes added to their lists, and the fields that got one. */
function withPendingItems<Form extends object>(
  form: Form,
  pending: Readonly<Record<string, string | undefined>>,
): { form: Form; added: string[] } {
  const lists = Object.entries(pending).flatMap(([field, text = '']) => {
    const list: unknown = form[field as keyof Form];
    return text.trim() !== '' && Array.isArray(list) ? [[field, [...list, text.trim()]] as const] : [];
  });
  return { form: { ...form, ...Object.fromEntries(lists) }, added: lists.map(([field]) => field) };
}

/** What was typed into the `ChipInput`s of one editor and not yet added. The editor saves `apply(form)`. */
export function usePendingLists<Form extends object>() {
  const [pending, setPending] = useState<Record<string, string>>({});
  return {
    draftFor: (field: keyof Form & string) => (text: string) => setPending((last) => ({ ...last, [field]: text })),
    apply: (form: Form): Form => withPendingItems(form, pending).form,
  };
}
