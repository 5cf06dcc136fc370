/*
 * Draws the progress of a download from the reports it is given, each of which replaces the whole
 * display.
 */
import { $ } from '../../core/dom';
import type { UpdateProgressReport } from '../services';

const texts: Partial<Record<string, string>> = {
  preparing: '准备下载…',
  verifying: '正在核对安装包…',
  ready: '下载完成，可以安装',
  permission: '请允许柏砚安装应用，然后继续安装',
  failed: '下载没有完成，请检查网络后重试',
};

/**
 * Anything that isn't a number counts as 0, and the rest is held between 0 and 100: undefined
 * gives 0, "42.6" gives 42.6 and 150 gives 100.
 */
export const percentOf = (value: unknown): number => Math.min(100, Math.max(0, Number(value) || 0));

export function renderClientUpdateProgress({ state, percent, message }: UpdateProgressReport = {}): void {
  const panel = $('#clientUpdateProgress');
  const text = $('#clientUpdateProgressText');
  const bar = $<HTMLProgressElement>('#clientUpdateProgressBar');
  const label = $('#clientUpdateProgressPercent');
  if (!panel || !text || !bar || !label) return;

  // A report without a state counts as a running download.
  const step = state || 'downloading';
  const done = percentOf(percent);
  panel.hidden = false;
  panel.classList.toggle('is-failed', step === 'failed');
  bar.value = done;
  bar.textContent = label.textContent = `${Math.round(done)}%`;
  // While downloading, the bar and percentage say enough. Otherwise the report's own message goes
  // before the fixed text, and a state with neither hides the line.
  text.textContent = step === 'downloading' ? '' : message || texts[step] || '';
  text.hidden = text.textContent === '';
  const reminder = $('#clientDownloadReminder');
  if (reminder) reminder.hidden = step !== 'preparing' && step !== 'downloading';
}
