/*
 * Adds a progress block to a container and hands back the function that updates it; removing or
 * hiding the block is left to the caller.
 */
import { count } from '../../ui/numbers/amounts';

/** Without a total the work goes on, but nobody knows how far it is. */
export type ShowProgress = (text: string, done: number, total?: number) => void;

export function createSetupProgress(container: HTMLElement): ShowProgress {
  const block = document.createElement('div');
  block.className = 'progress';
  const text = document.createElement('b');
  text.textContent = '正在准备…';
  const amount = document.createElement('span');
  const bar = document.createElement('progress');
  bar.max = 100;
  bar.setAttribute('aria-label', '配置进度');
  block.append(text, amount, bar);
  container.append(block);
  return (line, done, total = 0) => {
    // A caller may have hidden the block meanwhile; the next update brings it back.
    block.hidden = false;
    text.textContent = line;
    if (total > 0) {
      // Capped because done may pass the total: 900 of 600 gives 150, shown as 100, while the text
      // keeps both numbers.
      bar.value = Math.min(100, (100 * done) / total);
      amount.textContent = `${count(done)} / ${count(total)}`;
    } else {
      // Without the attribute the bar is indeterminate instead of standing at 0.
      bar.removeAttribute('value');
      amount.textContent = '';
    }
  };
}
