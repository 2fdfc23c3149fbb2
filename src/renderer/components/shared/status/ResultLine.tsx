import { TONE_TEXT } from '../tones';
import { useArriving } from './useArriving';

/** How a check or a deed came out, beside the button that began it. */
export function ResultLine({ ok, children }: { ok: boolean; children: string }) {
  const isArriving = useArriving('status');
  return (
    <p role="status" className={`text-sm wrap-anywhere ${TONE_TEXT[ok ? 'success' : 'danger']}`}>
      <span aria-hidden={isArriving}>
        {ok ? '✓ ' : '✗ '}
        <span>{children}</span>
      </span>
    </p>
  );
}
