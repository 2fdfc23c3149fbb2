import { type KeyboardEvent, type Ref, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react';
import { kerningFor } from './kerningFor';
import { READING_FACE } from './Prose';
import { asTyped, lineTop, type Place, placeOn, scrolledAround, scrollToPlace } from './readingPlace';

const widthOf = (box: Element): number => box.getBoundingClientRect().width;

/** A text box doesn't tell where its lines stand; a copy of its text, set in the same way, does. */
function caretPlace(box: HTMLTextAreaElement, width = widthOf(box)): Place {
  const { value, selectionStart: at } = box;
  const lineEnd = value.indexOf('\n', at);
  const text = new Text(`${lineEnd < 0 ? value : value.slice(0, lineEnd)}\u200B`);
  const copy = Object.assign(document.createElement('div'), { className: `fixed invisible ${READING_FACE}` });
  const { top } = box.getBoundingClientRect();
  copy.style.width = `${width}px`;
  copy.style.fontKerning = box.style.fontKerning;
  copy.append(text);
  document.body.append(copy);
  const below = lineTop(text, at) - copy.getBoundingClientRect().top;
  copy.remove();
  return placeOn(box, at, top + below);
}

/** A zoom or another width breaks the lines anew, and the browser would leave a caret deep in the text pages away. */
function keepCaretInView(box: HTMLTextAreaElement): () => void {
  const area = scrolledAround(box);
  const measure = () => ({ width: widthOf(box), height: area.clientHeight });
  let sizeBefore = measure();
  const resizes = new ResizeObserver(() => {
    const placeBefore = caretPlace(box, sizeBefore.width);
    const y = placeBefore.top - area.getBoundingClientRect().top;
    if (y >= 0 && y < sizeBefore.height) scrollToPlace(box, caretPlace(box).top, placeBefore);
    sizeBefore = measure();
  });
  resizes.observe(area);
  return () => resizes.disconnect();
}

/** The box itself never scrolls, so the browser would turn the sheet's page and leave the caret behind. */
function turnPage(event: KeyboardEvent<HTMLTextAreaElement>): void {
  if (event.key !== 'PageDown' && event.key !== 'PageUp') return;
  event.preventDefault();
  const area = scrolledAround(event.currentTarget);
  const line = Number.parseFloat(getComputedStyle(event.currentTarget).lineHeight);
  const lines = Math.max(1, Math.floor(area.clientHeight / line) - 2);
  const isDown = event.key === 'PageDown';
  for (let moved = 0; moved < lines; moved += 1) {
    getSelection()?.modify(event.shiftKey ? 'extend' : 'move', isDown ? 'forward' : 'backward', 'line');
  }
  area.scrollTop += lines * (isDown ? line : -line);
}

export interface ProseEditorHandle {
  text(): string;
  place(): Place;
}

/**
 * `Prose` with a caret; it grows with its text, and the `Sheet` around it scrolls. The browser alone keeps what is
 * typed: handing a whole chapter back to it at every key would make typing heavy.
 */
export function ProseEditor({
  label,
  placeholder,
  storedText,
  typed = storedText,
  startAt,
  readOnly,
  onChanged,
  ref,
}: {
  label: string;
  placeholder: string;
  storedText: string;
  /** The text it begins with, where that isn't the stored one. */
  typed?: string;
  startAt: Place | null;
  readOnly: boolean;
  /** Told after each key whether the text differs from the stored one. */
  onChanged(differs: boolean): void;
  ref: Ref<ProseEditorHandle>;
}) {
  const box = useRef<HTMLTextAreaElement>(null);
  const [start] = useState(() => ({ text: asTyped(typed), place: startAt }));
  useImperativeHandle(ref, () => {
    const element = box.current as HTMLTextAreaElement;
    return { text: () => element.value, place: () => caretPlace(element) };
  }, []);

  useLayoutEffect(() => {
    const { current } = box;
    if (!current) return;
    // Not `defaultValue`, which React writes into the document anew at every drawing.
    current.value = start.text;
    const at = start.place?.at ?? 0;
    current.setSelectionRange(at, at);
    current.focus({ preventScroll: true });
    if (start.place) scrollToPlace(current, caretPlace(current).top, start.place);
    return keepCaretInView(current);
  }, [start]);

  return (
    <textarea
      ref={box}
      aria-label={label}
      placeholder={placeholder}
      spellCheck
      // Otherwise the browser keeps a copy in its profile, also after the series is deleted.
      autoComplete="off"
      readOnly={readOnly}
      style={{ fontKerning: kerningFor(start.text) }}
      onKeyDown={turnPage}
      onInput={(event) => onChanged(event.currentTarget.value !== asTyped(storedText))}
      className={`block field-sizing-content min-h-[8lh] w-full resize-none overflow-clip caret-accent outline-none placeholder:text-muted ${READING_FACE}`}
    />
  );
}
