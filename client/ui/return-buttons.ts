/*
 * Gives buttons that lead back a common arrow icon and label. Those in the parsed page are
 * decorated first, then followPage passes on later changes, from which the affected buttons are
 * picked and decorated in the same way. A button counts by its words, its data attribute or its
 * id.
 */
import { $, html, rawHtml, setHtml, whenParsed } from '../core/dom';
import { icon } from './icons';
import { addedElements, followPage } from './page-observer';

/** Every button that leads back looks the same, whoever wrote it. `data-return-button` marks one that doesn't say so. */

const knownIds = [
  'backProductPrimaryCategory',
  'backToBatchRetailEditor',
  'backToSalesDocuments',
  'databaseSetupReturn',
  'lpWorkspaceBack',
  'returnFromCheckout',
  'returnFromOutageSettings',
  'returnToLogin',
];

/**
 * An arrow counts only with something behind it, so a button with nothing but ← is not recognised
 * by its text.
 */
export const saysReturn = (text: string): boolean => /^(返回|退出[\s\S]*返回|←\s*\S)/.test(text);

/** The words beside the arrow, without the arrow that was typed. */
export function returnLabel(text: string): string {
  // "← 返回" becomes "返回", while a lone × becomes empty and leaves just the icon.
  const label = text.replace(/^[←‹]\s*/, '');
  return /^[×✕]$/.test(label) ? '' : label;
}

function isReturnButton(button: HTMLButtonElement, text: string): boolean {
  const isNamed = button.ariaLabel?.startsWith('返回') || saysReturn(text);
  return isNamed || 'returnButton' in button.dataset || knownIds.includes(button.id);
}

function decorate(button: HTMLButtonElement): void {
  const text = button.textContent.trim();
  // The icon marks a finished button. Without this check the change made below could bring the
  // button back here again and again. If the page rewrites the text, the icon goes too and the
  // button is decorated anew.
  if (!isReturnButton(button, text) || button.querySelector('.varno-return-icon')) return;
  const label = returnLabel(text);
  button.classList.add('varno-return-button');
  const arrow = rawHtml(icon('back', 'varno-return-icon'));
  setHtml(button, html`${arrow}${label && html`<span class="varno-return-label">${label}</span>`}`);
}

function changedButtons(records: readonly MutationRecord[]): Set<HTMLButtonElement> {
  const buttons = addedElements<HTMLButtonElement>(records, 'button');
  for (const { type, target } of records) {
    if (type === 'attributes') continue;
    // A change of text has a text node as its target, which has no closest, so the search starts
    // at its parent.
    const button = (target instanceof Element ? target : target.parentElement)?.closest('button');
    if (button) buttons.add(button);
  }
  return buttons;
}

export function startReturnButtons(signal?: AbortSignal): void {
  whenParsed(() => {
    for (const button of document.querySelectorAll('button')) decorate(button);
    followPage((records) => changedButtons(records).forEach(decorate), [], signal);
    $('#returnFromCheckout')?.addEventListener('click', () => window.OutageCheckout?.close(), { signal });
  });
}
