/*
 * Runs the panel on its own HTML with an `api` that notes each path and gives back what `answer`
 * holds at that moment. The single test walks through one visit: closed, failed, partly read,
 * complete, closed and opened again. Its steps build on each other, so their order matters.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { payrollPaths, salaryIndexKeys } from '../../../contract/payroll';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { startSalarySources } from './panel';
import panel from './panel.html?raw';

let requests: string[] = [];
let answer: unknown = null;

const well = { status: 'ok', availability: 'available', latest_period: '2026-10' };
/**
 * `change` is spread last and so replaces a series; icl has a date and no period, to reach the
 * text for days.
 */
const sources = (change: object = {}) => ({
  sources: {
    ...Object.fromEntries(salaryIndexKeys.map((key) => [key, well])),
    icl: { latest_date: '2026-12-31' },
    ...change,
  },
});

// Panel and services must stand before the start, which looks up its elements just once.
beforeEach(() => {
  requests = [];
  document.body.innerHTML = panel;
  provide({
    api: async <T>(path: string) => {
      requests.push(path);
      return answer as T;
    },
  });
  startSalarySources();
});

const text = (id: string): string => element(`#${id}`).textContent ?? '';
const toggle = (): void => element('summary').click();
const retry = (): HTMLElement => element('#salarySourcesRetry');

test('the latest periods are read once somebody looks, and again only until all series are there', async () => {
  expect(requests).toEqual([]);
  // Has no `sources`, so the reading throws and the lines keep the text of the HTML.
  answer = {};
  toggle();
  await vi.waitFor(() => expect(text('salarySourcesStatus')).toContain('读取失败'));
  expect([text('salaryIpcLatest'), text('salarySourcesAction')]).toEqual(['等待读取', '收起']);

  answer = sources({ ripte: { ...well, status: 'fetch_failed' } });
  retry().click();
  await vi.waitFor(() => expect(text('salarySourcesStatus')).toBe('部分来源读取失败，可重试。'));
  expect([text('salaryRipteLatest'), text('salaryIpcLatest'), text('salaryIclLatest')]).toEqual([
    '读取失败（不代表官方未发布）',
    '最新统计期：2026年10月',
    '最新日期：2026-12-31',
  ]);

  answer = sources({ ripte: { ...well, latest_period: '2026 Q3' } });
  retry().click();
  await vi.waitFor(() => expect(text('salaryRipteLatest')).toBe('最新统计期：2026 Q3'));
  await vi.waitFor(() => expect([text('salarySourcesStatus'), retry().hidden]).toEqual(['', true]));
  toggle();
  await vi.waitFor(() => expect(text('salarySourcesAction')).toBe('展开'));
  toggle();
  await vi.waitFor(() => expect(text('salarySourcesAction')).toBe('收起'));
  // One request for the first opening and two for the retries; the second opening adds none.
  expect(requests).toEqual(Array(3).fill(payrollPaths.indices));
});
