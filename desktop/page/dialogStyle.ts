/** The look of the dialogs. It follows the `color-scheme` that the page's root element has. */
export const dialogStyle = `
:host { --paper: light-dark(#fbfaf7, #1a1d26); --ink: light-dark(#22242b, #e6e7ec); --faint: light-dark(#6a6d78, #9a9eac);
  --line: light-dark(#dcdad3, #2f3442); --field: light-dark(#ffffff, #12141b); --main: light-dark(#2f4a7c, #8fb0ee);
  --on-main: light-dark(#ffffff, #10131a); --hover: light-dark(#efede7, #252a36); --warning: light-dark(#a3591b, #e3a467); }
dialog { box-sizing: border-box; padding: 22px 24px 18px; border: 1px solid var(--line); border-radius: 10px;
  background: var(--paper); color: var(--ink); font: 14px/1.5 system-ui, sans-serif; pointer-events: auto;
  box-shadow: 0 18px 50px rgb(0 0 0 / 35%); outline: none; }
dialog::backdrop { background: rgb(10 12 18 / 45%); }
h1 { margin: 0 0 6px; font-size: 16px; font-weight: 600; line-height: 1.4; }
p { margin: 0 0 8px; color: var(--faint); white-space: pre-line; overflow-wrap: anywhere; }
.message { color: var(--ink); }
footer { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px; margin-top: 16px; }
button, input, select { font: inherit; color: inherit; }
button { padding: 5px 14px; border: 1px solid var(--line); border-radius: 6px; background: var(--field); cursor: default; }
button:hover { background: var(--hover); }
button.main { border-color: var(--main); background: var(--main); color: var(--on-main); }
:focus-visible { outline: 2px solid var(--main); outline-offset: 2px; }
.question { width: min(460px, 92vw); max-height: 88vh; overflow: auto; }
.warning h1::before { content: "!"; display: inline-block; width: 20px; margin-right: 9px; border-radius: 50%;
  background: var(--warning); color: var(--paper); font-size: 14px; line-height: 20px; text-align: center; }
.files { width: min(780px, 94vw); }
.files form { display: grid; grid-template-columns: 150px 1fr; gap: 8px 14px; }
.files h1, .files footer { grid-column: 1 / -1; }
.files footer { margin-top: 6px; }
.files output { grid-column: 2; min-height: 21px; color: var(--faint); font-size: 13px; }
nav { grid-row: 2 / 5; display: flex; flex-direction: column; gap: 2px; }
nav button, .way button { border-color: transparent; background: none; text-align: left; }
nav button { padding: 5px 10px; }
.way { display: flex; flex-wrap: wrap; align-items: center; }
.way button { padding: 2px 7px; color: var(--faint); }
.way button:last-child { color: var(--ink); font-weight: 600; }
.way button + button::before { content: "›"; margin: 0 8px 0 -7px; color: var(--faint); font-weight: 400; }
.files select[size] { height: min(340px, 42vh); padding: 4px; border: 1px solid var(--line); border-radius: 6px;
  background: var(--field); scrollbar-width: thin; }
option { padding: 4px 8px; border-radius: 4px; }
select[size] option:checked { background: linear-gradient(var(--main) 0 0); color: var(--on-main); }
.folder { font-weight: 600; }
label { grid-column: 2; display: flex; align-items: center; gap: 10px; color: var(--faint); }
input { flex: 1; padding: 5px 9px; border: 1px solid var(--line); border-radius: 6px; background: var(--field);
  color: var(--ink); }
.files select:not([size]) { grid-column: 2; justify-self: start; padding: 4px 8px; border: 1px solid var(--line);
  border-radius: 6px; background: var(--field); }
`;
