import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element } from '../page-under-test';
import type { RequestBusyHandle } from '../services';
import { startRequestBusy } from './request-busy';

startRequestBusy();
const begin = (): RequestBusyHandle => window.VarnoRequestState?.beginRequest() ?? { end: () => {} };

let save: HTMLButtonElement;
let form: HTMLFormElement;
beforeEach(() => {
  document.body.innerHTML = '<form><button>保存</button><button type="button">试算</button></form>';
  save = element('button');
  form = element('form');
  form.addEventListener('submit', (event) => event.preventDefault());
});

test('a control is busy until the last request that it started has ended', async () => {
  const handles: RequestBusyHandle[] = [];
  const clicked = vi.fn(async () => {
    handles.push(begin());
    await Promise.resolve();
    handles.push(begin());
  });
  save.addEventListener('click', clicked);
  await userEvent.click(save);
  await vi.waitFor(() => expect(handles).toHaveLength(2));
  expect(save.getAttribute('aria-busy')).toBe('true');
  expect(form.dataset.uiRequestBusy).toBe('true');

  save.click();
  expect(clicked).toHaveBeenCalledTimes(1);
  const submitted = vi.fn();
  form.addEventListener('submit', submitted);
  form.requestSubmit();
  expect(submitted).not.toHaveBeenCalled();

  handles[0]?.end();
  handles[0]?.end();
  expect(save.dataset.uiRequestBusy).toBe('true');
  handles[1]?.end();
  expect(save.hasAttribute('aria-busy')).toBe(false);
  expect(form.dataset.uiRequestBusy).toBeUndefined();
});

test('work that no control has just started marks none', async () => {
  save.click();
  await new Promise((resolve) => setTimeout(resolve));
  begin();
  save.ariaDisabled = 'true';
  save.click();
  begin();
  expect(save.dataset.uiRequestBusy).toBeUndefined();
});

test('a submitted form names its button', () => {
  form.requestSubmit();
  const handle = begin();
  expect(save.dataset.uiRequestBusy).toBe('true');
  handle.end();
});
