import type { DialogColours } from '../types';

/** Quiet colours of our own, light or dark as the page's root element says it is. */
const COLOURS: DialogColours = {
  paper: 'light-dark(#fbfaf7, #1a1d26)',
  ink: 'light-dark(#22242b, #e6e7ec)',
  faint: 'light-dark(#5f626d, #9a9eac)',
  line: 'light-dark(#d3d0c7, #3a4050)',
  field: 'light-dark(#ffffff, #12141b)',
  focus: 'light-dark(#2f4a7c, #8fb0ee)',
  warning: 'light-dark(#a3591b, #e3a467)',
};

const RULES = `
dialog { box-sizing: border-box; padding: 1.5rem; border: 1px solid var(--line); border-radius: 0.375rem;
  background: var(--paper); color: var(--ink); font-size: 0.9375rem; line-height: 1.5; pointer-events: auto;
  box-shadow: 0 1rem 3rem rgb(0 0 0 / 35%); outline: none; }
dialog::backdrop { background: rgb(0 0 0 / 45%); }
h1 { margin: 0 0 0.375rem; font-size: 1.0625rem; font-weight: 600; line-height: 1.4; text-wrap: balance; }
p { margin: 0 0 0.5rem; color: var(--faint); white-space: pre-line; overflow-wrap: anywhere; }
.message { color: var(--ink); }
footer { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 0.5rem; margin-top: 1rem; }
button, input, select { font: inherit; color: inherit; border: 1px solid var(--line); border-radius: 0.25rem; }
button { min-height: 2.25rem; padding: 0.25rem 1rem; background: none; font-weight: 500; cursor: pointer; }
button:hover { border-color: var(--faint); }
button.main { border-color: var(--ink); background: var(--ink); color: var(--paper); }
:focus-visible { outline: 2px solid var(--focus); outline-offset: 2px; }
.question { width: min(30rem, 92vw); max-height: 88vh; overflow: auto; }
.warning h1::before { content: "!" / ""; display: inline-block; width: 1.25rem; margin-right: 0.5rem; border-radius: 50%;
  background: var(--warning); color: var(--paper); font-size: 0.875rem; line-height: 1.25rem; text-align: center; }
.files { width: min(50rem, 94vw); }
.files form { display: grid; grid-template-columns: 9.5rem 1fr; gap: 0.5rem 1rem; }
.files h1, .files footer { grid-column: 1 / -1; }
.files footer { margin-top: 0.25rem; }
nav { grid-row: 2 / 5; display: flex; flex-direction: column; }
nav button, .way button { min-height: 2rem; border-color: transparent; padding: 0.125rem 0.5rem; text-align: left; }
.way { display: flex; flex-wrap: wrap; align-items: center; }
.way button { padding: 0.125rem 0.375rem; color: var(--faint); }
.way button:last-child { color: var(--ink); font-weight: 600; }
.way button + button::before { content: "›" / ""; margin: 0 0.5rem 0 -0.375rem; color: var(--faint); font-weight: 400; }
input, select { padding: 0.25rem 0.5rem; background: var(--field); }
select[size] { height: min(22rem, 42vh); padding: 0.25rem; overflow-y: auto; scrollbar-width: thin; }
select:not([size]) { grid-column: 2; justify-self: start; }
option { padding: 0.25rem 0.5rem; border-radius: 0.125rem; }
select[size] option:checked { background: linear-gradient(var(--ink) 0 0); color: var(--paper); }
.folder { font-weight: 600; }
output { grid-column: 2; min-height: 1.5em; color: var(--faint); font-size: 0.875rem; }
label { grid-column: 2; display: flex; align-items: center; gap: 0.75rem; color: var(--faint); }
input { flex: 1; color: var(--ink); }
`;

/** The look of the window's own dialogs. Letters and their size are the page's. */
export function dialogStyle(colours: Partial<DialogColours> = {}): string {
  const values = Object.entries({ ...COLOURS, ...colours }).map(([name, value]) => `--${name}: ${value};`);
  return `:host { ${values.join(' ')} }${RULES}`;
}
