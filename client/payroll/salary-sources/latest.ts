/*
 * Turns what is known of each official series into a line of text on the page, and tells the
 * caller whether all of them could be read.
 */
import type { SalaryIndexKey, SalaryIndexSource, SalaryIndices } from '../../../contract/payroll';
import { setOptionalTextContent } from '../../core/dom';
import { salaryPeriodLabel } from '../salary-schemes/words';

const lines: Readonly<Record<SalaryIndexKey, string>> = {
  ipc: 'salaryIpcLatest',
  ripte: 'salaryRipteLatest',
  salary_index: 'salaryIndexLatest',
  icl: 'salaryIclLatest',
};

/**
 * One of the three signs is enough, even if the reply still carries a period.
 */
export const hasFailed = ({ status, availability, error }: SalaryIndexSource): boolean =>
  status === 'fetch_failed' || availability === 'fetch_failed' || Boolean(error);

function salaryLatestText(source: SalaryIndexSource | undefined): string {
  // Comes before the periods: a series that is missing from the reply reads like a failed one.
  if (!source || hasFailed(source)) return '读取失败（不代表官方未发布）';
  if (source.latest_period) return `最新统计期：${salaryPeriodLabel(source.latest_period)}`;
  if (source.latest_date) return `最新日期：${source.latest_date}`;
  return '暂无最新统计期';
}

/** Up to when each series has been published. Answers whether all of them could be read. */
export function showLatestPeriods(sources: Partial<SalaryIndices['sources']>): boolean {
  for (const [key, id] of Object.entries(lines))
    setOptionalTextContent(id, salaryLatestText(sources[key as SalaryIndexKey]));
  // A series that was read but has no period yet counts as read, so it asks for no retry.
  return Object.keys(lines).every((key) => {
    const source = sources[key as SalaryIndexKey];
    return source !== undefined && !hasFailed(source);
  });
}
