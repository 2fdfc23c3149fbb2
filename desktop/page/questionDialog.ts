import type { MessageQuestion } from '../types';
import type { Commands } from './bridgeWorld';
import type { DialogFrame } from './dialogFrame';

export function questionDialog({ make, show }: DialogFrame): Commands {
  return {
    askQuestion: ({ title, message, detail, buttons, kind = 'info', defaultButton = 0 }: MessageQuestion) =>
      show<number>(`question ${kind}`, title, (form, answer) => {
        const footer = make('footer');
        buttons.forEach((label, number) => {
          const button = make('button', { textContent: label, autofocus: number === defaultButton });
          button.classList.toggle('main', number === defaultButton);
          button.addEventListener('click', () => answer(number));
          footer.append(button);
        });
        form.append(
          ...(message === title ? [] : [make('p', { id: 'message', className: 'message', textContent: message })]),
          ...(detail ? [make('p', { id: 'detail', textContent: detail })] : []),
          footer,
        );
      }),
  };
}
