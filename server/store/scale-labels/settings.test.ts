/*
 * Checks which rule `settingsForLabel` picks for a label, depending on when its batch began and
 * which rules can read its code.
 */
import { expect, test } from 'vitest';
import { usualScaleRule } from '../../../contract/scale-labels';
import { type ScaleSettings, settingsForLabel } from './settings';

/**
 * Decimals play no part in whether a code fits, so both earlier rules take the same codes and only
 * the time tells them apart.
 */
const [wholePesos, withCents] = [usualScaleRule, { ...usualScaleRule, decimals: 2 }];
const settings: ScaleSettings = {
  rule: { ...usualScaleRule, prefixes: ['26'] },
  rule_version: 3,
  earlier_rules: [
    { rule: withCents, rule_version: 2, ended_at: 200 },
    { rule: wholePesos, rule_version: 1, ended_at: 100 },
  ],
  sync_mode: 'active',
  grants: {},
  set_up_by: '',
};
const [old, present] = ['2001234012508', '2600123008990'];

// At 150 the first rule had ended at 100, and the second held until 200. At 250 the present one
// holds.
test.each([
  { title: 'the rule of its batch', barcode: old, began: 50, version: 1 },
  { title: 'the rule of its batch, which was another one', barcode: old, began: 150, version: 2 },
  { title: 'a later rule, as its batch went on', barcode: present, began: 50, version: 3 },
  { title: 'the newest that fits, on a page that stayed open', barcode: old, began: 250, version: 2 },
  { title: 'the present rule, which refuses it', barcode: '7793017017545', began: 50, version: 3 },
])('a label that waited is read by $title', ({ barcode, began, version }) => {
  expect(settingsForLabel(settings, barcode, began).rule_version).toBe(version);
});
