/*
 * Checks in a browser which controls and forms are marked busy while requests run, and which
 * presses are swallowed meanwhile. The listeners sit on the document and are started once, while
 * the body is built anew for each test. A click or submit names the control, and a request begun
 * straight afterwards is charged to it, so the order of press, begin and end is what the tests
 * vary.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { services } from '../../core/services';
import { element, nextFrame } from '../page-under-test';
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
  // A real submission would navigate the test page away.
  form.addEventListener('submit', (event) => event.preventDefault());
});

test('a control is busy until the last request that it started has ended', async () => {
  const handles: RequestBusyHandle[] = [];
  const clicked = vi.fn(async () => {
    handles.push(begin());
    // The second request begins after an await and still has to count for the same click.
    await Promise.resolve();
    handles.push(begin());
  });
  save.addEventListener('click', clicked);
  await userEvent.click(save);
  await vi.waitFor(() => expect(handles).toHaveLength(2));
  expect(save.getAttribute('aria-busy')).toBe('true');
  expect(form.dataset.uiRequestBusy).toBe('true');

  // The busy button swallows this click in the capture phase, so the button's own listener stays
  // at one call.
  save.click();
  expect(clicked).toHaveBeenCalledTimes(1);
  const submitted = vi.fn();
  form.addEventListener('submit', submitted);
  form.requestSubmit();
  expect(submitted).not.toHaveBeenCalled();

  handles[0]?.end();
  // Ending the same handle twice counts once: two requests become one, not none, and the button
  // stays busy.
  handles[0]?.end();
  expect(save.dataset.uiRequestBusy).toBe('true');
  handles[1]?.end();
  expect(save.hasAttribute('aria-busy')).toBe(false);
  expect(form.dataset.uiRequestBusy).toBeUndefined();
});

test('work that no control has just started marks none', async () => {
  save.click();
  // After a whole task the click no longer counts as the cause of what begins next.
  await new Promise((resolve) => setTimeout(resolve));
  begin();
  save.ariaDisabled = 'true';
  save.click();
  begin();
  expect(save.dataset.uiRequestBusy).toBeUndefined();
});

test('a submitted form names its button', () => {
  // Without an argument the event has no submitter, so the form's first submit control is taken;
  // the second button is of type button and does not qualify.
  form.requestSubmit();
  const handle = begin();
  expect(save.dataset.uiRequestBusy).toBe('true');
  handle.end();
});

test('work that goes on in the background leaves the key free that it was begun with', () => {
  form.addEventListener('submit', () => services.releasePressedControl());
  save.click();
  begin();
  expect(save.dataset.uiRequestBusy).toBeUndefined();
});

test('a till takes the next code while the last sale is being sent', () => {
  // The mark works on everything inside the element that carries it, here the whole form.
  document.body.dataset.neverWaits = '';
  const submitted = vi.fn(begin);
  form.addEventListener('submit', submitted);
  save.click();
  save.click();
  // The setup replaces only what is in the body, so an attribute on the body itself would leak
  // into later tests.
  delete document.body.dataset.neverWaits;
  expect(submitted).toHaveBeenCalledTimes(2);
});

test('a key that only leads to another page takes every press', () => {
  save.setAttribute('role', 'tab');
  const opened = vi.fn(begin);
  save.addEventListener('click', opened);
  save.click();
  save.click();
  expect(opened).toHaveBeenCalledTimes(2);
});

test('a fold can be closed again while what it shows is being read', () => {
  // Having the attribute is enough to be exempt, whatever its value.
  save.ariaExpanded = 'false';
  const pressed = vi.fn(begin);
  save.addEventListener('click', pressed);
  save.click();
  save.click();
  expect(pressed).toHaveBeenCalledTimes(2);
});

test('a dialog that closed is shown again with all its keys, whatever still runs', async () => {
  document.body.innerHTML = '<dialog><button>确认</button><button>取消</button></dialog>';
  const dialog = element<HTMLDialogElement>('dialog');
  const confirm = element('button');
  dialog.showModal();
  confirm.click();
  const first = begin();
  dialog.close();
  // The close event is sent in a later task, and only that event frees the controls.
  await nextFrame();
  dialog.showModal();
  confirm.click();
  const second = begin();
  // This handle belongs to work that the closing discarded, so ending it must not clear the marks
  // of the second request.
  first.end();
  expect(confirm.dataset.uiRequestBusy).toBe('true');
  second.end();

  confirm.click();
  // Closing hides the button at once, and a request is not charged to a control that cannot be
  // seen.
  dialog.close();
  begin();
  expect(confirm.dataset.uiRequestBusy).toBeUndefined();
});

test('a page that waits for an answer is at rest', async () => {
  save.click();
  const handle = begin();
  await nextFrame();
  // The observer starts only after the marks are set, so any change it sees would be the page
  // rewriting marks that are already right.
  const changed = vi.fn();
  const observer = new MutationObserver(changed);
  observer.observe(document.body, { attributes: true, subtree: true });
  await nextFrame();
  expect(changed).not.toHaveBeenCalled();
  observer.disconnect();
  handle.end();
});

test('marks that were put back into the page without a request go away', async () => {
  save.click();
  const handle = begin();
  // A shallow clone taken while busy keeps the marks as attributes, ready to be put back after the
  // request has ended.
  const busy = save.cloneNode();
  handle.end();
  for (const { name, value } of (busy as Element).attributes) save.setAttribute(name, value);
  await nextFrame();
  // Toggling the class off leaves an empty class attribute behind, which is why it appears here.
  expect([save.outerHTML, form.ariaBusy]).toEqual(['<button class="">保存</button>', null]);
  const clicked = vi.fn();
  save.addEventListener('click', clicked);
  await userEvent.click(save);
  expect(clicked).toHaveBeenCalled();
});
