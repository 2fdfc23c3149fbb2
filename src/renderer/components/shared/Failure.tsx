/** The sentence of what didn't work, where the author just pressed; nothing while there is none. */
export function Failure({ sentence }: { sentence: string | null }) {
  if (!sentence) return null;
  return (
    <p role="alert" className="text-sm text-danger-text">
      {sentence}
    </p>
  );
}
