/*
 * Offers `show` and `finish` on `window` for whoever runs the inquiry. Repeated calls of `show`
 * update one block in the status line, and `finish` turns it back into plain text. The module
 * remembers the latest progress, so the stop button cancels the inquiry shown when it is clicked.
 */
import { $ } from '../../core/dom';
import type { SalesInquiryProgress } from '../services';

/** In the search's status line: how far the reading has come, and a way to end it. */

interface Block {
  element: HTMLElement;
  heading: HTMLElement;
  stop: HTMLButtonElement;
  bar: HTMLProgressElement;
}

let shown: SalesInquiryProgress | null = null;
let block: Block | null = null;

function createBlock(): Block {
  const element = document.createElement('div');
  element.className = 'sales-inquiry-progress';
  const top = document.createElement('div');
  top.className = 'sales-inquiry-progress-heading';
  const spinner = document.createElement('span');
  spinner.className = 'sales-inquiry-spinner busy-ring';
  spinner.setAttribute('aria-hidden', 'true');
  const heading = document.createElement('strong');
  const stop = document.createElement('button');
  stop.type = 'button';
  stop.className = 'secondary key dense';
  stop.textContent = '停止查询';
  stop.addEventListener('click', () => {
    if (!shown) return;
    shown.onCancel();
    heading.textContent = '正在停止，等待当前商品返回…';
    stop.disabled = true;
  });
  const bar = document.createElement('progress');
  top.append(spinner, heading, stop);
  element.append(top, bar);
  return { element, heading, stop, bar };
}

function show(progress: SalesInquiryProgress): void {
  const line = $('#globalSearchStatus');
  if (!line) return;
  // Other text may have replaced the block meanwhile; then a new one is built.
  if (!block || !line.contains(block.element)) {
    block = createBlock();
    line.replaceChildren(block.element);
  }
  shown = progress;
  const { requestId, message, total, completed, current } = progress;
  line.classList.remove('hidden');
  line.setAttribute('aria-busy', 'true');
  const { element, heading, stop, bar } = block;
  element.dataset.requestId = String(requestId);
  heading.textContent = total > 0 ? `正在查询销量 · ${current} / ${total}` : message;
  stop.disabled = false;
  // Without a total, the bar loses its value and so shows activity without an amount.
  bar.max = total || 1;
  if (total > 0) bar.value = completed;
  else bar.removeAttribute('value');
}

function finish(requestId: number): void {
  // A late end of an earlier inquiry must not clear the one now shown.
  if (shown?.requestId !== requestId) return;
  const line = $('#globalSearchStatus');
  line?.removeAttribute('aria-busy');
  // Leaves the last heading as text, unless something else already took the block's place.
  if (line && block?.element.isConnected) line.textContent = block.heading.textContent;
  shown = null;
  block = null;
}

export function startSalesInquiryProgress(): void {
  window.VarnoSalesInquiryProgress = { show, finish };
}
