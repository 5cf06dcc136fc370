/*
 * Checks the draft operations as pure functions, starting from the basic preset with no own
 * layout. The cases cover how presets and the own layout alternate, how moves treat hidden groups,
 * where the selection goes after hiding, and how dividers are numbered and limited.
 */
import { expect, it } from 'vitest';
import { preset } from '../layout/model';
import {
  addDivider,
  beginDraft,
  changeDivider,
  choosePreset,
  dividerCount,
  hide,
  isChosen,
  removeDivider,
  reorder,
  show,
  step,
  visibleKeys,
} from './edits';

const begin = (selected = 'prices') => beginDraft(preset('basic'), null, selected);

it('a preset is chosen until something is changed, and the own layout comes back', () => {
  // One step is enough to turn the preset into an own layout.
  const changed = step(begin(), -1);
  expect([isChosen(begin(), 'basic'), isChosen(changed, 'basic'), isChosen(changed, 'own')]).toEqual([
    true,
    false,
    true,
  ]);
  // Choosing a preset changes only the layout; the earlier work stays in own and can be taken up
  // again.
  const compact = choosePreset(changed, 'compact');
  expect([isChosen(compact, 'compact'), compact.own]).toEqual([true, changed.layout]);
  expect(choosePreset(compact, 'own').layout).toEqual(changed.layout);
  expect(isChosen(choosePreset(changed, 'complete'), 'complete')).toBe(true);
});

it('a group changes places with the next one that can be seen', () => {
  // With price_tools hidden, the step must jump over it to the next visible group.
  const draft = hide(begin(), 'price_tools');
  const [before, after] = [visibleKeys(draft.layout), visibleKeys(step({ ...draft, selected: 'prices' }, 1).layout)];
  const place = before.indexOf('prices');
  expect([after[place], after[place + 1]]).toEqual([before[place + 1], 'prices']);
  // Without a visible neighbour in that direction the step changes nothing.
  expect(step({ ...draft, selected: 'sales' }, -1).layout).toEqual(draft.layout);
});

it('hidden groups keep their places when the others are moved', () => {
  const { layout } = begin();
  // Reversing the visible keys moves as many as possible, while each hidden key must keep its
  // index.
  const moved = reorder(begin(), visibleKeys(layout).reverse()).layout;
  for (const key of layout.hidden) expect(moved.order.indexOf(key)).toBe(layout.order.indexOf(key));
});

it('what is hidden hands its controls on, and what must be seen stays', () => {
  const draft = hide(begin(), 'promotion');
  expect([draft.layout.hidden.includes('promotion'), draft.selected]).toEqual([true, 'inventory']);
  // The prices group is locked, so hiding it hands back an equal draft.
  expect(hide(begin(), 'prices')).toEqual(begin());
  expect(show(draft, 'promotion')).toMatchObject({ selected: 'promotion', layout: { hidden: begin().layout.hidden } });
});

it('dividers take the first free number, below the selected card', () => {
  let draft = begin();
  // The thirteenth attempt is refused, which leaves twelve.
  for (let count = 0; count < 13; count += 1) draft = addDivider(draft);
  expect(dividerCount(draft.layout)).toBe(12);
  // Removing the fourth divider frees its number, and the new one takes it even though 5 to 12 are
  // still in use.
  draft = addDivider({ ...removeDivider(draft, 'divider-4'), selected: 'name' });
  expect(draft.selected).toBe('divider-4');
  expect(draft.layout.order.indexOf('divider-4')).toBe(draft.layout.order.indexOf('name') + 1);
  // Field values arrive as strings; the size is turned into a number and held to at most 36.
  expect(changeDivider(draft, { size: '50', text: '价格' }).layout.dividers?.['divider-4']).toMatchObject({
    size: 36,
    text: '价格',
  });
});
