import { useEffect, useEffectEvent, useRef } from 'react';

/** Stands after a list, and tells when less than two screens of it are left. Give it a new `key` when the list grows. */
export function ListEnd({ onNear }: { onNear(): void }) {
  const lastScreens = useRef<HTMLDivElement>(null);
  const tell = useEffectEvent(onNear);
  useEffect(() => {
    const sight = new IntersectionObserver((seen) => seen.some(({ isIntersecting }) => isIntersecting) && tell());
    if (lastScreens.current) sight.observe(lastScreens.current);
    return () => sight.disconnect();
  }, []);
  return (
    <div className="relative [overflow-anchor:none]">
      <div ref={lastScreens} className="pointer-events-none absolute bottom-0 h-[200dvh] w-px" />
    </div>
  );
}
