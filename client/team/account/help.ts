/*
 * Shows short explanations in one shared dialog. A press on a marked element is caught at the
 * document, its topic looked up by name and written into the dialog, which the global
 * VarnoHelpAutoClose opens and closes.
 */
import { $, html, setHtml, setOptionalTextContent } from '../../core/dom';
import { helpTopic } from './help-topics';

const dialog = (): HTMLDialogElement | null => $<HTMLDialogElement>('#accountHelpDialog');

function openAccountHelp(name: string | undefined): void {
  const topic = helpTopic(name);
  // An unknown name opens nothing, though the press has already been stopped by then.
  if (!topic || !dialog()) return;
  setOptionalTextContent('accountHelpTitle', topic.title);
  setHtml(
    $('#accountHelpText'),
    html`<p>${topic.intro}</p><ul>${topic.points.map((point) => html`<li>${point}</li>`)}</ul>
      ${topic.note && html`<p class="account-help-note">${topic.note}</p>`}`,
  );
  window.VarnoHelpAutoClose?.openDialog(dialog());
}

function closeAccountHelp(): void {
  window.VarnoHelpAutoClose?.closeDialog(dialog());
}

/** Every element marked `data-account-help` explains a topic, whichever area it stands in. */
export function startAccountHelp(): void {
  // Before the row or the card in which it stands takes the press for its own
  document.addEventListener(
    'click',
    (event) => {
      // The press may land on something inside the marked element, such as an icon.
      const button = event.target instanceof Element ? event.target.closest<HTMLElement>('[data-account-help]') : null;
      if (!button) return;
      event.preventDefault();
      event.stopPropagation();
      openAccountHelp(button.dataset.accountHelp);
    },
    true,
  );
}

export function bindAccountHelp(): void {
  dialog()?.addEventListener('click', ({ target }) => {
    // A press on the backdrop reports the dialog itself as its target.
    const closes = target === dialog() || (target instanceof Element && target.closest('[data-close-account-help]'));
    if (closes) closeAccountHelp();
  });
}
