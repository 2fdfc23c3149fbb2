import { useEffect, useEffectEvent, useRef } from 'react';
import { useLocation, useSearchParams } from 'react-router';

/**
 * The keys after the "?" of a page's address. `obey` is called once for each visit of an address, also when a link
 * leads to the same one again, and not before `ready`.
 */
export function useAddressKeys(obey?: (keys: URLSearchParams) => void, ready = true) {
  const location = useLocation();
  const [keys, setKeys] = useSearchParams();
  const obeyed = useRef<typeof location>(null);
  const obeyKeys = useEffectEvent(() => obey?.(keys));
  useEffect(() => {
    if (!ready || obeyed.current === location) return;
    obeyed.current = location;
    obeyKeys();
  }, [location, ready]);

  const isOpen = useRef(false);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);

  /** Adds no step for Back. After a wait the author may be on another page, and isn't fetched back from there. */
  function replaceKeys(replacement: Record<string, string>): void {
    if (isOpen.current) setKeys(replacement, { replace: true });
  }
  return { keys, replaceKeys };
}
