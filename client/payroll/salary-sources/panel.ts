/*
 * Reads the latest periods when the section is opened and tells beside it how that went. Opening
 * and the retry button both go through `read`, where one flag keeps requests from overlapping and
 * the other ends them once all series are there.
 */
import { $, setOptionalTextContent } from '../../core/dom';
import { showLatestPeriods } from './latest';
import { readSalaryIndices } from './reading';

/** Where the figures come from. They are read once somebody wants to see it. */
export function startSalarySources(): void {
  const section = $<HTMLDetailsElement>('#salaryOfficialSources');
  const retry = $<HTMLButtonElement>('#salarySourcesRetry');
  if (!section || !retry) return;
  let isComplete = false;
  let isReading = false;

  const say = (text: string, canRetry: boolean): void => {
    setOptionalTextContent('salarySourcesStatus', text);
    retry.hidden = !canRetry;
  };
  const read = async (): Promise<void> => {
    // The toggle event comes on closing too, when nothing should be read.
    if (!section.open || isComplete || isReading) return;
    isReading = true;
    section.setAttribute('aria-busy', 'true');
    say('正在读取最新统计期…', false);
    try {
      const { sources } = await readSalaryIndices();
      isComplete = showLatestPeriods(sources);
      say(isComplete ? '' : '部分来源读取失败，可重试。', !isComplete);
    } catch {
      // A reply without sources ends here as well. `isComplete` stays false, so the next opening
      // reads again.
      say('官方数据读取失败，请检查网络后重试。', true);
    } finally {
      isReading = false;
      section.removeAttribute('aria-busy');
    }
  };

  section.addEventListener('toggle', () => {
    setOptionalTextContent('salarySourcesAction', section.open ? '收起' : '展开');
    void read();
  });
  retry.addEventListener('click', () => void read());
}
