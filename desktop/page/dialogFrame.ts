type Child = Node | string | undefined;
type Make = <Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties?: Partial<HTMLElementTagNameMap[Tag]>,
  ...children: Child[]
) => HTMLElementTagNameMap[Tag];

export interface DialogFrame {
  make: Make;
  /** Shows a form above everything else. Undefined is the answer of an author who closes it. */
  show<Answer>(
    kind: string,
    title: string,
    fill: (form: HTMLFormElement, answer: (answer: Answer) => void) => void,
  ): Promise<Answer | undefined>;
}

/**
 * Draws dialogs over the page without its knowledge. They lie in the browser's top layer, above the page's own modals,
 * and in a closed shadow tree, where no script of the page finds them. What the author does there stops before the page
 * can see it: a modal of the page would take a click outside of itself for its own dismissal, and steal the focus back.
 */
export function dialogFrame(style: string): DialogFrame {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(style);
  const open = new Map<EventTarget, ShadowRoot>();

  // A copy of what happened takes its place inside, and what the copy's listeners prevent is prevented.
  function keep(event: Event): void {
    const root = event.target && open.get(event.target);
    const isLeftForDialog = event instanceof FocusEvent && event.relatedTarget && open.has(event.relatedTarget);
    if (root || isLeftForDialog) event.stopImmediatePropagation();
    if (!root || !event.isTrusted) return; // no script answers for the author
    const copy = new Event(event.type, { bubbles: true, cancelable: true });
    let target = root.activeElement;
    if (event instanceof MouseEvent && event.detail > 0) target = root.elementFromPoint(event.clientX, event.clientY);
    if (event instanceof KeyboardEvent) {
      const { key, altKey } = event;
      const isCommand = event.ctrlKey || event.metaKey;
      Object.assign(copy, { key, altKey });
      // Only editing keys mean something here; the others belong to the page or the browser.
      if (event.type === 'keydown' && ((isCommand && !/^[acvxyz]$/i.test(key)) || /^F\d/.test(key))) {
        event.preventDefault();
      }
    }
    if (!(target ?? root).dispatchEvent(copy)) event.preventDefault();
  }
  const KEPT =
    'keydown keyup keypress beforeinput input click dblclick auxclick contextmenu mousedown mouseup mousemove mouseover ' +
    'mouseout pointerdown pointerup pointermove pointerover pointerout pointercancel touchstart touchmove touchend wheel ' +
    'focusin focusout focus blur copy cut paste compositionstart compositionupdate compositionend dragstart dragover drop';
  for (const type of KEPT.split(' ')) addEventListener(type, keep, { capture: true, passive: false });

  const make: Make = (tag, properties = {}, ...children) => {
    const element = Object.assign(document.createElement(tag), properties);
    element.append(...children.filter((child) => child !== undefined));
    return element;
  };

  /** Closing a dialog gives the focus back, but no caret: what the author types next would go nowhere. */
  function rememberCaret(): (() => void) | undefined {
    const box = document.activeElement;
    if (!(box instanceof HTMLTextAreaElement || box instanceof HTMLInputElement)) return;
    const { selectionStart, selectionEnd, selectionDirection } = box;
    return () => {
      if (selectionStart === null || document.activeElement !== box) return;
      box.setSelectionRange(selectionStart, selectionEnd, selectionDirection ?? undefined);
    };
  }

  return {
    make,
    show(kind, title, fill) {
      const host = make('div');
      const root = host.attachShadow({ mode: 'closed' });
      const form = make('form', { method: 'dialog' }, make('h1', { id: 'title', textContent: title }));
      const putCaretBack = rememberCaret();
      const dialog = make('dialog', { className: kind, tabIndex: -1 }, form);
      dialog.setAttribute('aria-labelledby', 'title');
      dialog.setAttribute('aria-describedby', 'message detail');
      root.adoptedStyleSheets = [sheet];
      root.append(dialog);
      document.documentElement.append(host);
      open.set(host, root);
      return new Promise((resolve) => {
        dialog.addEventListener('close', () => {
          host.remove();
          open.delete(host);
          putCaretBack?.();
          resolve(undefined);
        });
        fill(form, (answer) => {
          resolve(answer);
          dialog.close();
        });
        dialog.showModal();
        // With the focus on a button, the next space of whoever is typing would answer the question.
        if (putCaretBack && kind.startsWith('question')) dialog.focus();
      });
    },
  };
}
