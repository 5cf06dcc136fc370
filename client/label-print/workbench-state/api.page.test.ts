/*
 * Runs callLabelPrintApi and runPageTask against prepared answers: `answers` maps a path to a
 * reply or to a function that makes one, and `sent` collects the requests that went out. The tests
 * cover how a request is built, when its answer is refused, the staff's way, and the lock on user
 * actions. They share the page object, which beginLabels prepares before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ApiOptions } from '../../core/requests/options';
import { answers, beginLabels, sent, signInToLabels } from '../workbench-under-test';
import { callLabelPrintApi } from './api';
import { page } from './page';
import { runPageTask } from './tasks';

beforeEach(() => beginLabels());

test('a question carries the shop, and in its address only what belongs there', async () => {
  answers.set('products', { items: [] });
  // The null cursor is left out of the address, and a space becomes "+" in a query but "%20" in a
  // path.
  await callLabelPrintApi('products', { query: 'té verde', pending_only: true, cursor: null, limit: 200 });
  answers.set('jobs/job-1/pages/a%2Fb%20c/confirm', {});
  const confirmation = { confirmation_id: 'c', slots: ['s'] };
  // Both ids move into the path, so the body is left with the confirmation alone.
  await callLabelPrintApi('confirm_page', { job_id: 'job-1', page_id: 'a/b c', ...confirmation });
  answers.set('jobs/job-1', {});
  await callLabelPrintApi('get', { job_id: 'job-1' });
  expect(sent.map(({ method, path, body }) => [method, path, body])).toEqual([
    ['GET', 'products?query=t%C3%A9+verde&pending_only=true&limit=200', undefined],
    ['POST', 'jobs/job-1/pages/a%2Fb%20c/confirm', confirmation],
    ['GET', 'jobs/job-1', undefined],
  ]);
  expect(sent.every(({ headers }) => headers['x-lumatra-database-resource'] === '7')).toBe(true);
});

test('without a database nothing is asked', async () => {
  signInToLabels('');
  await expect(callLabelPrintApi('targets')).rejects.toThrow('还没有选择商品数据库');
  expect(sent).toEqual([]);
});

test('an answer for the database before is refused, also when the user has come back to it', async () => {
  // The database changes while the answer is being made, between the question and the check after
  // it.
  answers.set('targets', () => signInToLabels('8') ?? { targets: [] });
  await expect(callLabelPrintApi('targets')).rejects.toThrow('商品数据库已改变');
  signInToLabels('7');
  answers.set('targets', () => {
    // With database 7 back, the account context can match again; the raised generation is what
    // still gives the change away.
    page.generation += 1;
    return { targets: [] };
  });
  await expect(callLabelPrintApi('targets')).rejects.toThrow('商品数据库已改变');
});

test("on the staff's own page everything takes the staff's way", async () => {
  const context = { logged_in: true, epoch: 3, operator: '5', device: 'd', store: 's' };
  const api = vi.fn(async () => ({ id: 'job-1' }));
  vi.stubGlobal('VarnoEmployeeLabels', { context: () => context, api });
  // holdPage compares this text with the current context, so without it the answer would be
  // refused.
  page.contextKey = JSON.stringify(context);
  await expect(callLabelPrintApi('get', { job_id: 'job-1' })).resolves.toEqual({ id: 'job-1' });
  // The empty database would stop the usual way; here it is handed on as it is.
  expect([api.mock.calls, sent]).toEqual([[['get', { job_id: 'job-1' }, '']], []]);
  vi.stubGlobal('VarnoEmployeeLabels', undefined);
});

test('one action of the user runs at a time, and says why it failed', async () => {
  const actions: string[] = [];
  await runPageTask(() => actions.push('before the page is loaded'));
  expect([actions, page.statusIsError]).toEqual([[], true]);
  page.initialised = true;
  let finish = () => {};
  // Stays pending until finish is called, so the second press meets a busy page.
  const first = runPageTask(() => new Promise<void>((resolve) => (finish = resolve)));
  await runPageTask(() => actions.push('second press'));
  finish();
  await first;
  await runPageTask(() => Promise.reject(new Error('打印机没有纸')));
  expect([actions, page.busy, page.statusText, page.statusIsError]).toEqual([[], false, '打印机没有纸', true]);
});

test('pictures of labels are waited for longer than other answers, and leave nothing in doubt', async () => {
  const asked: unknown[] = [];
  for (const path of ['previews', 'jobs']) {
    // The function is given the options of the request, which lets the test record them.
    answers.set(path, ({ answerLimitMs, changesNothing }: ApiOptions) => {
      asked.push([path, answerLimitMs, changesNothing]);
      return {};
    });
  }
  await callLabelPrintApi('preview');
  await callLabelPrintApi('submit');
  expect(asked).toEqual([
    ['previews', 120_000, true],
    ['jobs', undefined, undefined],
  ]);
});
