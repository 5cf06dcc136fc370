/*
 * Draws the current reading as plain lines under the heading, with a fold for the details and keys
 * to refresh, copy and close. The readable view finds the panel by its id and the refresh button
 * by its caption, so both are shared with it. A refresh removes the panel and draws a new one; its
 * lines aren't updated in place.
 */
import { $ } from '../../core/dom';
import { editorForm } from '../../core/navigation/product-editor';
import { isVersion } from '../read-times-trace/records';
import { type TimingLine, timingLines } from './text-lines';

/** The reading times of the open product as lines of text, below the heading that was tapped three times. */

export const panelId = 'productReadTimingPanel';
export const refreshCaption = '刷新诊断';
export const heading = (): HTMLElement | null => $('#posEditorAdvancedTitle');

/**
 * Works on the rebuilt panel too, as that keeps the id.
 */
export const removeTextPanel = (): void => document.getElementById(panelId)?.remove();

function lineElement({ text, isStrong, indent = 0 }: TimingLine): HTMLElement {
  const line = document.createElement(isStrong ? 'strong' : 'span');
  line.className = 'read-times-line';
  line.textContent = text;
  // An indent of 3 gives 36px.
  line.style.paddingInlineStart = `${indent * 12}px`;
  return line;
}

function key(caption: string, press: (key: HTMLButtonElement) => void): HTMLButtonElement {
  const button = document.createElement('button');
  Object.assign(button, { type: 'button', className: 'key', textContent: caption });
  button.addEventListener('click', () => press(button));
  return button;
}

/** Answers by the key's caption. */
export async function copyText(text: string, button: HTMLElement): Promise<void> {
  // If the clipboard object is missing, the error is thrown inside the try as well and ends in the
  // failure caption. Callers can drop the promise, as a failed write doesn't reject it.
  try {
    await navigator.clipboard.writeText(text);
    button.textContent = '已复制';
  } catch {
    button.textContent = '复制失败，请重试';
  }
}

function appVersion(): string {
  const version = window.LumatraPlatform?.clientIdentity().version;
  return isVersion(version) ? version : '';
}

export function drawTextPanel(): void {
  const trace = window.VarnoProductReadTiming?.capture();
  const title = heading();
  // A panel that is already there is left alone, so further taps don't add a second one.
  if (!trace || !title || editorForm()?.dataset.mode !== 'edit' || document.getElementById(panelId)) return;
  const lines = timingLines(trace.snapshot(), appVersion());
  const details = document.createElement('details');
  const summary = document.createElement('summary');
  summary.textContent = '更多细节';
  details.append(summary, ...lines.filter(({ isDetail }) => isDetail).map(lineElement));
  const panel = document.createElement('section');
  panel.id = panelId;
  panel.append(...lines.filter(({ isDetail }) => !isDetail).map(lineElement), details);
  // Collected before the keys are added, which keeps their captions out. Lines in a closed fold
  // are included.
  const texts = [...panel.querySelectorAll('.read-times-line, summary')].map(({ textContent }) => textContent);
  panel.append(
    key(refreshCaption, () => {
      // Has to come first: drawTextPanel stops when it finds a panel.
      removeTextPanel();
      drawTextPanel();
    }),
    key('复制完整诊断', (button) => void copyText(texts.join('\n'), button)),
    key('收起', removeTextPanel),
  );
  // Whole, so that the readable view finds all of it.
  title.after(panel);
}
