import { html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';

/** What most people leave as it is: one row that says how it stands, and opens in place. */
export function createFold(title: string, gist: () => string, ...content: HTMLElement[]): HTMLDetailsElement {
  const fold = document.createElement('details');
  fold.className = 'team-fold';
  setHtml(
    fold,
    html`<summary><b>${title}</b><span class="one-line"></span>
      <span class="fold-toggle" aria-hidden="true">${rawHtml(icon('down', 'small'))}</span></summary>
      <div></div>`,
  );
  fold.querySelector('div')?.append(...content);
  const tell = (): void => {
    const line = fold.querySelector('summary span');
    if (line) line.textContent = gist();
  };
  fold.addEventListener('change', tell);
  tell();
  return fold;
}
