/*
 * Checks in a real page that password fields get a single visibility button and that a form reset
 * hides the text again. The code starts before there is any form, so the field must be found by
 * the page observer.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element } from '../page-under-test';
import { startPasswordVisibility } from './password-visibility';

startPasswordVisibility();

test('a password field that comes later gets one eye, and a reset form hides what was shown', async () => {
  document.body.innerHTML =
    '<form><input id="secret" type="password"><input type="password" data-password-toggle="off"></form>';
  await vi.waitFor(() => element('button'));
  const form = element('form');
  // Adding the form again and calling enhance by hand must not produce a second button; the other
  // field opts out.
  document.body.append(form);
  window.VarnoPasswordVisibility?.enhance();
  expect(document.querySelectorAll('button')).toHaveLength(1);

  const input = element<HTMLInputElement>('#secret');
  await userEvent.click(element('button'));
  expect(input.type).toBe('text');
  expect(element('button').getAttribute('aria-pressed')).toBe('true');
  element<HTMLFormElement>('form').reset();
  // Hiding happens in a timeout after the reset event, hence the wait.
  await vi.waitFor(() => expect(input.type).toBe('password'));
  expect(element('button').getAttribute('aria-label')).toBe('显示密码');
});
