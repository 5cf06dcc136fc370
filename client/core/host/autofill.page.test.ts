/*
 * Runs the treatment on a real document: first on the fields that are there when watching begins,
 * then on a dialog added afterwards.
 */
import { expect, test, vi } from 'vitest';
import { element } from '../../ui/page-under-test';
import { watchForFields } from './autofill';

test('fields keep browsers from filling them in, also those that come later', async () => {
  document.body.innerHTML = '<form><input id="price"><input id="send" type="submit"></form>';
  watchForFields();
  expect(element('form').getAttribute('autocomplete')).toBe('off');
  expect(element('#price').dataset).toMatchObject({ formType: 'other', lpignore: 'true' });
  // Submit is among the ignored types, so the button is left before any attribute is set.
  expect(element('#send').getAttributeNames()).toEqual(['id', 'type']);

  const dialog = document.createElement('dialog');
  dialog.innerHTML = '<input id="code" autocapitalize="characters" autocomplete="one-time-code">';
  document.body.append(dialog);
  // The observer reports only after the running script, so the result has to be waited for.
  await vi.waitFor(() => expect(element('#code').dataset.formType).toBe('other'));
  expect(element('#code').getAttribute('autocapitalize')).toBe('characters');
  expect(element('#code').getAttribute('autocomplete')).toBe('one-time-code');
});
