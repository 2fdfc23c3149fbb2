import { TONE_TEXT } from '../tones';

/** How a check or a deed came out, beside the button that began it. */
export function ResultLine({ ok, children }: { ok: boolean; children: string }) {
  return (
    <p role="status" className={`text-sm wrap-anywhere ${TONE_TEXT[ok ? 'success' : 'danger']}`}>
      {ok ? '✓ ' : '✗ '}
      <span>{children}</span>
    </p>
  );
}
