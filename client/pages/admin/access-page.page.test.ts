/*
 * Runs the access page on its real markup with fake timers, and checks that an empty and a filled
 * password get the same answer after the same delay.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { element } from '../../ui/page-under-test';
import { startAccessPage } from './access-page';
import markup from './index.html?raw';

afterEach(() => vi.useRealTimers());

test('every attempt ends alike two seconds later, without a request', () => {
  vi.useFakeTimers();
  const fetch = vi.spyOn(window, 'fetch');
  // Takes the markup from the main tag up to the end of the body, so the head stays out.
  document.body.innerHTML = markup.slice(markup.indexOf('<main'), markup.indexOf('</body>'));
  startAccessPage();
  const submit = element<HTMLButtonElement>('#submit');
  const password = element<HTMLInputElement>('#password');
  for (const typed of ['', 'secreto-1']) {
    password.value = typed;
    submit.click();
    // One millisecond short of the delay, nothing may show yet.
    vi.advanceTimersByTime(1999);
    expect([submit.disabled, element('#message').hidden]).toEqual([true, true]);
    vi.advanceTimersByTime(1);
    expect([submit.disabled, element('#message').hidden, password.value]).toEqual([false, false, '']);
    expect(element('#message').textContent).toBe('无法验证访问资料，请联系服务管理员。');
  }
  expect(fetch).not.toHaveBeenCalled();
});
