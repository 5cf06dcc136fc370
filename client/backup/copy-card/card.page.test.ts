/*
 * Draws the card's real markup with a test phone behind it and checks what a user would read.
 * After `start` has drawn once, most tests go through `draw`, which puts a run into the shared
 * state, or clears it, and renders again. The markup has to be in the page before `start`, and the
 * bridge and host are taken away afterwards so that no later test finds a phone.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openScriptedPage } from '../../core/requests-under-test';
import { provide, services } from '../../core/services';
import { presentPlace } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import { element, pretendHost } from '../../ui/page-under-test';
import type { ProductBackupReport } from '../copying/services';
import { TestPhone } from '../phone-under-test';
import markup from './card.html?raw';
import { start } from './start';

let phone: TestPhone;

/** The phone app with a copy of 1.200 products. */
beforeEach(() => {
  // The history is kept in `localStorage`, so records of an earlier test would show up in the
  // next.
  localStorage.clear();
  pretendHost('VarnoAndroid/1.0.0');
  phone = new TestPhone(Array.from({ length: 1200 }, (_, place) => ({ barcode: String(place) })));
  window.VarnoAndroid = phone;
  openScriptedPage();
  document.body.innerHTML = markup;
  provide({ prepareAndroidDatabaseCards: () => {} });
  start();
});
afterEach(() => {
  delete window.VarnoAndroid;
  delete window.VarnoBackupHistory;
  pretendHost();
  document.body.replaceChildren();
});

const text = (selector: string) => element(selector).textContent;
const isShown = (selector: string) => !element(selector).classList.contains('hidden');
const key = () => element<HTMLButtonElement>('#androidProductBackupNow');
const progress = () => element<HTMLProgressElement>('#androidProductBackupProgressBar');

/**
 * Resource 7 and the present place make the run the card's own. `changes` is spread last, so that
 * a test can break either match.
 */
function draw(report?: ProductBackupReport, changes: object = {}): void {
  state.productBackupRun = report ? { ...report, resourceId: '7', scope: presentPlace(), ...changes } : null;
  services.renderAndroidProductBackup();
}

test('the card tells what the phone holds, and whether the phone agrees', () => {
  expect(text('#androidProductBackupStatus')).toBe('1.200 种商品核对一致');
  expect(text('#androidProductBackupTime')).toMatch(/^2026-09-07 /);
  phone.products.delete('1');
  // The card counts again only under a new diagnostic key, so the snapshot changes along with the
  // products. The phone then holds 1.199 of the 1.200 that its status still states.
  phone.status.snapshot_id += 1;
  draw();
  expect(text('#androidProductBackupStatus')).toContain('1.199/1.200');
});

// Without the bridge method the card is hidden altogether. Without a database or a readable status
// it stays, with the texts for a phone that has no copy.
test.each([
  ['an older app without a copy', () => Reflect.deleteProperty(phone, 'getProductBackupStatus'), false],
  ['a database that is not ours', () => provide({ selectedDatabaseResource: () => null }), true],
  ['a copy that cannot be read', () => (phone.getProductBackupStatus = () => '{"error":"坏"}'), true],
])('with %s nothing of a copy is claimed', (_name, change, isCardShown) => {
  change();
  draw();
  expect(isShown('#androidProductBackupCard')).toBe(isCardShown);
  if (isCardShown) expect(text('#androidProductBackupStatus')).toBe('这部手机还没有商品备份');
  if (isCardShown) expect(text('#androidProductBackupTime')).toBe('尚无');
});

test('a run shows how far it is, and its end leaves the card as it was', () => {
  draw({ state: 'running' });
  expect(progress().hasAttribute('value')).toBe(false);
  expect(key().disabled).toBe(true);
  // A run that is still going must not look finished, so a reported 100 is shown as 99.
  draw({ state: 'running', progress: 100, processed_events: 500 });
  expect(progress().value).toBe(99);
  expect(text('#androidProductBackupProgressPercent')).toBe('99%');
  // Failure ends the indeterminate bar by giving it a value, here 0, and frees the button.
  draw({ state: 'failed', error: '没有网络' });
  expect(text('#androidProductBackupProgressLabel')).toContain('没有网络');
  expect(progress().value).toBe(0);
  expect(key().disabled).toBe(false);
  draw({ state: 'complete' });
  expect(isShown('#androidProductBackupProgress')).toBe(false);
});

test.each([{ resourceId: '8' }, { scope: 'other' }])('a run of others (%o) is none of this card', (changes) => {
  draw({ state: 'running' }, changes);
  expect(isShown('#androidProductBackupProgress')).toBe(false);
  expect(key().disabled).toBe(false);
});

test('the history opens with three quick taps, and closes when another person signs in', () => {
  // The error holds markup on purpose: it has to come out as text. The record goes under `7|1`
  // because the history lists by that scope.
  const record = window.VarnoBackupHistory?.createAttempt().finish({}, new Error('<b>断网</b>'));
  if (record) window.VarnoBackupHistory?.createStore(localStorage).append('7|1', record);
  for (let taps = 0; taps < 3; taps += 1) element('#androidProductBackupTitle').click();
  expect(element('#androidBackupHistory').hidden).toBe(false);
  expect(text('.backup-history-error')).toBe('<b>断网</b>');
  expect(text('.backup-history-detail')).toContain(' · 本次任务未完成');
  // Another account gives another scope, and the next draw closes a history that was opened under
  // the old one.
  state.account = JSON.parse('{"id":"2"}');
  draw();
  expect(element('#androidBackupHistory').hidden).toBe(true);
  expect(element('#androidProductBackupTitle').getAttribute('aria-expanded')).toBe('false');
});
