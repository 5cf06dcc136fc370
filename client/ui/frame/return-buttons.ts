/*
 * Gives buttons that lead back a common arrow and label, first after parsing and then whenever
 * `followPage` reports new or changed ones. The text, the accessible name, a known id or the data
 * attribute is enough to recognise one. An arrow already inside means the button is done, which
 * also keeps the code from answering its own changes without end.
 */
import { html, rawHtml, setHtml, whenParsed } from '../../core/dom';
import { icon } from '../look/icons';
import { followPage } from '../page-observer';

/** Every button that leads back looks the same, whoever wrote it. `data-return-button` marks one that doesn't say so. */

const knownIds = [
  'backProductPrimaryCategory',
  'backToBatchRetailEditor',
  'backToSalesDocuments',
  'databaseSetupReturn',
  'lpWorkspaceBack',
  'returnFromOutageSettings',
  'returnToLogin',
];

/**
 * The words must stand at the start, so '不返回' doesn't match, and a typed arrow needs something
 * after it.
 */
const saysReturn = (text: string): boolean => /^(返回|退出[\s\S]*返回|←\s*\S)/.test(text);

/** The words beside the arrow, without the arrow that was typed. */
function returnLabel(text: string): string {
  const label = text.replace(/^[←‹]\s*/, '');
  // A lone cross gives way to the drawn arrow and leaves no label.
  return /^[×✕]$/.test(label) ? '' : label;
}

function isReturnButton(button: HTMLElement, text: string): boolean {
  const isNamed = saysReturn(text) || button.ariaLabel?.startsWith('返回');
  return isNamed || knownIds.includes(button.id) || button.hasAttribute('data-return-button');
}

function decorate(button: HTMLElement): void {
  const text = button.textContent.trim();
  if (!isReturnButton(button, text) || button.querySelector('.varno-return-icon')) return;
  const label = returnLabel(text);
  button.classList.add('varno-return-button');
  const arrow = rawHtml(icon('back', 'varno-return-icon'));
  // The label is built from the text alone, so elements inside the old button are not kept, just
  // their words.
  setHtml(button, html`${arrow}${label && html`<span class="varno-return-label">${label}</span>`}`);
}

export function startReturnButtons(signal?: AbortSignal): void {
  whenParsed(() => {
    for (const button of document.querySelectorAll('button')) decorate(button);
    followPage(
      (changes) => {
        changes.added('button').forEach(decorate);
        changes.around('button').forEach(decorate);
      },
      [],
      signal,
    );
  });
}
