/*
 * Opens the help dialog from an element with `data-salary-help`, whose value names the topic. One
 * listener on the document serves the signs, also those that are drawn later. The body is built
 * anew at each opening, while `VarnoHelpAutoClose` opens and closes the dialog; without it the
 * dialog stays shut.
 */
import { $, html, type Markup, rawHtml, setHtml, setOptionalTextContent } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { type SalaryHelpTopic, salaryHelpContent } from './help-topics';

const dialog = (): HTMLDialogElement | null => $<HTMLDialogElement>('#salaryHelpDialog');

function openSalaryHelp(name = ''): void {
  // Keeps a name such as `constructor` from finding an inherited member.
  const topic = Object.hasOwn(salaryHelpContent, name) ? salaryHelpContent[name] : undefined;
  if (!topic || !dialog()) return;
  setOptionalTextContent('salaryHelpTitle', topic.title);
  setHtml($('#salaryHelpBody'), topicMarkup(topic));
  window.VarnoHelpAutoClose?.openDialog(dialog());
}

function topicMarkup(topic: SalaryHelpTopic): Markup {
  if ('sections' in topic)
    return html`${topic.sections.map(
      ({ icon: sign, title, paragraphs }) =>
        html`<section><h3>${rawHtml(icon(sign, 'small'))} ${title}</h3>${paragraphs.map((text) => html`<p>${text}</p>`)}</section>`,
    )}`;
  return html`<p>${topic.intro}</p><ul>${topic.points.map((point) => html`<li>${point}</li>`)}</ul>
    <p class="account-help-note">${topic.source}</p>`;
}

export function bindSalaryHelp(): void {
  // Before the card in which the sign stands takes the press for its own
  document.addEventListener(
    'click',
    (event) => {
      // The press may land on an icon within the sign, so the nearest element with the attribute
      // counts.
      const sign = event.target instanceof Element ? event.target.closest<HTMLElement>('[data-salary-help]') : null;
      if (!sign) return;
      event.preventDefault();
      event.stopPropagation();
      openSalaryHelp(sign.dataset.salaryHelp);
    },
    true,
  );
  dialog()?.addEventListener('click', ({ target }) => {
    // A press on the backdrop has the dialog itself as its target.
    const closes =
      target === dialog() || (target instanceof Element && target.closest('#closeSalaryHelp, #confirmSalaryHelp'));
    if (closes) window.VarnoHelpAutoClose?.closeDialog(dialog());
  });
}
