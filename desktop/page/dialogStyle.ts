import type { DialogColours } from '../types';

/** Quiet colours of our own, light or dark as the page's root element says it is. */
const COLOURS: DialogColours = {
  paper: 'light-dark(#fbfaf7, #1a1d26)',
  ink: 'light-dark(#22242b, #e6e7ec)',
  faint: 'light-dark(#5f626d, #9a9eac)',
  line: 'light-dark(#85837c, #6f7688)',
  rule: 'light-dark(#d3d0c7, #3a4050)',
  shade: 'light-dark(#22242b, #000000)',
  field: 'light-dark(#ffffff, #12141b)',
  focus: 'light-dark(#2f4a7c, #8fb0ee)',
  warning: 'light-dark(#a3591b, #e3a467)',
};

const RULES = `
* { box-sizing: border-box; }
dialog { max-width: 90vw; max-height: 90vh; padding: 0; border: 1px solid var(--rule); border-radius: 0.375rem;
  background: var(--paper); color: var(--ink); font-size: 1rem; line-height: 1.5; pointer-events: auto;
  box-shadow: 0 0.25rem 1.5rem rgb(from var(--shade) r g b / 28%); outline: none; }
dialog::backdrop { background: rgb(from var(--shade) r g b / 50%); }
dialog, select { scrollbar-width: thin; scrollbar-color: rgb(from var(--line) r g b / 50%) transparent; }
form { padding: 1.25rem 1.5rem 0; }
h1 { margin: 0 0 0.75rem; font-size: 1.25rem; font-weight: 600; line-height: 1.4; text-wrap: balance; }
p { margin: 0 0 0.5rem; color: var(--faint); white-space: pre-line; overflow-wrap: anywhere; }
.message { color: var(--ink); }
footer { position: sticky; bottom: 0; display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 0.75rem;
  margin: 1.5rem -1.5rem 0; padding: 1rem 1.5rem; border-top: 1px solid var(--rule); background: var(--paper); }
button, input, select { min-height: 2.25rem; font: inherit; color: inherit; border: 1px solid var(--line);
  border-radius: 0.25rem; }
button { padding: 0.25rem 1rem; border-color: rgb(from var(--line) r g b / 60%); background: none; font-size: 0.875rem;
  font-weight: 500; cursor: pointer; }
button:hover { background: rgb(from var(--rule) r g b / 40%); }
button.main { border-color: transparent; background: var(--ink); color: var(--paper); }
:focus-visible { outline: 0.125rem solid var(--focus); outline-offset: 0.125rem; }
input:focus-visible, select:focus-visible { outline-offset: -1px; }
.question { width: 33rem; }
.warning h1 { color: var(--warning); }
.files { width: 50rem; }
.files form { display: grid; grid-template-columns: 9.5rem minmax(0, 1fr); gap: 0.5rem 1rem; }
.files h1, .files footer { grid-column: 1 / -1; }
.files h1 { margin-bottom: 0; }
.files footer { margin-top: 0.5rem; }
nav { grid-row: 2 / 5; display: flex; flex-direction: column; margin-left: -0.5rem; }
nav button, .way button { min-height: 2rem; border-color: transparent; padding: 0.125rem 0.5rem; text-align: left; }
.way { display: flex; flex-wrap: wrap; align-items: center; }
.way button { padding: 0.125rem 0.375rem; color: var(--faint); }
.way button:last-child { color: var(--ink); font-weight: 600; }
.way button + button::before { content: "›" / ""; margin: 0 0.5rem 0 -0.375rem; color: var(--faint); font-weight: 400; }
input, select { padding: 0.25rem 0.75rem; background: var(--field); }
select[size] { height: clamp(6rem, 90vh - 21rem, 22rem); padding: 0.25rem; overflow-y: auto; }
select:not([size]) { grid-column: 2; justify-self: start; }
option { padding: 0.25rem 0.5rem; border-radius: 0.125rem; }
select[size] option:checked { background: linear-gradient(var(--ink) 0 0); color: var(--paper); }
.folder { font-weight: 600; }
output { grid-column: 2; min-height: 1.5em; color: var(--faint); font-size: 0.875rem; }
label { grid-column: 2; display: flex; align-items: center; gap: 0.75rem; font-size: 0.875rem; font-weight: 500; }
input { flex: 1; min-width: 0; font-size: 1rem; font-weight: 400; }
`;

/** The look of the window's own dialogs. Letters and their size are the page's. */
export function dialogStyle(colours: Partial<DialogColours> = {}): string {
  const values = Object.entries({ ...COLOURS, ...colours }).map(([name, value]) => `--${name}: ${value};`);
  return `:host { ${values.join(' ')} }${RULES}`;
}
