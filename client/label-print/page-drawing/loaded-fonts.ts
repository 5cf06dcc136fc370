/*
 * Loads the fonts of a label and adds them to document.fonts, where a canvas finds them by family
 * and weight.
 */
import { printFontsPath } from '../../../contract/label-print';
import type { FontCut } from '../drawing/fonts';

const loading = new Map<string, Promise<unknown>>();

/** Each font is loaded once; after a failure the next call tries again. */
export async function loadFonts(cuts: readonly FontCut[]): Promise<void> {
  await Promise.all(cuts.map(loadFont));
}

function loadFont({ id, file, family, weight }: FontCut): Promise<unknown> {
  const key = family + weight;
  // The map holds promises, not finished fonts, so two labels that ask for one cut at the same
  // time share a single request.
  const known = loading.get(key);
  if (known) return known;
  const font = new FontFace(family, `url("${printFontsPath}${file}")`, { weight });
  const loaded = font.load().then(
    () => document.fonts.add(font),
    () => {
      loading.delete(key);
      throw new Error(`打印字体没有载入：${id}`);
    },
  );
  loading.set(key, loaded);
  return loaded;
}
