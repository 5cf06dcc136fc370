/*
 * Shows the controls for the first two and last two visible cards and checks which step buttons
 * are enabled, using the real dialog markup.
 */
import { expect, test } from 'vitest';
import { element } from '../../ui/page-under-test';
import { preset } from '../layout/model';
import { showControls } from './controls';
import markup from './dialog.html?raw';
import { beginDraft, visibleKeys } from './edits';

test('a card can be moved until it stands at either end', () => {
  document.body.innerHTML = markup;
  const dialog = element('#androidEditorLayoutDialog');
  const layout = preset('complete');
  const shown = visibleKeys(layout);
  const movable = [0, 1, shown.length - 2, shown.length - 1].map((place) => {
    showControls(dialog, beginDraft(layout, null, shown[place] ?? ''));
    // Collects the directions still open; the first card should give only 1 and the last only -1.
    return ['-1', '1'].filter((step) => !element<HTMLButtonElement>(`[data-layout-step="${step}"]`, dialog).disabled);
  });
  expect(movable).toEqual([['1'], ['-1', '1'], ['-1', '1'], ['-1']]);
});
