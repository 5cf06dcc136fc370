import { GlobalFonts } from '@napi-rs/canvas';
import { expect, test } from 'vitest';
import { furtherFonts } from './rare-characters';

test('a font is opened only for characters that the labels’ own lacks', () => {
  expect(furtherFonts('姜糖 鹽 Ñandú', false)).toBe('');
  // Without it a computer that has no Chinese fonts would print a box for ginger.
  const [, family = ''] = /^"(varno_label_slice_\d+)"$/.exec(furtherFonts('薑糖', false)) ?? [];
  expect(GlobalFonts.has(family)).toBe(true);
});
