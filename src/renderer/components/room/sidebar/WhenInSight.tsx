import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { pxPerRem } from '../../../appearance';

/** Draws its content when the author can see where it stands, and keeps it from then on. Until then it takes `rem`. */
export function WhenInSight({
  rem,
  topRem,
  children,
}: {
  rem: number;
  /** About how far down the window it stands. Within it, it is drawn without being looked for, which takes a second drawing. */
  topRem: number;
  children: ReactNode;
}) {
  const place = useRef<HTMLDivElement>(null);
  const [wasSeen, setSeen] = useState(() => topRem * pxPerRem() < window.innerHeight);
  useLayoutEffect(() => {
    const element = place.current;
    if (wasSeen || !element) return;
    // The observer answers only after a first frame, which would show this empty.
    if (element.getBoundingClientRect().top < window.innerHeight) {
      setSeen(true);
      return;
    }
    const sight = new IntersectionObserver((entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) setSeen(true);
    });
    sight.observe(element);
    return () => sight.disconnect();
  }, [wasSeen]);
  return wasSeen ? children : <div ref={place} style={{ height: `${rem}rem` }} />;
}
